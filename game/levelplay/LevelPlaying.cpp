/*
 * Books what a decided level gives or takes: a win moves the player on and passes its coins to the
 * show, anything else may cost a life.
 */
#include "game/levelplay/LevelPlaying.h"

#include "game/home/HomeScreen.h"

namespace levelplay {

void MainLevelsClientSystemComposer::Settle(const LevelResult& level) {
    if (level.IsWon()) {
        // What he has won meanwhile on his other phone counts already.
        const bool isNext = mainLevels.GetFarthestUnlockedHumanNumber() <= level.LevelHumanNumber;
        // If 12 is won here but 15 is already unlocked, 15 <= 12 fails and the progress stays.
        if (!level.ComesAgain() && isNext) mainLevels.LevelWon();
        movesFromFails.LevelWon();
        levelCompleted.Give(level.Coins, !level.ComesAgain());
    } else if (level.WasClosed) {
        // The lives manager gets the first move's time in whole seconds, as that level was played
        // in an earlier run.
        needs.lives.HandleUncompletedLevelAttempt(level.ConsumesNormalLives,
                                                  level.LevelAttemptTimeStamp.ToUnixMilliseconds() / 1000);
    } else if (level.ConsumesNormalLives) {
        needs.lives.UseLifeIfNotUnlimited("");
    }
}

void RoomForStartSystem::ShowButtons(bool show) {
    if (auto map = needs.stack.Find<home::MainMapState>())
        buttons.Start(show ? map->GetUI().ShowUI() : map->GetUI().HideUI());
}

}  // namespace levelplay
