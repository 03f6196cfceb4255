#pragma once

// Points at the first request for boosters that the player sees: all is dark but its button.

#include "game/features/teams/help/HelpSystem.h"
#include "game/features/teams/window/Lessons.h"
#include "game/views/MaskOverlay.h"

namespace features::teams {

class COMPONENT() BoosterHelpTutorialView : public TutorialView {
public:
    FIELD() Handle<ui::UIElement> helpButtonHole;
    BUTTON(HelpButtonPressed) Event<> HelpPressed;            // through the hole
    bool ShowBackfillQuad() const override { return false; }  // what is in the hole is bright

    void PointAt(const views::AnimatedButton& button);

protected:
    void ScreenSizeChanged() override {
        if (pointed) PointAt(*pointed);
    }

private:
    Handle<const views::AnimatedButton> pointed;
};

struct HelpLesson : composition::SystemComposer {
    struct Needs {
        TeamAssets& assets;
        MyTeam& mine;
        TeamWindow& window;
        Chat& chat;
        ChatRows& rows;
        Help& help;
        views::IViewPresentation& views;
        persistence::UserSettings& settings;
        ILocalStorage& storage;
    } needs;
    struct Seen {
        KEY("seen") bool IsSeen = false;
    };
    const persistence::PlayersRecord<Seen> seen{needs.settings, needs.storage, "TeamChat",
                                                "BoosterHelpTutorialTrigger"};
    Handle<views::ListWidget> list;  // of the chat that is open
    Fiber lesson;
    On shown{needs.rows.Shown, [this](views::ListWidget& now) {
                 list = now;
                 if (lesson.IsTerminated() && !seen.Load().IsSeen) lesson.Start(Teach());
             }};

private:
    std::string FindRequest() const;  // of somebody else, whom the player hasn't helped; the oldest
    Routine<> Teach();
};

}  // namespace features::teams
