#pragma once

// How beginner's luck meets the game: medals come in with won levels and hang on the shelf below the result, a full shelf opens
// its chest, and the cabinet can be visited from the map.

#include "game/analytics/Analytics.h"
#include "game/economy/RewardGrid.h"
#include "game/feature/GiftsAtMap.h"
#include "game/feature/MapButton.h"
#include "game/feature/RewardGiver.h"
#include "game/features/progress/beginners-luck/BeginnersLuck.h"
#include "game/features/progress/beginners-luck/BeginnersLuckViews.h"
#include "game/foundation/LocalStorage.h"
#include "game/home/MapIdle.h"
#include "game/levelplay/AroundLevel.h"
#include "game/levelplay/LevelFlows.h"
#include "game/levelplay/PlayFlow.h"
#include "game/liveops/Placements.h"

namespace levelplay {
struct EndOfContentLevelsSystem;
}

namespace features::beginners_luck {

struct BeginnersLuckSystem : composition::SystemComposer {
    struct Needs {
        FeatureManager& features;
        ConfigurationService& configuration;
        ILocalStorage& storage;
        persistence::UserSettings& settings;
        levelplay::MainLevelsManager& levels;
        levelplay::PlayFlowEvents& flows;
        levelplay::LevelFlows& levelFlows;
        levelplay::EndOfContentLevelsSystem& levelsThatComeAgain;
        levelplay::LevelResults& results;
        levelplay::LevelPlaces& places;
        InventoryService& inventory;
        RewardGiver& rewards;
        GiftsAtMap& gifts;
        content::DownloadRequestFactory& bundles;
        composition::ApplicationLifeCycleEvents& life;
        home::MapIdleHandler& map;
        Placements& placements;
        ButtonAreaRegistration& buttons;
        views::IViewPresentation& views;
        analytics::IAnalytics& analytics;
    } needs;
    // They come on the day that is set for them, or with an event that begins sooner.
    FeatureBundle assets{needs.bundles, needs.life, [] { return "BeginnersLuck"; },
                         [this] { return luck.event.IsOn(); }};
    PROVIDES BeginnersLuck luck{needs.features, needs.configuration.GetConfiguration<BeginnersLuckConfig>(),
                                needs.levels, needs.inventory};

    const levelplay::BegunWhile inTime{needs.flows, [this] { return luck.event.IsOn() && IsKnown(); }};
    int levelIndex = -1, medalsAtStake = 1;  // of the level that is being played, or was last
    On created{needs.flows.PlayFlowCreated, [this](levelplay::CorePlayFlow& flow) {
                   levelIndex = flow.LevelProxy.Index();
                   medalsAtStake = BeginnersLuck::MedalsFor(levelplay::ToString(flow.LevelProxy.Difficulty()));
               }};
    bool CanEarn() const { return inTime && luck.CanEarnMedals(levelIndex); }
    int NextLevel() const;  // its index

    Shelf shelfBefore;  // the latest result, and what that has brought
    int medalsBefore = 0, medalsWon = 0;
    bool wasLate = false;  // won, but not at the first try
    struct OpenedChest {
        int tier, medals;  // that hung on its shelf
        RewardGiver::Granted items;
    };
    std::vector<OpenedChest> opened;  // they are his, but he has yet to see it
    On decided{needs.results.LevelDecided, [this](const levelplay::LevelResult& level) { Count(level); }};
    On changed{luck.event.Changed, [this] { TakeMerged(); }};

    levelplay::AroundLevel around{
        needs.places,
        {.id = "BeginnersLuck",
         .assets = &assets,
         .isThere = [this] { return luck.event.Data() && inTime; },
         .start = {.look = "Widgets/BeginnersLuckProgressAndInfo",
                   .fill = [this](Object& made) { Fill(made, luck.CurrentShelf(), CanEarn()); }},
         .prize = {.look = "Widgets/BeginnersLuckTokensStartViewVisuals",
                   .fill = [this](Object& made) { ShowMedals(made); },
                   .isThere = [this] { return CanEarn(); }},
         .board = {.look = "Widgets/BeginnersLuckTokensGameBoard",
                   .fill = [this](Object& made) { ShowMedals(made); },
                   .isThere = [this] { return CanEarn(); },
                   .id = "BeginnersLuckGameboardArea"},
         .result = {.look = "Widgets/BeginnersLuckProgressAndTokenAnimator",
                    .fill = [this](Object& made) { Fill(made, shelfBefore, !wasLate); },
                    .isThere = [this] { return medalsWon > 0 || wasLate; },
                    .play =
                        [this](Object& made) {
                            auto& shelf = *made.Get<BeginnersLuckProgressWidget>();
                            return wasLate ? shelf.Unlock() : shelf.HangUp(PlacesOfMedalsWon());
                        }},
         .loses = {.look = "Widgets/BeginnersLuckConsequenceDisplay",
                   .fill = [this](Object& made) { ShowMedals(made); },
                   .isThere = [this] { return CanEarn(); },
                   .report =
                       [this] {
                           return fmt::format("Beginners Luck progress in current tier: {}",
                                              luck.CurrentShelf().medals);
                       }},
         .saves = {.look = "Widgets/BeginnersLuckLevelObjectiveTop",
                   .fill = [this](Object& made) { ShowMedals(made); },
                   .isThere = [this] { return CanEarn(); }},
         .afterwards = [this] { return OpenChests(); }}};

    std::shared_ptr<ILocalStorageString> Introduced() const;  // the event that he has seen on this phone
    bool IsKnown() const;                                     // to him: until then he wins no medals, and loses none
    CanBreakPopUp popUp{needs.placements, "BeginnersLuckPlacement", Turn::Event,
                        [this](auto& views, bool& breakFlow) { return Introduce(views, breakFlow); }};
    MapButton button{needs.buttons,
                     {.area = ButtonAreaCategory::MapLeft,
                      .look = "BeginnersLuck/BeginnersLuckMapButton",
                      .isThere = [this] { return IsReady() && luck.config->ShowMapButton; },
                      .clicked = [this] { return VisitFromMap(); },
                      .created = [this](auto& live) { ShowProgressOn(live); }}};
    On returned{needs.map.MapReturned, [this] { AtMap(); }};
    On infoClicked, chestShown;
    Fiber info{FiberBucket::Update};

private:
    bool IsReady() const { return luck.event.IsOn() && assets.AreAssetsReady(); }
    bool NeedsInfo() const { return luck.event.Always().TimesSeenInfoView < luck.config->TimesToShowInfoView; }
    std::vector<views::RewardTooltip::Item> InChest(int tier) const {
        return TooltipItems(needs.inventory, luck.RewardsOf(tier));
    }
    void Count(const levelplay::LevelResult& level);
    std::vector<Shelf> PlacesOfMedalsWon() const;
    void Give(int tier, int medals, const std::vector<ItemAmount>& rewards, const std::string& tag);
    void NoteNotSeen();
    void TakeFullShelves();
    void GiveConsolation();
    void TakeMerged();  // what two phones have won together
    void AtMap();
    void Fill(Object& made, Shelf shelf, bool canEarn);
    void ShowProgressOn(const ButtonAreaButton& live) const;
    void Fill(BeginnersLuckMainMapView& cabinet) const;
    void ShowMedals(Object& made) const;
    void TellOfChest(int tier) const;  // in which he has looked
    Routine<> OpenChests();
    Routine<> Introduce(PlacementViewMediator& views, bool& breakFlow);
    Routine<> VisitFromMap();
    Routine<bool> Welcome(views::IViewPresentation& views);
    Routine<bool> ShowCabinet(views::IViewPresentation& views);  // true: he wants to play
    Routine<> ShowInfo(views::IViewPresentation& views);
};

}  // namespace features::beginners_luck
