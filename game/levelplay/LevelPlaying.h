#pragma once

// How playing levels is put together.

#include "game/composition/Container.h"
#include "game/home/MapButtons.h"
#include "game/levelplay/Aftermath.h"
#include "game/levelplay/Characters.h"
#include "game/levelplay/MainLevels.h"
#include "game/levelplay/UncompletedAttempts.h"

namespace levelplay {

struct MainLevelsClientSystemComposer : composition::SystemComposer {
    struct Needs {
        FullScreenManager& screens;
        views::IViewPresentation& views;
        economy::LivesManager& lives;
        economy::IInventoryService& inventory;
        economy::VisualInventory& visualInventory;
        persistence::UserSettings& settings;
        ConfigurationService& configuration;
        FlowStack& flowStack;
        ILocalStorage& storage;
        composition::ApplicationLifeCycleEvents& life;
        home::PlayButton& playButton;
    } needs;
    PROVIDES PlayFlowEvents playFlowEvents;
    PROVIDES PlayLevelFactory playLevels{needs.views, needs.lives};
    PROVIDES PlayFlowFactory playFlows{needs.screens, needs.views, needs.lives, playLevels, playFlowEvents};
    PROVIDES RpgModel characters{needs.settings, playFlowEvents};
    composition::Step powers{
        [this] { playLevels.ClusterPowers = [this] { return characters.Current().ClusterPowers(); }; }};
    PROVIDES PlayFlowContextGetter playFlowContext{playFlowEvents};
    PROVIDES MainLevelsManager mainLevels{persistence::Saved<MainProgression>{needs.settings},
                                          needs.configuration.GetConfiguration<LevelReleaseConfig>()};
    PROVIDES LevelCompletedSequenceFactory levelCompleted{needs.views, needs.inventory, needs.visualInventory};
    PROVIDES CoinAftermath aftermath{playLevels, levelCompleted, needs.views, needs.inventory,
                                     needs.configuration.GetConfiguration<CoinAftermathConfig>()};
    PROVIDES LevelFlows levelFlows{needs.flowStack};
    MainLevelFlowProvider mainLevelFlows{playFlows, mainLevels, levelCompleted, needs.views, levelFlows};

    PROVIDES UncompletedLevelAttempts uncompletedAttempts{needs.storage, playFlowEvents, needs.life};
    On killed{uncompletedAttempts.UncompletedAttemptFound, [this](const UncompletedLevelAttempt& attempt) {
                  needs.lives.HandleUncompletedLevelAttempt(attempt.ConsumesNormalLives,
                                                            static_cast<int>(attempt.LevelAttemptTimeStamp.ToUnix()));
              }};

    composition::Step number{[this] {
        needs.playButton.Next = [this] {
            const bool isDone = mainLevels.AllLevelsCompleted();
            const auto difficulty =
                isDone ? match3::LevelDifficulty::Normal : mainLevels.GetNextLevelProxyToPlay().Difficulty();
            return home::NextLevel{mainLevels.GetFarthestUnlockedHumanNumber(),
                                   std::string(TypeOf<match3::LevelDifficulty>.NameOf(static_cast<int>(difficulty))),
                                   isDone};
        };
        needs.playButton.Refresh();
    }};
    On progress{mainLevels.ProgressChanged, [this] { needs.playButton.Refresh(); }};
    On pressed{needs.playButton.Pressed, [this] { levelFlows.StartNextLevelFlow(); }};
};

}  // namespace levelplay
