#pragma once

// How playing levels is put together.

#include "game/composition/SystemComposer.h"
#include "game/home/MapButtons.h"
#include "game/levelplay/Aftermath.h"
#include "game/levelplay/Characters.h"
#include "game/levelplay/Fails.h"
#include "game/levelplay/LevelFlows.h"
#include "game/levelplay/LevelResult.h"
#include "game/levelplay/MainLevelFlow.h"
#include "game/levelplay/UncompletedAttempts.h"
#include "game/persistence/UserSettings.h"

namespace levelplay {

struct MainLevelsClientSystemComposer : composition::SystemComposer {
    struct Needs {
        FullScreenManager& screens;
        views::IViewPresentation& views;
        economy::LivesManager& lives;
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
    PROVIDES LevelFlows levelFlows{needs.flowStack};
    PROVIDES LevelSessionEvents levelSessionEvents{playFlowEvents};
    PROVIDES UncompletedLevelAttempts uncompletedLevelAttempts{needs.storage, playFlowEvents, needs.life};
    On leftLastTime{uncompletedLevelAttempts.UncompletedAttemptFound, [this](const UncompletedLevelAttempt& attempt) {
                        needs.lives.HandleUncompletedLevelAttempt(
                            attempt.ConsumesNormalLives, attempt.LevelAttemptTimeStamp.ToUnixMilliseconds() / 1000);
                    }};
    PROVIDES LevelAttempts levelAttempts{playFlowEvents, needs.settings, mainLevels};
    PROVIDES MovesFromFails movesFromFails{needs.configuration.GetConfiguration<MovesFromFailsConfig>(), needs.settings,
                                           mainLevels, levelFlows, levelSessionEvents};

    PROVIDES LeaveLevelViews leaveViews{needs.views, needs.lives,   needs.inventory, needs.visualInventory,
                                        needs.shop,  needs.catalog, movesFromFails};
    PROVIDES PlayLevelFactory playLevels{needs.views, leaveViews};
    PROVIDES RpgModel characters{needs.settings, playFlowEvents};
    composition::Step powers{
        [this] { playLevels.ClusterPowers = [this] { return characters.Current().ClusterPowers(); }; }};
    PROVIDES PlayFlowFactory playFlows{needs.screens, needs.views, needs.lives, playLevels, playFlowEvents};
    PROVIDES LevelCompletedSequenceFactory levelCompleted{needs.views, needs.inventory, needs.visualInventory};
    PROVIDES CoinAftermath aftermath{playLevels, levelCompleted, needs.views,
                                     needs.configuration.GetConfiguration<CoinAftermathConfig>()};
    On won{aftermath.CoinsSettled, [this](int coins) { uncompletedLevelAttempts.NoteWin(coins); }};
    On given{levelCompleted.LevelCompletedSequenceCreated, [this] { uncompletedLevelAttempts.WinWasGiven(); }};
    On wonLastTime{uncompletedLevelAttempts.OwedWinFound, [this](const UncompletedLevelAttempt& attempt) {
                       if (attempt.PlayFlowContextIdentifier == "EOC")
                           return levelCompleted.GiveRewards(attempt.CoinsWon, false);
                       const bool isNext =
                           mainLevels.GetNextLevelProxyToPlay().HumanNumber() == attempt.LevelHumanNumber;
                       if (attempt.PlayFlowContextIdentifier != "Main" || !isNext) return;
                       levelAttempts.LevelEnded(true);
                       movesFromFails.LevelWon();
                       mainLevels.LevelWon();
                       levelCompleted.GiveRewards(attempt.CoinsWon);
                   }};
    PROVIDES LevelResults results{playFlowEvents, aftermath, uncompletedLevelAttempts};
    PROVIDES MainLevelFlowProvider mainLevelFlows{playFlows, mainLevels, levelCompleted, needs.views, levelFlows};

    composition::Step number{[this] {
        needs.playButton.Next = [this] {
            const bool isDone = mainLevels.AllLevelsCompleted();
            const auto difficulty =
                isDone ? match3::LevelDifficulty::Normal : mainLevels.GetNextLevelProxyToPlay().Difficulty();
            return home::NextLevel{mainLevels.GetFarthestUnlockedHumanNumber(), ToString(difficulty), isDone};
        };
        needs.playButton.Refresh();
    }};
    On synced{needs.settings.SettingsSynced, [this] { mainLevels.ProgressChanged.Raise(); }};
    On progress{mainLevels.ProgressChanged, [this] { needs.playButton.Refresh(); }};
    On pressed{needs.playButton.Pressed, [this] {
                   if (!levelFlows.StartNextLevelFlow() && !levelFlows.IsPlaying()) ShowAllLevelsCompleted(needs.views);
               }};
};

}  // namespace levelplay
