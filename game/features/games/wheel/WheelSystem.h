#pragma once

// The wheel on the map: its button has a red mark while a free turn waits, then a green one with the steps that are missing to
// the chest. It shows itself once, on the day on which the player gets to know it.

#include "game/analytics/Events.h"
#include "game/economy/Shop.h"
#include "game/feature/Films.h"
#include "game/feature/GiftsAtMap.h"
#include "game/feature/MapButton.h"
#include "game/features/games/wheel/WheelViews.h"
#include "game/foundation/Localization.h"
#include "game/levelplay/MainLevels.h"
#include "game/liveops/FeatureManager.h"
#include "game/liveops/MetaUpgrades.h"
#include "game/persistence/PlayersRecord.h"
#include "game/tutorials/Tutorials.h"

namespace economy {
class VisualInventory;
}

namespace features::wheel {

// The Wheel Of Fortune progressed event is sent every time a user playing Wheel Of Fortune spins the wheel and thereby
// progressing in the feature.
struct EVENT("wheelOfFortuneProgressed", "WheelOfFortune") WheelOfFortuneProgressedEvent {
    std::string FeatureInstanceId;  // The feature instance id of the active Wheel Of Fortune scheduled feature.
    int CurrentProgress = 0;        // The total progress after progressing when spinning the wheel.
    int ResetCount = 0;             // The current reset count the user is in when progressing.
};

// What a turn brings is in its purchase, so that the shop can tell of it; the wheel has given it already.
struct WheelItems final : economy::ISupportedGameItems {
    static constexpr auto type = "WheelOfFortuneReward";
    bool IsItemSupported(const GameItem& item) const override { return item.ItemType == type; }
    void GiveItems(const std::vector<GameItem>&, const economy::PurchaseInfoDto&) override {}
};

struct LatestTime {
    KEY("utc") DateTime Utc;
};
struct NotSeen {  // what he has won by a turn that has yet to end before his eyes
    KEY("i") std::vector<ItemAmount> Items;
};

struct WheelSystem : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        FeatureManager& features;
        levelplay::MainLevelsManager& levels;
        Day& day;
        RewardGiver& rewards;
        GiftsAtMap& gifts;
        InventoryService& inventory;
        VisualInventory& shown;
        IShop& shop;
        economy::GameItemsDistributor& items;
        Films& films;
        persistence::UserSettings& settings;
        ILocalStorage& storage;
        content::DownloadRequestFactory& bundles;
        composition::ApplicationLifeCycleEvents& life;
        Placements& placements;
        ButtonAreaRegistration& buttons;
        views::IViewPresentation& views;
        tutorials::Tutorials& tutorials;
        analytics::IAnalytics& analytics;
    } needs;
    const ConfigGetter<WheelOfFortuneConfig> config = needs.configuration.GetConfiguration<WheelOfFortuneConfig>();
    WheelEvent event{
        needs.features,
        {.type = "wheel-of-fortune",
         .metaVersion = 3,
         .enabled = [this] { return config->FeatureEnabled; },
         .conditions = {{"LevelReached",
                         [this] { return needs.levels.GetFarthestUnlockedHumanNumber() >= config->LevelRequired; }}},
         .upgrade = StaysAsItIs}};
    const persistence::PlayersRecord<LatestTime> latestFilm{needs.settings, needs.storage, "WheelOfFortune",
                                                            "AdsCooldownStorage"};
    const persistence::PlayersRecord<LatestTime> latestInvitation{needs.settings, needs.storage, "WheelOfFortune",
                                                                  "PromptViewOnceADay"};
    const persistence::PlayersRecord<NotSeen> notSeen{needs.settings, needs.storage, "WheelOfFortune",
                                                      "DeferredSpinStorage"};
    On atMap{needs.features.MomentCame, [this](Moment moment) {
                 if (moment == Moment::Map) ShowNotSeen();
             }};
    Wheel wheel{event, needs.day, needs.rewards, needs.inventory};
    FeatureBundle assets{needs.bundles, needs.life, [this] { return event.IsOn() ? "WheelOfFortuneAssets" : ""; }};

    CanBreakPopUp intro{needs.placements, "WheelOfFortune",
                        [this](auto& views, bool& breakFlow) { return Intro(views, breakFlow); }};
    MapButton button{needs.buttons,
                     {.area = ButtonAreaCategory::MapLeft,
                      .look = "WheelOfFortuneMapButton",
                      .assets = &assets,
                      .isThere = [this] { return wheel.IsOn(); },
                      .clicked = [this] { return Visit(); },
                      .secondsLeft = [this]() -> int64_t { return wheel.SecondsOfRest(); },
                      .timeUp = "Lucky Spin!",
                      .badge = {.redNumber = [this] { return HasFreeSpin() ? 1 : 0; },
                                .greenNumber = [this] { return StepsToChest(); }}}};

    On changed{event.Changed, [this] { button.ShowTimeLeft(); }};  // he may have turned it on his other phone

    WheelItems turns;
    composition::Step sells{[this] { needs.items.RegisterSupportedGameItems(turns); }};
    composition::Step lesson{[this] {
        needs.tutorials.AddCondition("WheelOfFortune/FirstTimeEntry",
                                     [this] { return event.Data() && event.Data()->LastSpinTimeStamp == DateTime(); });
    }};

    Fiber booked;
    Routine<> Visit();

private:
    bool CanSpin() const { return wheel.IsOn() && wheel.SecondsOfRest() == 0; }
    bool HasFreeSpin() const { return CanSpin() && wheel.Cost().IsFree(); }
    int StepsToChest() const { return CanSpin() ? wheel.Steps() - wheel.Progress() : 0; }
    std::optional<int> SecondsToFilm() const;  // that pays a turn; none: there is none
    void RestFromFilms() const;
    bool MayInvite() const;
    Routine<> Intro(views::IViewPresentation& views, bool& breakFlow);
    bool HasPrize(int prize) const { return prize < std::ssize(wheel.Meta()->Rewards); }  // the schedule may change
    std::shared_ptr<Purchase> PurchaseOf(int prize, int coins) const;
    Routine<std::optional<Spin>> Pay(Wish how);
    Routine<> Book(std::shared_ptr<Purchase> turnForFilm) const;  // also in the shop's events
    Spin Turn(int prize);
    void NoteNotSeen(const std::vector<RewardGiver::Granted>& won) const;
    void ShowNotSeen() const;
    Routine<> ShowPrice(int coins, Vec3 place) const;
    Routine<> Show(Handle<WheelOfFortuneMainView> view, Spin spin);
};

}  // namespace features::wheel
