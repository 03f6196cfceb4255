#pragma once

// Tells of each task of the story: when it begins, how long each line is read, whether and where to the player skips, and when
// it is over. The same of a whole day that he finishes at once; and which of the day's gifts he looks into.

#include "engine/base/Clock.h"
#include "game/analytics/Analytics.h"
#include "game/analytics/TooltipEvent.h"
#include "game/content/ContentManifest.h"
#include "game/levelplay/MainLevels.h"
#include "game/story/Dialogs.h"
#include "game/story/Release.h"
#include "game/story/WholeDay.h"

namespace reports {

struct EVENT() BasicTaskEvent : content::BasicManifestEvent {
    std::string TaskId;                 // The unique id of the task
    int DayX = 0;                       // The number of the chapter this task belongs to.
    std::string StorylineId;            // The storyline this task belongs to
    std::string TaskName;               // The title of the task that the player sees, in English
    std::string TaskNameFromFlowChart;  // The name of the task's file
    int StarCost = 0;                   // The number of stars spent to start the task
    int AvailableMainMapLevels = 0;     // The number of levels at the time of the event
    int AvailableMainStoryDays = 0;     // The number of chapters in the main storyline at the time of the event.
};
// Sent when a story task is started.
struct EVENT("taskStartedEvent") TaskStartedEvent : BasicTaskEvent {};
// Sent when the skip button is tapped during a story task.
struct EVENT("taskSkippedEvent") TaskSkippedEvent : BasicTaskEvent {
    std::string SkipTo;  // The class of the action that the player was taken to; MapActionLast if nothing was left
};
// Sent when a story task is completed.
struct EVENT("taskEndedEvent") TaskEndedEvent : BasicTaskEvent {
    bool Skipped = false;       // Has the player tapped skip at least once?
    int TaskSecondsPlayed = 0;  // The amount of time between the start and end of the task, in seconds
};
// Sent when a line of dialog is dismissed.
struct EVENT("dialogClosedEvent") DialogClosedEvent : content::BasicManifestEvent {
    std::string TaskId;        // The unique id of the task
    std::string Text;          // The line, in English
    std::string TaskName;      // The title of the task, in English
    bool Skipped = false;      // Did the player go on before all of the line was there?
    double SecondsWaited = 0;  // From the moment when all of it was there
    double TotalDuration = 0;  // From the start of the line, in seconds
    int DayX = 0;              // The number of the chapter this task belongs to.
};

struct EVENT() CompleteWholeChapterBasicEvent : analytics::BasicEvent {
    int AvailableMainStoryDays = 0;  // The number of chapters in the main storyline at the time of the event.
    int DayX = 0;                    // The number of the chapter this task belongs to.
    int StarCost = 0;                // The number of stars spent to complete the chapter.
    std::string SkipOptionName;      // The name of selected skip option.
};
// Sent when a complete whole chapter option is selected.
struct EVENT("completeWholeChapterStartedEvent") CompleteWholeChapterStartedEvent : CompleteWholeChapterBasicEvent {};
// Sent when a complete whole chapter option flow is finished.
struct EVENT("completeWholeChapterEndedEvent") CompleteWholeChapterEndedEvent : CompleteWholeChapterBasicEvent {
    DESCRIPTION("The amount of time between the start and end of completing the chapter, in seconds.")
    int ChapterSecondsPlayed = 0;
};

// A feature may keep the reports of certain tasks back.
class StoryAnalyticsContext {
public:
    using Provider = std::function<bool(const story::ITaskInfo& task)>;
    void AddToRegistry(Provider provider) { providers.push_back(std::move(provider)); }
    bool CanLogEvents(const story::ITaskInfo& task) const {
        return std::ranges::all_of(providers, [&](auto& allows) { return allows(task); });
    }

private:
    std::vector<Provider> providers;
};

struct StoryReports : composition::SystemComposer {
    struct Needs {
        analytics::IAnalytics& analytics;
        story::TaskRunEvents& runs;
        story::StorylineProgressionCollection& storylines;
        story::AvailableChapters& chapters;
        levelplay::MainLevelsManager& levels;
        story::StoryEvents& events;
        story::WholeDay& day;
        story::DialogPlayer& dialogs;
        story::TaskRunner& runner;
    } needs;
    PROVIDES StoryAnalyticsContext context{};
    std::map<std::string, double> begun{};  // when, by the task's id: one may play within another
    double dayBegun = 0;

    void Fill(BasicTaskEvent& event, const story::ITaskInfo& task) const;
    void Started(const story::ITaskInfo& task);
    void Skipped(const story::ITaskInfo& task, std::string to) const;
    void Ended(const story::ITaskInfo& task, bool wasSkipped, int seconds) const;
    void Said(const story::ITaskInfo& task, const std::string& text, const story::DialogOverlayResult& read) const;
    int AvailableDays() const;
    void Fill(CompleteWholeChapterBasicEvent& event, const story::WholeDay::Run& run) const;
    On started{needs.runs.TaskRunStarted, [this](auto& run) { Started(run.Info); }};
    On skipped{needs.runs.TaskSkippedToAction, [this](auto& run, auto* action, bool isLast) {
                   Skipped(run.Info, isLast ? "MapActionLast" : std::string(engine::Type::Of(*action).Name()));
               }};
    On said{needs.dialogs.LineEnded, [this](auto& task, auto& text, auto& read) { Said(task, text, read); }};
    On lookedAt{needs.events.GiftLookedAt, [this](int gift, int of) {
                    needs.analytics.LogEvent(
                        analytics::TooltipEvent{.FeatureType = "Story", .RewardID = gift, .RewardQuantity = of});
                }};
    On ended{needs.runs.ActionsEnded, [this](const story::TaskRunEndedInfo& run) {
                 const auto& task = *run.Task;
                 Ended(task, run.Skipped, static_cast<int>(engine::Clock::PlayedTime() - begun[task.ID]));
             }};
    On passedOver{needs.events.TaskPassedOver, [this](auto& task) {
                      Started(task);
                      Ended(task, true, 0);
                  }};
    On dayStarted{needs.day.Began, [this](auto& run) { DayBegan(run); }},
        dayEnded{needs.day.Ended, [this](auto& run) { DayEnded(run); }};
    On failed{HearFailures()};
    On HearFailures() const;  // else nobody would learn that the story of all players ends at a damaged task
    void DayBegan(const story::WholeDay::Run& run);
    void DayEnded(const story::WholeDay::Run& run) const;
};

}  // namespace reports
