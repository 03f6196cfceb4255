#pragma once

// Sharp eyes at the weekend: a start view with the prize, some puzzles against the clock, and as many tries as the player
// likes. Whoever solves them all gets the prize, and the event is over for him.

#include "engine/base/Durations.h"
#include "game/analytics/Events.h"
#include "game/feature/MapButton.h"
#include "game/feature/RewardGiver.h"
#include "game/feature/RewardTrack.h"
#include "game/features/games/find-the-difference/FindTheDifferenceViews.h"
#include "game/levelplay/MainLevels.h"
#include "game/liveops/FeatureManager.h"
#include "game/liveops/MetaUpgrades.h"
#include "game/liveops/Placements.h"

namespace features::find_the_difference {

enum class FindTheDifferenceGameResult { InProgress = 0, Completed = 1, Failed = 2, Abandoned = 3 };

struct EVENT("ftdStarted", "FindTheDifference") FindTheDifferenceStartedEvent : analytics::BasicEvent {
    std::string FeatureInstanceID;  // Identifier of the feature (the same as in the featureReceived).
    int PuzzleCount = 0;            // Number of puzzles in the game.
};
struct EVENT("ftdPuzzleResult", "FindTheDifference") FindTheDifferencePuzzleResultEvent : analytics::BasicEvent {
    std::string FeatureInstanceID;  // Identifier of the feature (the same as in the featureReceived).
    int FtdPuzzleNumber = 0;        // The ordinal number of the puzzle.
    std::string FtdPuzzleName;      // Name of the puzzle asset.
    int TimeLimitSeconds = 0;       // Time limit in seconds.
    int TimePassedSeconds = 0;      // Time passed in seconds.
    std::string PuzzleResult;       // Result of the puzzle (Completed/Failed/Abandoned)
};

struct FindTheDifferenceSystem : composition::SystemComposer {
    using Result = FindTheDifferenceGameResult;
    struct Needs {
        ConfigurationService& configuration;
        FeatureManager& features;
        levelplay::MainLevelsManager& levels;
        InventoryService& inventory;
        persistence::UserSettings& settings;
        RewardGiver& rewards;
        content::DownloadRequestFactory& bundles;
        composition::ApplicationLifeCycleEvents& life;
        Placements& placements;
        ButtonAreaRegistration& buttons;
        views::IViewPresentation& views;
        analytics::IAnalytics& analytics;
    } needs;
    const ConfigGetter<FindTheDifferenceConfig> config =
        needs.configuration.GetConfiguration<FindTheDifferenceConfig>();
    On atMap{needs.features.MomentCame, [this](Moment moment) {  // before one of the schedule can begin
                 if (moment == Moment::Map) BeginLocal();
             }};
    FindTheDifferenceEvent event{needs.features,
                                 {.type = "find-the-difference",
                                  .enabled = [this] { return config->FeatureEnabled; },
                                  .conditions = {{"HasPuzzles", [](auto& meta) { return !meta.Puzzles.empty(); }},
                                                 {"LevelReached", [this](auto& meta) { return HasReached(meta); }}},
                                  .begun = [this](auto& data) { data.Week = ThisWeek(); },
                                  .upgrade = StaysAsItIs}};
    On synced = WhenMerged(needs.settings, [this] { TakeBackWhatWasPaidTwice(); });
    FeatureBundle assets{needs.bundles, needs.life, [this] { return event.IsOn() ? "find-the-difference" : ""; }};

    CanBreakPopUp popUp{needs.placements, "FindTheDifference",
                        [this](auto& views, bool& breakFlow) { return AtMap(views, breakFlow); }};
    MapButton button{needs.buttons,
                     {.area = ButtonAreaCategory::MapLeft,
                      .look = "Views/FindTheDifferenceMapButton",
                      .assets = &assets,
                      .event = &event,
                      .clicked = [this] { return Start(needs.views); }}};

    bool isLocalRequested = false;  // one more game without a schedule, for who has had his
    Routine<> Start(views::IViewPresentation& views);

private:
    bool HasReached(const FindTheDifferenceMetaData& meta) const {
        return needs.levels.GetFarthestUnlockedHumanNumber() >= meta.RequiredLevel;
    }
    // Also of a game that needs no schedule and has begun on his other phone. None while there is no game.
    std::shared_ptr<const FindTheDifferenceMetaData> Meta() const;
    int ThisWeek() const { return static_cast<int>(needs.features.ServerTime() / (7 * oneDay)); }
    void BeginLocal();
    Routine<> AtMap(PlacementViewMediator& views, bool& breakFlow);
    Routine<> CountDown(Handle<FindTheDifferenceStartGameView> view) const;
    Routine<Result> Play();
    Routine<Result> Solve(Handle<FindTheDifferenceGameView> view, Puzzle puzzle, int number, const Puzzle* next);
    void Expect(const Puzzle& puzzle);
    bool Show(FindTheDifferenceGameView& view, const Puzzle& puzzle);
    Routine<> GivePrize();
    void TakeBackWhatWasPaidTwice();
};

}  // namespace features::find_the_difference
