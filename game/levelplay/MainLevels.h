#pragma once

// The levels that the play button plays one after another. The player's place among them is one number: how many have
// been won.

#include "engine/base/Event.h"
#include "game/foundation/Configuration.h"
#include "game/persistence/Saved.h"

namespace levelplay {

class LevelProxy;

struct RECORD("userProgression") PUBLICDATA("userProgression") MainProgression {
    KEY("progress") int Progress = 0;  // Main Story Level Progression
    void MergeFromOther(const MainProgression& newest, const MainProgression*) {
        Progress = std::max(Progress, newest.Progress);
    }
};

struct CONFIG("LevelReleaseConfig") LevelReleaseConfig {
    DESCRIPTION("Toggle between using the value defined below or the value computed using available story stars count")
    KEY("ucv") TITLE("Use config value") bool UseConfigValue = false;
    DESCRIPTION("Set the maximum available level to players")
    KEY("mahln") TITLE("Max available human level number") int MaxAvailableHumanLevelNumber = 11832;
};

class MainLevelsManager {
public:
    MainLevelsManager(persistence::Saved<MainProgression> progression, ConfigGetter<LevelReleaseConfig> release);

    int CurrentLevel() const { return progression->Progress; }  // index of the next one to play
    int GetFarthestUnlockedHumanNumber() const { return CurrentLevel() + 1; }
    int NumberOfAvailableLevels() const;  // never more than there are
    std::function<int()> LevelsForStory;  // how many it has use for; set by the story
    bool AllLevelsCompleted() const { return CurrentLevel() >= NumberOfAvailableLevels(); }
    LevelProxy GetNextLevelProxyToPlay() const;  // Levels.h
    LevelProxy GetPreviousLevelProxy() const;

    void LevelWon() { SetCurrentLevel(CurrentLevel() + 1); }
    void SetCurrentLevel(int index);
    Event<> ProgressChanged;

private:
    persistence::Saved<MainProgression> progression;
    const ConfigGetter<LevelReleaseConfig> release;
};

COMMAND("level", "The number of the level that is played next") void GoToLevel(MainLevelsManager& levels,
                                                                               int humanNumber);

}  // namespace levelplay
