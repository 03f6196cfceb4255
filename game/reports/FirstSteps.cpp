/*
 * Turns the first steps of a new player into numbered funnel events. Story and map steps come
 * through LogBeforeFirstTask, which passes them on only while the main storyline's first non-intro
 * task is active; the start view's play button is heard only at level index 0 and goes straight to
 * Log. Log drops repeats of two steps.
 */
#include "game/reports/FirstSteps.h"

#include "game/analytics/Analytics.h"
#include "game/composition/ComponentLifecycle.h"
#include "game/levelplay/MainLevels.h"
#include "game/levelplay/StartView.h"

namespace reports {

FirstTimeExperienceEvent FirstTimeExperienceEvent::Of(FirstTimeExperienceStep step, bool skipped) {
    static constexpr std::array descriptions{"Terms of service shown", "Accept terms of service",
                                             "Start 1st dialog",       "Finish 1st dialog",
                                             "Tap 1st note",           "Tap star",
                                             "Click play now",         "Start level 1"};
    const int number = static_cast<int>(step);
    // Steps count from 1, entries from 0: PlayLevelClicked is 8 and takes entry 7, "Start level
    // 1".
    return {number, descriptions.at(number - 1), skipped};
}

void FirstTimeExperienceLogger::Log(FirstTimeExperienceStep step, bool skipped) {
    using enum FirstTimeExperienceStep;
    // These two are sent once per logger: a second FirstDialogStarted is already in told and goes
    // no further.
    const bool isRepeated = step != FirstDialogStarted && step != TutorialNewTaskClicked;
    if (told.insert(step).second || isRepeated) needs.analytics.LogEvent(FirstTimeExperienceEvent::Of(step, skipped));
}

void FirstTimeExperienceLogger::LogBeforeFirstTask(FirstTimeExperienceStep step, bool skipped) {
    if (needs.storylines.DoesStorylineExist("Main") &&
        needs.storylines.GetMainStorylineProgression().IsFirstNonIntroTaskActive())
        Log(step, skipped);
}

std::shared_ptr<void> FirstTimeExperienceLogger::ListenToStartViews() {
    using composition::OnComponent, levelplay::LevelStartView;
    return std::make_shared<OnComponent<LevelStartView>>(composition::Timing::Created, [this](LevelStartView& view) {
        if (needs.levels.CurrentLevel() == 0)
            startsLevel = On(view.PlayButtonClicked, [this] { Log(FirstTimeExperienceStep::PlayLevelClicked); });
    });
}

}  // namespace reports
