#include "game/story/StoryJumps.h"

#include "game/persistence/UserSettings.h"

namespace story {

StoryProgressCheater::StoryProgressCheater(StorylineProgressionCollection& stories, StoryProps& props,
                                           StoryEvents& events, UserSettings& settings)
    : stories(stories), props(props), events(events), settings(settings) {}

void StoryProgressCheater::CheatToTask(const StorylineChapter& chapter, const ITaskInfo* startingTask) {
    auto& story = stories.GetStorylineByIdentifier(chapter.StorylineId);
    story.JumpTo(chapter.Chapter, startingTask);
    props.ResetPropStateForStorylineProgress(story);
    events.TaskJumpedTo.Raise();
    events.NewTasksUnlocked.Raise();  // an intro begins at once
    settings.SaveLocalSettings();
}

std::string StoryProgressCheater::GoTo(int chapter, const std::string& name, bool plays) {
    auto& story = stories.GetMainStorylineProgression();
    CheatToTask({story.StorylineId, chapter});
    const ITaskInfo* found = nullptr;
    for (auto* task : story.AllTasks())
        if (!name.empty() && task->TemplateFileName.ends_with(name)) found = task;
    if (found) CheatToTask({story.StorylineId, chapter}, found);
    if (found && plays && found->ActionType != TaskType::Intro)
        events.TaskCompletedByCurrency.Raise(*found, std::nullopt);
    if (found || name.empty()) return {};
    std::string known;
    for (auto* task : story.AllTasks()) known += " " + task->TemplateFileName;
    return fmt::format("error: day {} has no task '{}', but:{}", chapter, name, known);
}

std::string GoToStory(StoryProgressCheater& story, int day, const std::string& task) {
    return story.GoTo(day, task, false);
}
std::string PlayTask(StoryProgressCheater& story, int day, const std::string& task) {
    return story.GoTo(day, task, true);
}

}  // namespace story
