#pragma once

// Takes developers to any task of the story, without playing what lies before it.

#include "game/story/StoryProps.h"

namespace story {

class StoryProgressCheater {
public:
    StoryProgressCheater(StorylineProgressionCollection& stories, StoryProps& props, StoryEvents& events,
                         UserSettings& settings);
    void CheatToTask(const StorylineChapter& chapter, const ITaskInfo* startingTask = nullptr);  // none: the first
    std::string GoTo(int chapter, const std::string& task, bool plays);

private:
    StorylineProgressionCollection& stories;
    StoryProps& props;
    StoryEvents& events;
    UserSettings& settings;
};

COMMAND("story", "Goes to a day of the story, or to one of its tasks: story DAY [TASK]") std::string GoToStory(
    StoryProgressCheater& story, int day, const std::string& task = {});
COMMAND("play", "Goes to a task and plays it: play DAY TASK") std::string PlayTask(StoryProgressCheater& story, int day,
                                                                                   const std::string& task);

}  // namespace story
