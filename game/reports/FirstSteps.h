/*
 * Declares the funnel's steps, its event and the logger that listens for them. The subscriptions
 * are members, so they last as long as the logger, and their initializers already use needs. Most
 * of them ask LogBeforeFirstTask, which decides whether the moment counts before Log sends the
 * event.
 */
#pragma once

// The way of a new player into the game, step by step, so that one sees where players get lost.

#include "game/analytics/Events.h"
#include "game/composition/SystemComposer.h"
#include "game/home/MapButtons.h"
#include "game/story/ActionLogic.h"
#include "game/story/Storylines.h"

namespace levelplay {
class MainLevelsManager;
}

namespace reports {

// The values are sent as step numbers and also pick the description, so they must run from 1
// without gaps, and a new step needs its text at the same place in Of.
enum class FirstTimeExperienceStep {
    TermsOfServiceShown = 1,
    TermsOfServiceAccepted,
    FirstDialogStarted,
    FirstDialogEnded,
    TutorialNewTaskClicked,
    TutorialTaskDoIt,
    PlayNowClicked,
    PlayLevelClicked
};

// This event is tracking First Time User Experience
struct EVENT("ftueFunnel") FirstTimeExperienceEvent {
    REQUIRED DESCRIPTION("Step number") int StepNumber = 0;
    REQUIRED DESCRIPTION("Description of the step") std::string StepDesc;
    REQUIRED DESCRIPTION("Is the step skipped") bool StepSkipped = false;
    static FirstTimeExperienceEvent Of(FirstTimeExperienceStep step, bool skipped = false);
};

struct FirstTimeExperienceLogger : composition::SystemComposer {
    struct Needs {
        analytics::IAnalytics& analytics;
        story::TaskRunEvents& runs;
        story::StoryEvents& events;
        story::StorylineProgressionCollection& storylines;
        home::PlayButton& playButton;
        levelplay::MainLevelsManager& levels;
    } needs;
    std::set<FirstTimeExperienceStep> told;  // in this run; some are told each time
    On started{needs.runs.TaskRunStarted, [this](story::TaskRunContext& run) {
                   if (run.Info.ActionType == story::TaskType::Intro)
                       LogBeforeFirstTask(FirstTimeExperienceStep::FirstDialogStarted);
               }};
    // The hook expects a Routine; the empty one returned here gives it nothing to wait for.
    On ended = needs.runs.TaskRunEnded.Register([this](const story::TaskRunEndedInfo& run) -> Routine<> {
        if (run.Task->ActionType == story::TaskType::Intro)
            LogBeforeFirstTask(FirstTimeExperienceStep::FirstDialogEnded, run.Skipped);
        return {};
    });
    On browses{needs.events.BrowseTasksStarted,
               [this] { LogBeforeFirstTask(FirstTimeExperienceStep::TutorialNewTaskClicked); }};
    On does{needs.events.TaskClicked, [this] { LogBeforeFirstTask(FirstTimeExperienceStep::TutorialTaskDoIt); }};
    On plays{needs.playButton.Pressed, [this] { LogBeforeFirstTask(FirstTimeExperienceStep::PlayNowClicked); }};
    // Empty until a start view for the first level is created; each further one replaces the
    // subscription. It stands before startViews because that listener assigns it: so it is built
    // earlier and destroyed later.
    On startsLevel{};
    std::shared_ptr<void> startViews = ListenToStartViews();

    void Log(FirstTimeExperienceStep step, bool skipped = false);
    void LogBeforeFirstTask(FirstTimeExperienceStep step, bool skipped = false);
    std::shared_ptr<void> ListenToStartViews();
};

}  // namespace reports
