#pragma once

// Tells of each task of the story: when it begins, whether and where to the player skips, and when it is over.

#include "engine/base/DateTime.h"
#include "game/analytics/Analytics.h"
#include "game/content/ContentManifest.h"
#include "game/levelplay/MainLevels.h"
#include "game/story/Story.h"

namespace reports {

using namespace foundation;

struct EVENT() BasicTaskEvent : content::BasicManifestEvent {
    std::string TaskId;
    int DayX = 0;
    std::string StorylineId, TaskName, TaskNameFromFlowChart;
    int StarCost = 0, AvailableMainMapLevels = 0, AvailableMainStoryDays = 0;
};
struct EVENT("taskStartedEvent") TaskStartedEvent : BasicTaskEvent {};
struct EVENT("taskSkippedEvent") TaskSkippedEvent : BasicTaskEvent {
    std::string SkipTo;  // the action's class; MapActionLast if nothing was left
};
struct EVENT("taskEndedEvent") TaskEndedEvent : BasicTaskEvent {
    bool Skipped = false;
    int TaskSecondsPlayed = 0;
};

struct StoryReports : composition::SystemComposer {
    struct Needs {
        analytics::IAnalytics& analytics;
        story::TaskRunEvents& runs;
        story::StorylineProgressionCollection& storylines;
        story::AvailableChapters& chapters;
        levelplay::MainLevelsManager& levels;
    } needs;
    engine::DateTime begun{};

    void Fill(BasicTaskEvent& event, const story::ITaskInfo& task) const;
    void Started(const story::ITaskInfo& task);
    void Skipped(const story::ITaskInfo& task, std::string to) const;
    Routine<> Ended(story::TaskRunEndedInfo info) const;
    On started{needs.runs.TaskRunStarted, [this](auto& run) { Started(run.Info); }};
    On skipped{needs.runs.TaskSkippedToAction, [this](auto& run, auto* action, bool isLast) {
                   Skipped(run.Info, isLast ? "MapActionLast" : std::string(engine::Type::Of(*action).Name()));
               }};
    On ended{needs.runs.TaskRunEnded.Register([this](story::TaskRunEndedInfo info) { return Ended(std::move(info)); })};
};

}  // namespace reports
