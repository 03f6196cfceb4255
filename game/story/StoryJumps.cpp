/*
 * Moves the story to a chosen day or task and rebuilds the garden to match. The commands go
 * through GoTo, which checks the day and the task's name before it changes anything; CheatToTask
 * then moves the storyline, resets the props from it and only after that tells the rest of the
 * game. Playing a task is the same jump, followed by the event that a bought task raises.
 * DescribeStory only reads.
 */
#include "game/story/StoryJumps.h"

#include "game/content/ContentManifest.h"
#include "game/persistence/UserSettings.h"
#include "game/platform/SystemInfo.h"

namespace story {

StoryProgressCheater::StoryProgressCheater(StorylineProgressionCollection& stories, StoryProps& props,
                                           StoryEvents& events, UserSettings& settings, TaskRunner& runner)
    : stories(stories), props(props), events(events), settings(settings), runner(runner) {}

void StoryProgressCheater::CheatToTask(const StorylineChapter& chapter, const ITaskInfo* startingTask) {
    auto& story = stories.GetStorylineByIdentifier(chapter.StorylineId);
    // A false result ends the jump only if a task was asked for. Without one, props and events
    // follow in any case.
    if (!story.JumpTo(chapter.Chapter, startingTask) && startingTask) return;
    // This reads the progress that JumpTo has just set, and has to come before TaskJumpedTo:
    // StoryProps answers that event by announcing the new state of the props.
    props.ResetPropStateForStorylineProgress(story);
    events.TaskJumpedTo.Raise();
    events.NewTasksUnlocked.Raise();  // an intro begins at once
    settings.SaveLocalSettings();
}

// A day that is not open yet shows the garden as it is before that.
std::string StoryProgressCheater::GoTo(int chapter, const std::string& name, bool plays, int line) {
    auto& story = stories.GetMainStorylineProgression();
    if (chapter < 1 || chapter > story.ChapterCount())
        return fmt::format("error: the story has {} days", story.ChapterCount());
    if (!name.empty() && !story.IsReleased(chapter))
        return fmt::format(
            "error: day {} is not open yet: travel 8d lets time pass, \"features\" says when a vistel-release opens it",
            chapter);
    const ITaskInfo* found = nullptr;
    std::string known;
    for (auto* task : story.TasksOf(chapter)) {
        // The end of the file name is enough, and the last match wins: of "a/Gate" and "b/Gate",
        // "Gate" finds the second.
        if (!name.empty() && task->TemplateFileName.ends_with(name)) found = task;
        known += " " + task->TemplateFileName;
    }
    if (!found && !name.empty()) return fmt::format("error: day {} has no task '{}', but:{}", chapter, name, known);
    CheatToTask({story.StorylineId, chapter}, found);
    if (found && plays) {
        // Set before the event, so that whoever starts the run in answer to it finds the line.
        runner.FirstLine = line;
        events.TaskCompletedByCurrency.Raise(*found, std::nullopt);
    }
    return {};
}

std::string GoToStory(StoryProgressCheater& story, int day, const std::string& task) {
    return story.GoTo(day, task, false);
}
std::string PlayTask(StoryProgressCheater& story, int day, const std::string& task, int line) {
    return story.GoTo(day, task, true, line);
}

std::string DescribeStory(const TaskRunner& runner, const StorylineProgressionCollection& stories,
                          const content::ContentRevision& content) {
    const auto& main = stories.GetMainStorylineProgression();
    // A running task goes before the last completed one. Both may be null.
    const auto* task = runner.Present ? runner.Present : main.GetLastCompletedTask();
    const std::string latest = task ? fmt::format("{} '{}' (day {}, {})", runner.Present ? "plays" : "last",
                                                  task->Title, task->Chapter, task->TemplateFileName)
                                    : "nothing has been played yet";
    return fmt::format("day {}, {}, version {}, content {}", main.CurrentChapter(), latest,
                       platform::SystemInfo::GetVersionCode(), content.Describe());
}

}  // namespace story
