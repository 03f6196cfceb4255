#pragma once

// Which screen of a race leads to which. Each routine lasts until the player is through with it, and does nothing where the
// race has gone on or ended meanwhile:
//
//     co_await screens.Visit(views);            // from the map: what fits to how he stands
//     if (screens.HasNews(false)) co_await screens.ShowNews(views);

#include "game/accounts/Profile.h"
#include "game/economy/Shop.h"
#include "game/economy/VisualInventory.h"
#include "game/feature/BoughtItems.h"
#include "game/feature/SkinnedBundle.h"
#include "game/features/contests/battle-royale/BattleRoyaleReports.h"
#include "game/features/contests/battle-royale/BattleRoyaleViews.h"
#include "game/features/contests/battle-royale/Pond.h"
#include "game/levelplay/LevelFlows.h"

namespace features::battle_royale {

// The player has once been told how a race goes; he need not be told again in the next event.
struct RECORD("BattleRoyale") LocalStorage {
    KEY("its") bool IsTutorialShown = false;
    void MergeFromOther(const LocalStorage& newest, const LocalStorage*) { IsTutorialShown |= newest.IsTutorialShown; }
};

class BattleRoyaleScreens {
public:
    struct Services {
        BattleRoyale& race;
        const FeatureBundle& assets;
        const BattleRoyaleReports& reports;
        persistence::UserSettings& settings;
        IShop& shop;
        InventoryService& inventory;
        VisualInventory& visualInventory;
        const BoughtItems& bought;
        const accounts::ProfileAccess& profiles;
        levelplay::LevelFlows& levelFlows;
        views::IViewPresentation& views;
    };
    explicit BattleRoyaleScreens(Services given) : services(given), race(given.race), known(given.settings) {}

    using Views = views::IViewPresentation;
    Routine<> Visit(Views& views);
    Routine<> ShowIntro(Views& views);
    Routine<> ShowMain(Views& views);
    Routine<> ShowCooldown(Views& views);
    Routine<> ShowReplay(Views& views);
    Routine<> ShowReward(Views& views);

    // What his latest levels have changed, once; after a restart he only sees how he stands.
    void LevelDecided(Step step);
    bool HasNews(bool isOut) const { return unseen && unseen->isOut == isOut; }
    void ForgetNews();
    const std::vector<ItemAmount>& GiftNotSeen() const { return gift; }
    Routine<> ShowNews(Views& views);

private:
    ProgressWidgetData Gather() const;
    ProgressWidgetData GatherMiss() const;
    template <class V> Routine<> ShowJump(Views& views, std::string look, ProgressWidgetData data);

    Routine<> ShowStart(Views& views);  // of a sprint that has just begun
    Routine<> ShowFindingPlayers(Views& views);
    Routine<> ShowInfo(Views& views);
    // Offers a sprint for coins, as long as `isOffered`; true if he has bought it.
    Routine<bool> Sell(Views& views, Handle<BattleRoyalePurchaseView> view, std::string what, int price,
                       std::function<bool()> isOffered);
    Routine<bool> Buy(Handle<BattleRoyalePurchaseView> view, std::string what, int price,
                      std::function<bool()> isOffered);
    const accounts::Avatar& Player() const { return services.profiles.GetLocalProfile().Avatar; }

    const Services services;
    BattleRoyale& race;
    const persistence::Saved<LocalStorage> known;
    std::optional<Step> unseen;
    std::vector<ItemAmount> gift;  // that his latest levels have brought, until it opens
    On started{race.SprintStarted, [this] { ForgetNews(); }};
};

}  // namespace features::battle_royale
