#include "game/reports/StoryReports.h"

namespace reports {

void StoryReports::Fill(BasicTaskEvent& event, const story::ITaskInfo& task) const {
    event.TaskId = task.ID;
    event.DayX = needs.storylines.GetStorylineForTask(task).CurrentChapter();
    event.StorylineId = task.StorylineId;
    event.TaskName = task.Title;
    event.TaskNameFromFlowChart = task.TemplateFileName;
    event.StarCost = task.StarsRequired;
    event.AvailableMainMapLevels = needs.levels.NumberOfAvailableLevels();
    event.AvailableMainStoryDays = needs.chapters.GetMaxAvailableChapter(story::StorylineDatabase::Main);
}

void StoryReports::Started(const story::ITaskInfo& task) {
    TaskStartedEvent event;
    Fill(event, task);
    needs.analytics.LogEvent(event);
    begun = engine::DateTime::UtcNow();
}

void StoryReports::Skipped(const story::ITaskInfo& task, std::string to) const {
    TaskSkippedEvent event;
    Fill(event, task);
    event.SkipTo = std::move(to);
    needs.analytics.LogEvent(event);
}

Routine<> StoryReports::Ended(story::TaskRunEndedInfo info) const {
    TaskEndedEvent event;
    Fill(event, *info.Task);
    event.Skipped = info.Skipped;
    event.TaskSecondsPlayed = static_cast<int>(engine::DateTime::UtcNow() - begun);
    needs.analytics.LogEvent(event);
    co_return;
}

}  // namespace reports
