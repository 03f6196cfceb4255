/*
 * Declares the class that makes such jumps and the commands that developers type for them. The
 * jump commands hand on what GoTo returns: an empty string after success, or else an error text to
 * show.
 */
#pragma once

// Takes developers to any task of the story, without playing what lies before it.

#include "game/story/StoryController.h"
#include "game/story/StoryProps.h"

namespace content {
class ContentRevision;
}

namespace story {

class StoryProgressCheater {
public:
    StoryProgressCheater(StorylineProgressionCollection& stories, StoryProps& props, StoryEvents& events,
                         UserSettings& settings, TaskRunner& runner);
    // The chapter names its storyline, so this can reach another one than the main story, which is
    // the only one that GoTo uses.
    void CheatToTask(const StorylineChapter& chapter, const ITaskInfo* startingTask = nullptr);  // none: the first
    // Days count from 1. The line matters only if the task is played.
    std::string GoTo(int chapter, const std::string& task, bool plays, int line = 0);

private:
    // These are references only: whatever is passed in must outlive this object.
    StorylineProgressionCollection& stories;
    StoryProps& props;
    StoryEvents& events;
    UserSettings& settings;
    TaskRunner& runner;
};

COMMAND("story", "Goes to a day of the story, or to one of its tasks: story DAY [TASK]") std::string GoToStory(
    StoryProgressCheater& story, int day, const std::string& task = {});
COMMAND("play", "Goes to a task and plays it, from a line of its file on: play DAY TASK [LINE]") std::string PlayTask(
    StoryProgressCheater& story, int day, const std::string& task, int line = 0);

COMMAND("story.details", "Says what plays now, and from which content: for who tells of a fault") std::string
DescribeStory(const TaskRunner& runner, const StorylineProgressionCollection& stories,
              const content::ContentRevision& content);

}  // namespace story
