/*
 * Adds up what the tasks of a storyline cost in stars, counting chapters from 1.
 */
#include "game/levelplay/LevelLimit.h"

namespace levelplay {

int CountStarsRequired(const story::TaskInfoDatabase& tasks, const std::string& storylineId, int lastChapter) {
    int stars = 0;
    for (int chapter = 1; chapter <= lastChapter; ++chapter) {
        for (auto* task : tasks.GetTasksInChapter({storylineId, chapter})) {
            stars += task->StarsRequired;
            // The waiting task is counted before the break: costs of 1, 2 (waits) and 3 give 3.
            if (chapter == lastChapter && task->RequiresNextDay) break;
        }
    }
    return stars;
}

}  // namespace levelplay
