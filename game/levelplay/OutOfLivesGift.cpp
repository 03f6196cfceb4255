#include "game/levelplay/OutOfLivesGift.h"

#include "engine/scene/Template.h"
#include "game/economy/Inventory.h"

namespace levelplay {

using economy::InventoryItem;

// Counted like an item, so that it goes wherever the inventory goes.
constexpr const char* seenFlag = "OutOfLivesTutorialSeen";
constexpr int firstLevelWithout = 49, secondsOfUnlimitedLives = 3600;

bool FreeLivesTutorialFlow::CouldBeShown() {
    return inventory.Lives() < 1 && inventory.GetAmount(seenFlag) < 1 && levels.CurrentLevel() < firstLevelWithout;
}

Routine<bool> FreeLivesTutorialFlow::Run() {
    auto& view = Create<OutOfLivesTutorialView>("Lives/OutOfLivesTutorialView");
    views::ScopedView closed(&view);
    if (!co_await views::Ask<bool>(views, view, views::Closes::ByCaller, {{view.ClaimedFreeUnlimitedLives, true}}))
        co_return true;
    inventory.Set(seenFlag, 1, std::nullopt);
    economy::VisualInventoryTransaction reward(inventory, visualInventory);
    reward.Add({InventoryItem::UnlimitedLives, secondsOfUnlimitedLives}, "freeTutorialUnlimitedLives1h");
    const Vec3 place = (view.gift ? *view.gift : view.GetObject()).transform.Position();
    if (view.gift) view.gift->SetActive(false);  // it is on its way
    co_await reward.Animate([place](auto&) { return place; });
    co_return true;
}

}  // namespace levelplay
