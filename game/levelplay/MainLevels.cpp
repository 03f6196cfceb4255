#include "game/levelplay/MainLevels.h"

#include "game/levelplay/Levels.h"

namespace levelplay {

MainLevelsManager::MainLevelsManager(persistence::Saved<MainProgression> progression,
                                     ConfigGetter<LevelReleaseConfig> release)
    : progression(std::move(progression)), release(release) {}

void GoToLevel(MainLevelsManager& levels, int humanNumber) { levels.SetCurrentLevel(humanNumber - 1); }

int MainLevelsManager::NumberOfAvailableLevels() const {
    const auto database = LevelDatabaseCollection::GetLevelDatabase("Main");
    if (!database) return 0;
    const bool asksStory = LevelsForStory && !release->UseConfigValue;
    return std::clamp(asksStory ? LevelsForStory() : release->MaxAvailableHumanLevelNumber, 0,
                      database->NumberOfAvailableLevels());
}

void MainLevelsManager::SetCurrentLevel(int index) {
    progression->Progress = std::max(index, 0);
    progression.Save();
    ProgressChanged.Raise();
}

LevelProxy MainLevelsManager::GetNextLevelProxyToPlay() const { return {"Main", CurrentLevel()}; }
LevelProxy MainLevelsManager::GetPreviousLevelProxy() const { return {"Main", CurrentLevel() - 1}; }

}  // namespace levelplay
