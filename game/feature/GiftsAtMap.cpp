#include "game/feature/GiftsAtMap.h"

#include "game/foundation/Localization.h"
#include "game/liveops/ComesUp.h"

namespace features {

static constexpr const char* id = "GiftsAtMap";

GiftsAtMap::GiftsAtMap(RewardGiver& rewards, VisualInventory& shown, liveops::Placements& placements,
                       persistence::UserSettings& settings)
    : rewards(rewards),
      shown(shown),
      state(settings),
      notSeen(shown.NotSeen,
              [this](const std::string& item, int& amount) {
                  if (!comesUp) return;
                  for (auto& gift : state->Gifts) amount += ItemAmount::GetAmount(gift.Items, item);
              }),
      popUp(placements, id, liveops::Turn::End, [this](auto&) { return Show(); }),
      comesUp(liveops::ComesUpOnMap(placements, id)) {}

void GiftsAtMap::Give(const std::vector<Part>& gift, const std::string& title) {
    if (gift.empty()) return;
    const auto all = rewards.Grant({}, "");
    for (auto& part : gift) all->Add(part.Items, part.Tag);
    ShowGranted(all->GetItems(), gift.front().Tag, title);
}

void GiftsAtMap::ShowGranted(std::vector<ItemAmount> items, const std::string& tag, const std::string& title) {
    if (!comesUp || items.empty()) return;
    state->Gifts.push_back({std::move(items), tag, title});
    state.Save();
}

Routine<> GiftsAtMap::Show() {
    while (!state->Gifts.empty()) {
        const auto next = state->Gifts.front();
        shown.PauseUpdates();
        OnExit counted{[this] { shown.UnpauseUpdates(); }};
        DefaultGiftRewardData show;
        show.Context = next.Tag;
        show.RewardText = L::Get(next.Title);
        auto items = std::make_shared<InventoryItemTransaction>();
        items->Add(next.Items, next.Tag);
        co_await rewards.Show(std::move(items), std::move(show));
        if (!state->Gifts.empty()) state->Gifts.erase(state->Gifts.begin());
        state.Save();
    }
}

}  // namespace features
