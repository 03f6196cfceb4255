#pragma once

// Brings the day's gift as the player comes to the map, once a day.

#include "game/economy/Shop.h"
#include "game/economy/VisualInventory.h"
#include "game/feature/Day.h"
#include "game/features/gifts/daily-reward/DailyRewardViews.h"
#include "game/liveops/Placements.h"

namespace features::daily_reward {

struct DailyRewardSystem : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        persistence::UserSettings& settings;
        levelplay::MainLevelsManager& levels;
        InventoryService& inventory;
        VisualInventory& visualInventory;
        Shop& shop;
        ShopCatalog& catalog;
        RewardGiver& rewards;
        Day& day;
        liveops::Placements& placements;
    } needs;
    PROVIDES DailyReward daily{needs.configuration, needs.settings, needs.levels, needs.rewards};
    On synced = WhenMerged(needs.settings, [this] { daily.TakeBackWhatWasTakenTwice(needs.inventory); });
    liveops::NoBreakPopUp popUp{needs.placements, "DailyRewardPopup", liveops::Turn::Gift,
                                [this](auto& views) { return Run(views); }};

private:
    Routine<> Run(views::IViewPresentation& views);
    Routine<bool> Offer(views::IViewPresentation& views);  // true: his other phone has changed what is next
    // Gives what he takes.
    Routine<std::optional<Days>> WaitForClaim(Handle<DailyRewardView> view, DateTime now);
    Routine<bool> DecideAboutLostDays(Handle<DailyRewardView> view, DateTime now);
    Routine<bool> BuyBack(Handle<DailyRewardView> view, Days lost, const CatalogItem* item);  // as he sees it
    Routine<> Give(Handle<DailyRewardView> view, Days days, DateTime now);
};

}  // namespace features::daily_reward
