#pragma once

// Says what a tab is good for, when the player sees it first.

#include "game/features/teams/window/TeamWindow.h"

namespace features::teams {

class COMPONENT() TutorialView : public views::UIView {
public:
    BUTTON(ContinueButtonPressed) Event<> ContinuePressed;
};

struct TeamLessons : composition::SystemComposer {
    struct Needs {
        TeamAssets& assets;
        TeamsAccess& access;
        views::TabFactoryRegistry& tabs;
        views::IViewPresentation& views;
        ILocalStorage& storage;
    } needs;
    struct Completed {
        KEY("tabs") std::vector<std::string> Tabs;
    };
    const persistence::DeviceRecord<Completed> completed{needs.storage, "Team", "CompletedTutorials"};
    Fiber lesson;
    On shown{needs.tabs.TabContentShown, [this](const std::string& tab) {
                 if (lesson.IsTerminated() && needs.access.IsUnlocked()) lesson.Start(Teach(tab));
             }};

private:
    Routine<> Teach(std::string tab);
};

}  // namespace features::teams
