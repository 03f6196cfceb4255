#pragma once

// What the player sees between the loading bar and the map: the start screen with its button.

#include "game/foundation/FlowStack.h"
#include "game/views/Presentation.h"

namespace app {

class COMPONENT() BootPresentationView : public views::UIView {
public:
    FIELD() Handle<Object> startButton;
    FIELD() Handle<Object> facebookPivot;  // of the login, where there is one
    FIELD() Handle<Object> loading;

    BUTTON(ContinueButtonClicked) Event<> StartClicked;
    void Initialize() { Show(false); }
    void ShowStartButton() { Show(true); }

private:
    void Show(bool canStart);
};

// Takes the place of the login button while no login is offered.
class COMPONENT() BootPresentationStartButton : public engine::Component {
public:
    FIELD() Handle<Object> pivotForNonActiveSocialPivot;
    FIELD() Handle<Object> socialPivot;  // the login button is its first child

protected:
    void Started() override;
    void Update() override;

private:
    Vec3 startPosition{0, 0, 0};
};

class COMPONENT() QuitGameFromBootView : public views::UIView {
public:
    BUTTON(QuitGame) Event<> OnQuitGame;
    BUTTON(Clicked) Event<> Dismissed;
};

// Holds the screen until the player has pressed start; the back key asks whether to quit.
class BootPresentationFlow final : public IFlow,
                                   public IFullScreenOwner,
                                   public std::enable_shared_from_this<BootPresentationFlow> {
public:
    BootPresentationFlow(views::IViewPresentation& views, FullScreenManager& screens, FlowStack& flows,
                         views::ViewBackButtonListener& backButton, std::function<void()> finished)
        : views(views), screens(screens), flows(flows), backButton(backButton), finished(std::move(finished)) {}

    Routine<> Run() override;
    Routine<> ScreenAcquired() override;
    void ScreenLost() override;
    void ScreenReady() override {}

private:
    void OnBackButtonDown();

    views::IViewPresentation& views;
    FullScreenManager& screens;
    FlowStack& flows;
    views::ViewBackButtonListener& backButton;
    const std::function<void()> finished;
    Handle<BootPresentationView> view;
    On back;
};

class BootPresentation {
public:
    BootPresentation(views::IViewPresentation& views, FullScreenManager& screens, FlowStack& flows,
                     views::ViewBackButtonListener& backButton)
        : views(views), screens(screens), flows(flows), backButton(backButton) {}
    Routine<> Run();  // until the player has pressed start; the flow stack is empty then

private:
    views::IViewPresentation& views;
    FullScreenManager& screens;
    FlowStack& flows;
    views::ViewBackButtonListener& backButton;
};

}  // namespace app
