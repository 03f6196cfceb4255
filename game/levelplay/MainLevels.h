#pragma once

// The levels that the play button plays one after another. The player's place among them is one number: how many have
// been won.

#include "game/foundation/Configuration.h"
#include "game/levelplay/LevelCompleted.h"
#include "game/levelplay/LevelFlows.h"
#include "game/levelplay/PlayFlow.h"
#include "game/persistence/UserSettings.h"

namespace levelplay {

struct RECORD("userProgression") MainProgression {
    KEY("progress") int Progress = 0;
    void MergeFromOther(const MainProgression& newest, const MainProgression*) {
        Progress = std::max(Progress, newest.Progress);
    }
};

struct CONFIG("LevelReleaseConfig") LevelReleaseConfig {
    KEY("ucv") bool UseConfigValue = false;  // else the stars that the story asks for
    KEY("mahln") int MaxAvailableHumanLevelNumber = 11832;
};

class MainLevelsManager {
public:
    MainLevelsManager(persistence::Saved<MainProgression> progression, ConfigGetter<LevelReleaseConfig> release);
    ~MainLevelsManager();

    int CurrentLevel() const { return progression->Progress; }  // index of the next one to play
    int GetFarthestUnlockedHumanNumber() const { return CurrentLevel() + 1; }
    int NumberOfAvailableLevels() const;  // never more than there are
    std::function<int()> LevelsForStory;  // how many it has use for; set by the story
    bool AllLevelsCompleted() const { return CurrentLevel() >= NumberOfAvailableLevels(); }
    LevelProxy GetNextLevelProxyToPlay() const { return {"Main", CurrentLevel()}; }
    LevelProxy GetPreviousLevelProxy() const { return {"Main", CurrentLevel() - 1}; }

    void LevelWon() { SetCurrentLevel(CurrentLevel() + 1); }
    void SetCurrentLevel(int index);
    Event<> ProgressChanged;

private:
    persistence::Saved<MainProgression> progression;
    const ConfigGetter<LevelReleaseConfig> release;
};
using IMainLevelsManager = MainLevelsManager;

COMMAND("level", "The number of the level that is played next") void GoToLevel(int humanNumber);

class MainLevelPlayFlowContext : public IPlayFlowContext {
public:
    MainLevelPlayFlowContext(LevelProxy level, MainLevelsManager& levels, LevelCompletedSequenceFactory& sequences)
        : level(std::move(level)), levels(levels), sequences(sequences) {}

    std::string Identifier() const override { return "Main"; }
    bool ConsumesNormalLives() const override { return true; }
    bool AllowRetries() const override { return true; }
    bool SkipLevelStartView() const override { return false; }
    std::string GetLevelDescriptionForEndUser() const override;
    Routine<PostLevelPlayedAction> ShowVictoryScreenAndChooseAction(LevelAttempt& attempt) override;

protected:
    const LevelProxy level;
    MainLevelsManager& levels;
    LevelCompletedSequenceFactory& sequences;
};

class IMainLevelFlow : public ILevelFlow {};

class MainLevelFlowProvider : public ILevelFlowProvider {
public:
    MainLevelFlowProvider(PlayFlowFactory& playFlows, MainLevelsManager& levels,
                          LevelCompletedSequenceFactory& sequences, views::IViewPresentation& views, LevelFlows& flows)
        : playFlows(playFlows), levels(levels), sequences(sequences), views(views) {
        flows.RegisterLevelFlowProvider(*this);
    }
    bool HasLevelFlow() const override { return !levels.AllLevelsCompleted(); }
    std::shared_ptr<ILevelFlow> GetLevelFlow() override { return MakeFlow(levels.GetNextLevelProxyToPlay()); }
    std::shared_ptr<ILevelFlow> MakeFlow(LevelProxy level);
    std::shared_ptr<ILevelFlow> MakeFlow(LevelProxy level, std::shared_ptr<IPlayFlowContext> context);
    std::string GetLevelFlowType() const override { return "Main"; }

private:
    PlayFlowFactory& playFlows;
    MainLevelsManager& levels;
    LevelCompletedSequenceFactory& sequences;
    views::IViewPresentation& views;
};

}  // namespace levelplay
