/*
 * Composes the play of main levels and ties it to the map. A press of the play button goes through
 * LevelFlows to a play flow, whose events feed the session events and the results; a decided
 * result then comes back to Settle. Members are built in the order they are declared and take
 * references to earlier ones, so moving a line up can hand out something that does not exist yet.
 * The two smaller systems keep the map in step with the level: one tells it how the level ended,
 * the other hides and shows its buttons.
 */
#pragma once

// How playing levels is put together.

#include "game/composition/SystemComposer.h"
#include "game/economy/Inventory.h"
#include "game/home/MapButtons.h"
#include "game/home/MapIdle.h"
#include "game/levelplay/Aftermath.h"
#include "game/levelplay/Characters.h"
#include "game/levelplay/LeaveViews.h"
#include "game/levelplay/LevelAttempts.h"
#include "game/levelplay/LevelFlows.h"
#include "game/levelplay/LevelResult.h"
#include "game/levelplay/LevelSessionEvents.h"
#include "game/levelplay/MainLevelFlow.h"
#include "game/levelplay/PlayLevel.h"
#include "game/persistence/UserSettings.h"

namespace levelplay {

struct MainLevelsClientSystemComposer : composition::SystemComposer {
    struct Needs {
        FullScreenManager& screens;
        views::IViewPresentation& views;
        economy::LivesManager& lives;
        economy::FreeLivesFlowRegistry& freeLives;
        economy::InventoryService& inventory;
        economy::VisualInventory& visualInventory;
        persistence::UserSettings& settings;
        ConfigurationService& configuration;
        ILocalStorage& storage;
        composition::ApplicationLifeCycleEvents& life;
        economy::IShop& shop;
        economy::IShopCatalog& catalog;
        FlowStack& flowStack;
        home::PlayButton& playButton;
    } needs;
    PROVIDES PlayFlowEvents playFlowEvents;
    PROVIDES PlayFlowContextGetter playFlowContext{playFlowEvents};
    PROVIDES MainLevelsManager mainLevels{persistence::Saved<MainProgression>{needs.settings},
                                          needs.configuration.GetConfiguration<LevelReleaseConfig>()};
    // Shares its stack with everything else that pushes flows, so IsPlaying also sees a level that
    // lies beneath another flow.
    PROVIDES LevelFlows levelFlows{needs.flowStack};
    PROVIDES LevelSessionEvents levelSessionEvents{playFlowEvents};
    // Must stand before the results, which count their attempts here.
    PROVIDES LevelAttempts levelAttempts{needs.settings, mainLevels};
    PROVIDES LevelResults results{needs.storage, playFlowEvents, needs.life, levelAttempts};
    PROVIDES MovesFromFails movesFromFails{needs.configuration.GetConfiguration<MovesFromFailsConfig>(), needs.settings,
                                           mainLevels, levelFlows};

    PROVIDES LeaveLevelViews leaveViews{needs.views,           needs.lives, needs.freeLives, needs.inventory,
                                        needs.visualInventory, needs.shop,  needs.catalog,   movesFromFails};
    PROVIDES PlayLevelFactory playLevels{needs.views, leaveViews};
    PROVIDES RpgModel characters{needs.settings, playFlowEvents};
    // Functions instead of values: the powers and the farthest level change between levels, and
    // are looked up when asked for.
    composition::Step knowledge{[this] {
        playLevels.ClusterPowers = [this] { return characters.Current().ClusterPowers(); };
        playLevels.FarthestMainLevel = [this] { return mainLevels.GetFarthestUnlockedHumanNumber(); };
    }};
    PROVIDES PlayFlowFactory playFlows{needs.screens, needs.views, needs.lives, playLevels, playFlowEvents};
    PROVIDES LevelCompletedSequenceFactory levelCompleted{needs.screens, needs.views, needs.inventory,
                                                          needs.visualInventory};
    PROVIDES CoinAftermath aftermath{playLevels, results, needs.views,
                                     needs.configuration.GetConfiguration<CoinAftermathConfig>()};
    // LevelResults skips an empty Settle, so without this step a level would be decided, yet move
    // nobody on and cost no life.
    composition::Step settled{[this] { results.Settle = [this](const LevelResult& level) { Settle(level); }; }};
    On left;
    // Coins of a win are kept for the show on the map. When the next flow ends they are forgotten,
    // so a win that was not shown does not turn up after a later level.
    On visited{playFlowEvents.PlayFlowCreated,
               [this](CorePlayFlow& flow) { left = On(flow.PlayFlowEnded, [this] { levelCompleted.Forget(); }); }};
    PROVIDES MainLevelFlowProvider mainLevelFlows{playFlows, mainLevels, levelCompleted, needs.views, levelFlows};

    // With all levels completed there is no next proxy to ask, hence the fixed difficulty. The
    // refresh at the end is needed because the button may have been drawn before it had this
    // function.
    composition::Step number{[this] {
        needs.playButton.Next = [this] {
            const bool isDone = mainLevels.AllLevelsCompleted();
            const auto difficulty =
                isDone ? match3::LevelDifficulty::Normal : mainLevels.GetNextLevelProxyToPlay().Difficulty();
            return home::NextLevel{mainLevels.GetFarthestUnlockedHumanNumber(), ToString(difficulty), isDone};
        };
        needs.playButton.Refresh();
    }};
    // A sync or a new configuration can move the player or the limit of levels. Both go through
    // ProgressChanged, so whoever listens there hears of them just as of a win, the button
    // included.
    On synced{needs.settings.SettingsSynced, [this] { mainLevels.ProgressChanged.Raise(); }};
    On configured{needs.configuration.ConfigurationUpdated, [this] { mainLevels.ProgressChanged.Raise(); }};
    On progress{mainLevels.ProgressChanged, [this] { needs.playButton.Refresh(); }};
    // StartNextLevelFlow returns false for two reasons: a level is being played, or no provider
    // has a flow. The second question tells them apart, so a press during a level does not claim
    // that all levels are done.
    On pressed{needs.playButton.Pressed, [this] {
                   if (!levelFlows.StartNextLevelFlow() && !levelFlows.IsPlaying()) ShowAllLevelsCompleted(needs.views);
               }};

    void Settle(const LevelResult& level);
};

// What a win has given lands before anything comes up on the map, and nothing is for sale there to who has lost.
struct HomecomingSystem : composition::SystemComposer {
    struct Needs {
        home::MapIdleHandler& map;
        LevelCompletedSequenceFactory& wins;
        LevelResults& results;
    } needs;
    // A level closed in an earlier run is decided during the start; nobody comes home from it, so
    // the map is not told.
    On decided{needs.results.LevelDecided, [this](const LevelResult& level) {
                   if (!level.WasClosed) needs.map.LevelEnded(level.IsWon());
               }};
    // Asked again for as long as the map waits, so the hold ends by itself once nothing flies any
    // more.
    composition::Step first{[this] { needs.map.WaitWhile([this] { return needs.wins.IsFlying(); }); }};
};

// The buttons of the map leave while the window of a level is there: features show the same signs on both.
struct RoomForStartSystem : composition::SystemComposer {
    struct Needs {
        FlowStack& stack;
        PlayFlowEvents& flows;
    } needs;
    On started, ended;
    On created{needs.flows.PlayFlowCreated, [this](CorePlayFlow& flow) {
                   // Without a start view the buttons are left as they are.
                   if (flow.PlayFlowContext->SkipLevelStartView()) return;
                   started = On(flow.LevelSessionStarted, [this](auto&) { ShowButtons(false); });
                   ended = On(flow.PlayFlowEnded, [this] { ShowButtons(true); });
               }};
    void ShowButtons(bool show);
    // Showing and hiding share one fiber, as both move the same buttons.
    Fiber buttons{FiberBucket::Update};
};

}  // namespace levelplay
