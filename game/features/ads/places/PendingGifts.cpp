/*
 * Keeps one stored record of gifts, stamped with a level and a kind of play, and puts them on the
 * board of an attempt that matches both. Films, sold items and bought moves reach it through Keep;
 * the hook after the tutorial reads it through For and places what it finds. Placing does not
 * delete the record, the next move does, so an attempt that is left before its first move hands
 * the gifts on. `context` names the latest play, and `begun` tells whether its attempt has already
 * taken its share.
 */
#include "game/features/ads/places/PendingGifts.h"

#include "game/economy/Inventory.h"
#include "game/levelplay/GameBoard.h"
#include "game/levelplay/LeaveViews.h"

namespace features::ads {

using levelplay::IPlayFlowContext, levelplay::PlayLevelImplementation;

PendingGifts::PendingGifts(const persistence::UserSettings& settings, ILocalStorage& storage,
                           const levelplay::MainLevelsManager& levels, levelplay::PlayLevelFactory& playLevels,
                           levelplay::LeaveLevelViews& leaveViews, levelplay::BoosterRunner& boosters,
                           InventoryService& inventory)
    : stored(settings, storage, "Ads", "PreLevelPersistedReward"),
      levels(levels),
      boosters(boosters),
      inventory(inventory) {
    created = On(playLevels.NewGameStarted, [this, &leaveViews](PlayLevelImplementation& game) {
        // A record stored at level 20 is past once the current level is 21. The constructor's
        // parameter `levels` hides the member here, hence `this->`.
        const bool isPast = stored.Exists() && stored.Load().Level < this->levels.CurrentLevel();
        if (isPast) Clear();  // he has no use for them
        context = game.Context().Identifier();
        // Until the hook below has run, GiveItems must find no attempt here, or it could give
        // moves to the board of the one before.
        begun.reset();
        starts = game.TutorialCompleted.Register([this](auto& playing) {
            begun = playing.weak_from_this();
            return Place(playing, For(playing.Context()), levelplay::ExtraMovesSource::PreGameAds);
        });
        bought = On(leaveViews.MovesBought, [this](int moves) { Keep({InventoryItem::ExtraMoves, moves}, context); });
        moved = On(game.MovesUsed, [this, &game](int) {
            // A record for another kind of play is left alone.
            if (stored.Exists() && !For(game.Context()).empty()) Clear();
        });
    });
}

std::vector<ItemAmount> PendingGifts::For(const IPlayFlowContext& play) const { return WaitingFor(play.Identifier()); }
std::vector<ItemAmount> PendingGifts::WaitingFor(const std::string& context) const {
    const AdReward waiting = stored.Load();
    const bool isForThis = waiting.Context == context && waiting.Level == levels.CurrentLevel();
    return isForThis ? waiting.Rewards : std::vector<ItemAmount>();
}

bool PendingGifts::LiesOnBoard(const std::string& item) const {
    const auto* booster = inventory.GetItemMetaData<BoosterMetaData>(item);
    return item == InventoryItem::ExtraMoves || (booster && booster->preGame);
}

void PendingGifts::Add(const ItemAmount& gift, const IPlayFlowContext& play, const std::string& place) {
    // Coins won at "OutOfMoves" go straight to the inventory, with "OutOfMovesFilm" as their
    // source.
    if (!LiesOnBoard(gift.ItemId)) return inventory.Add(gift.ItemId, gift.Amount, place + "Film");
    Keep(gift, play.Identifier());
}

void PendingGifts::Keep(const ItemAmount& gift, const std::string& context) {
    // Gifts add up while play and level match; otherwise the list starts empty, and Set replaces
    // the old record.
    auto all = WaitingFor(context);
    all.push_back(gift);
    Set(std::move(all), context);
}

void PendingGifts::Set(std::vector<ItemAmount> gifts, const std::string& context) {
    stored.Save({std::move(gifts), levels.CurrentLevel(), context});
}

// ---- What is sold ----

// "Ads|Main|21"
GameItem PendingGifts::AsGameItem(const AdRewardData& moves) const {
    GameItem item = moves.AsGameItem();
    item.ItemType += fmt::format("|{}|{}", context, levels.CurrentLevel());
    return item;
}

bool PendingGifts::IsItemSupported(const GameItem& item) const {
    return item.ItemType.starts_with(AdRewardData::Domain + std::string("|")) &&
           item.ItemId == InventoryItem::ExtraMoves;
}

void PendingGifts::GiveItems(const std::vector<GameItem>& items, const PurchaseInfoDto&) {
    for (auto& item : items) {
        if (!IsItemSupported(item)) continue;
        // "Ads|Main|21" is split twice: into "Ads|Main" and "21", then into "Ads" and "Main".
        const auto [place, level] = GameItemId::Deserialize(item.ItemType);
        const std::string play = GameItemId::Deserialize(place).item;
        if (level != std::to_string(levels.CurrentLevel())) continue;  // he has won it without them
        // Stored even if the board gets the moves right below: if he starts again before the next
        // move, the new attempt must find them.
        Keep(AdRewardData::Of(item).AsItemAmount(), play);
        // In the middle of an attempt nothing else brings them; out of moves he is asked, and goes on with them.
        const auto game = begun.lock();
        // While `begun` is empty the hook has yet to run and will bring the moves itself; giving
        // them here as well would double them.
        const auto* board = game && play == context ? game->Board() : nullptr;
        if (board && !board->IsDecided() && board->MovesLeft() > 0)
            game->Board()->GiveContinue(item.Amount, levelplay::ContinueType::Purchase);
    }
}

// ---- On a board ----

int PendingGifts::MovesIn(const std::vector<ItemAmount>& gifts) {
    int moves = 0;
    // Entries add up: 3 moves, a bomb and 5 moves make 8.
    for (auto& [item, amount] : gifts) moves += item == InventoryItem::ExtraMoves ? amount : 0;
    return moves;
}

Routine<> PendingGifts::Place(PlayLevelImplementation& game, std::vector<ItemAmount> gifts, const char* source) {
    if (const int moves = MovesIn(gifts); moves > 0) game.Board()->GiveContinue(moves, source);
    co_await PlaceBoosters(game, std::move(gifts));
}

Routine<> PendingGifts::PlaceBoosters(PlayLevelImplementation& game, std::vector<ItemAmount> gifts) {
    std::vector<std::string> ids;
    // An amount of 2 becomes the same id twice. A negative one counts as 0, since it would turn
    // into a huge size_t.
    for (auto& [item, amount] : gifts)
        if (item != InventoryItem::ExtraMoves) ids.insert(ids.end(), static_cast<size_t>(std::max(amount, 0)), item);
    if (!ids.empty()) co_await boosters.PlaceOnBoard(game, std::move(ids));
}

std::vector<std::string> LevelStartGifts() {
    return {InventoryItem::BoosterBomb, InventoryItem::BoosterMagic, InventoryItem::BoosterRocket,
            InventoryItem::ExtraMoves};
}
void ResetLevelStartAdReward(PendingGifts& gifts) { gifts.Clear(); }
void SetLevelStartAdReward(PendingGifts& gifts, const std::string& itemId, int amount) {
    // Replaces whatever waits, and reaches just those plays whose identifier is "Main".
    gifts.Set({{itemId, amount}}, "Main");
}

}  // namespace features::ads
