#pragma once

// Says what a tab is good for, when the player sees it first.

#include "game/features/teams/window/TeamWindow.h"

namespace features::teams {

class COMPONENT() TutorialView : public views::UIView {
public:
    FIELD() Handle<engine::Object> messageBox;  // comes once the rest is there, and goes first
    BUTTON(ContinueButtonPressed) Event<> ContinuePressed;
    Routine<> AnimateIn() override;
    Routine<> AnimateOut() override;
};

// Fades the sprite beside it while the view comes, and back while it goes.
class COMPONENT() REQUIRES(ui::UISprite) SpriteColorViewAnimator : public views::UIViewAnimator {
public:
    FIELD() engine::Color startColor, endColor;
    FIELD() engine::Curve animationCurve;  // over seconds, until its last key
    Routine<> AnimateIn() override { return Fade(startColor, endColor); }
    Routine<> AnimateOut() override { return Fade(endColor, startColor); }

private:
    Routine<> Fade(engine::Color from, engine::Color to);
};

struct TeamLessons : composition::SystemComposer {
    struct Needs {
        TeamAssets& assets;
        TeamsAccess& access;
        TeamWindow& window;
        views::TabFactoryRegistry& tabs;
        views::IViewPresentation& views;
        persistence::UserSettings& settings;
        ILocalStorage& storage;
    } needs;
    struct Completed {
        KEY("tabs") std::vector<std::string> Tabs;
    };
    const persistence::PlayersRecord<Completed> completed{needs.settings, needs.storage, "Team", "CompletedTutorials"};
    Fiber lesson;
    On shown{needs.tabs.TabContentShown, [this](const std::string& tab) {
                 if (lesson.IsTerminated() && needs.access.IsUnlocked()) lesson.Start(Teach(tab));
             }};

private:
    Routine<> Teach(std::string tab);
};

COMMAND("team.lessons", "The tabs of the team's window are explained once more") void ExplainTeamsAgain(
    TeamLessons& lessons);

}  // namespace features::teams
