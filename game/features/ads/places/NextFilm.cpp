/*
 * Plays one rewarded film after another at a place and asks, between two films, whether the player
 * wants a further one. WatchInARow holds the loop and the list of what was won; Ask opens the
 * view, which Initialize fills from that list and from the gifts that could follow. Each gift goes
 * to the caller's `earned` as its film is settled, so it does not wait for the end of the row.
 */
#include "game/features/ads/places/NextFilm.h"

#include "engine/render/Camera.h"
#include "game/levelplay/LeaveViews.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "game/views/ViewManager.h"

namespace features::ads {

void ConsecutiveAdView::Initialize(const InventoryService& inventory, const std::string& place,
                                   const std::vector<ItemAmount>& gifts, const std::vector<ItemAmount>& possibleGifts) {
    for (auto& guest : guests) guest.figure->SetActive(guest.place == place);
    for (size_t i = 0; i < won.size(); ++i) {
        // Gifts and cells may differ in number: spare cells are switched off, and gifts beyond the
        // last cell are not drawn.
        won[i].item->GetObject().SetActive(i < gifts.size());
        if (i >= gifts.size()) continue;
        SetSpriteForItem(inventory, *won[i].item, gifts[i].ItemId);
        const bool areMoves = gifts[i].ItemId == InventoryItem::ExtraMoves;
        won[i].extraMoves->SetText(areMoves ? fmt::format("+{}", gifts[i].Amount) : "");
    }
    question->SetActive(gifts.size() < won.size());
    possible->Initialize(inventory, possibleGifts, true);
}

Routine<std::vector<ItemAmount>> NextFilm::WatchInARow(std::string place, ItemAmount first, int most,
                                                       Earned earned) const {
    std::vector<ItemAmount> won;
    for (std::optional<ItemAmount> gift = first; gift; gift = gifts.Draw(place, static_cast<int>(won.size()))) {
        const bool wasWatched = co_await films.Watch({place, {*gift}}, [&](auto&) { earned(*gift); });
        if (!wasWatched) break;
        won.push_back(*gift);
        // The order counts: with `most` at 3, the third gift ends the row before Ask could open a
        // view for a fourth film.
        if (std::ssize(won) >= most || !gifts.MayFollow(place) || !co_await Ask(place, won)) break;
    }
    co_return won;
}

// "Out of moves!" stays open until the last film in a row is over, and would look out behind the next offer. Nobody
// needs it again: after one film play goes on in any case.
static void HideOutOfMoves() {
    const auto& manager = *views::UIViewManager::Instance();
    if (const auto* covered = manager.FindView<levelplay::OutOfMovesView>())
        manager.GetViewLayerWithView(*covered)->ViewCamera->cullingMask = 0;
}

Routine<bool> NextFilm::Ask(std::string place, std::vector<ItemAmount> won) const {
    std::vector<ItemAmount> possible;
    for (auto& choice : gifts.Choices(place, static_cast<int>(won.size()))) possible.push_back(choice.AsItemAmount());
    if (possible.empty()) co_return false;
    auto& view = engine::Create<ConsecutiveAdView>("Advertising/ConsecutiveAdView");
    view.Initialize(inventory, place, won, possible);
    // The next gift is not drawn yet, so this offer names none; it still starts a new transaction
    // for the place in AdReports.
    films.Offered.Raise({place, {}});
    HideOutOfMoves();
    co_return co_await views::Ask<bool>(views, view, {{view.WatchClicked, true}, {view.ExitClicked, false}});
}

}  // namespace features::ads
