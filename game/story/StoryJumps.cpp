#include "game/story/StoryJumps.h"

#include "game/persistence/UserSettings.h"

namespace story {

static StoryProgressCheater* ofTheGame = nullptr;  // for the console

StoryProgressCheater::StoryProgressCheater(StorylineProgressionCollection& stories, StoryProps& props,
                                           StoryEvents& events, UserSettings& settings)
    : stories(stories), props(props), events(events), settings(settings) {
    ofTheGame = this;
}
StoryProgressCheater::~StoryProgressCheater() {
    if (ofTheGame == this) ofTheGame = nullptr;
}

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

std::string GoToStory(int day, const std::string& task) {
    return ofTheGame ? ofTheGame->GoTo(day, task, false) : "error: the story has not begun yet";
}
std::string PlayTask(int day, const std::string& task) {
    return ofTheGame ? ofTheGame->GoTo(day, task, true) : "error: the story has not begun yet";
}

}  // namespace story
