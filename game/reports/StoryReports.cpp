/*
 * Turns what happens to story tasks and whole days into analytics events. The header's
 * subscriptions call the handlers here; those for tasks and days set their common fields through
 * the two Fill overloads, while dialog lines and failures set theirs directly. Started and
 * DayBegan also keep the played time, from which the length of a task or day is taken later, so a
 * beginning has to come before its end.
 */
#include "game/reports/StoryReports.h"

#include "game/story/StoryController.h"

namespace reports {

void StoryReports::Fill(BasicTaskEvent& event, const story::ITaskInfo& task) const {
    event.TaskId = task.ID;
    event.DayX = needs.storylines.GetStorylineForTask(task).CurrentChapter();
    event.StorylineId = task.StorylineId;
    event.TaskName = task.Title;
    event.TaskNameFromFlowChart = task.TemplateFileName;
    event.StarCost = task.StarsRequired;
    event.AvailableMainMapLevels = needs.levels.NumberOfAvailableLevels();
    event.AvailableMainStoryDays = AvailableDays();
}

int StoryReports::AvailableDays() const {
    return needs.chapters.GetMaxAvailableChapter(story::StorylineDatabase::Main);
}

void StoryReports::Started(const story::ITaskInfo& task) {
    TaskStartedEvent event;
    Fill(event, task);
    if (context.CanLogEvents(task)) needs.analytics.LogEvent(event);
    // Outside the check above, so the time is known even for a task whose events are kept back. A
    // second start of the same task replaces the first time.
    begun[task.ID] = engine::Clock::PlayedTime();
}

void StoryReports::Skipped(const story::ITaskInfo& task, std::string to) const {
    TaskSkippedEvent event;
    Fill(event, task);
    event.SkipTo = std::move(to);
    if (context.CanLogEvents(task)) needs.analytics.LogEvent(event);
}

// The caller measures the seconds: the ActionsEnded handler subtracts the time in begun, and a
// task that was passed over comes with true and 0.
void StoryReports::Ended(const story::ITaskInfo& task, bool wasSkipped, int seconds) const {
    TaskEndedEvent event;
    Fill(event, task);
    event.Skipped = wasSkipped;
    event.TaskSecondsPlayed = seconds;
    if (context.CanLogEvents(task)) needs.analytics.LogEvent(event);
}

void StoryReports::Said(const story::ITaskInfo& task, const std::string& text,
                        const story::DialogOverlayResult& read) const {
    DialogClosedEvent event;
    event.TaskId = task.ID;
    event.Text = text;
    event.TaskName = task.Title;
    event.Skipped = read.WasSkipped;
    event.SecondsWaited = read.SecondsWaited;
    event.TotalDuration = read.TotalDuration;
    event.DayX = needs.storylines.GetStorylineForTask(task).CurrentChapter();
    needs.analytics.LogEvent(event);
}

On StoryReports::HearFailures() const {
    return On(needs.runner.TaskFailed, [this](const story::ITaskInfo& task, const std::string& why) {
        // The context is not asked here, so a failure is told even for a task that is kept back.
        // data1 joins chapter and file, as in "Chapter 01/2-Nothing".
        needs.analytics.LogEvent(analytics::ClientErrorEvent{
            .errorName = "StoryTaskFailed",
            .exception = why,
            .data0 = task.ID,
            .data1 = story::ChapterContext({task.StorylineId, task.Chapter}) + "/" + task.TemplateFileName});
    });
}

// ---- A whole day ----

void StoryReports::Fill(CompleteWholeChapterBasicEvent& event, const story::WholeDay::Run& run) const {
    event.AvailableMainStoryDays = AvailableDays();
    event.DayX = run.chapter;
    event.StarCost = run.stars;
    // Sends the name of the enum value, not its number, such as "NoStoryOrCustomization".
    event.SkipOptionName = TypeOf<story::DayShow>.NameOf(static_cast<long long>(run.shown));
}

void StoryReports::DayBegan(const story::WholeDay::Run& run) {
    CompleteWholeChapterStartedEvent event;
    Fill(event, run);
    needs.analytics.LogEvent(event);
    dayBegun = engine::Clock::PlayedTime();
}

void StoryReports::DayEnded(const story::WholeDay::Run& run) const {
    CompleteWholeChapterEndedEvent event;
    Fill(event, run);
    // The cast drops the fraction: 1.9 seconds become 1. There is one dayBegun for all days, so
    // two days must not run at once.
    event.ChapterSecondsPlayed = static_cast<int>(engine::Clock::PlayedTime() - dayBegun);
    needs.analytics.LogEvent(event);
}

}  // namespace reports
