#pragma once

// What the player sees between the loading bar and the map: the start screen with its button, or a film.

#include "game/analytics/Events.h"
#include "game/foundation/FlowStack.h"
#include "game/foundation/Schema.h"
#include "game/video/Video.h"
#include "game/views/Presentation.h"
#include "game/views/UIController.h"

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

// What is to be read on the start screen leaves while a view that makes others go lies above it (StackAnimation.h).
class COMPONENT() BootAnimator : public views::UIViewAnimator {
public:
    FIELD() Handle<Object> logo;
    FIELD() Handle<Object> startButton;
    FIELD() Handle<Object> authenticationButton;

    Routine<> AnimateIn() override;
    Routine<> AnimateOut() override;
    bool SupportsMultiplePerView() const override { return false; }

private:
    std::vector<Handle<Object>> hidden;
};

// Takes the place of the login button while no login is offered.
class COMPONENT() BootPresentationStartButton : public engine::Component {
public:
    FIELD() Handle<Object> pivotForNonActiveSocialPivot;
    FIELD() Handle<Object> socialPivot;  // the login button is made below it

protected:
    void Started() override;
    void Update() override;

private:
    Vec3 placeFromLogin{0, 0, 0};  // where there is one
};

class COMPONENT() QuitGameFromBootView : public views::UIView {
public:
    BUTTON(QuitGame) Event<> OnQuitGame;
    BUTTON(Clicked) Event<> Dismissed;
};

// The intro skipped event is sent when a player actively clicks a visual skip option before the intro is complete.
struct EVENT("introSkipped") IntroSkippedEvent : analytics::BasicEvent {
    DESCRIPTION("How many seconds, of the intro, the player watched before skipping out of it.")
    REQUIRED double SecondsWatched = 0;
};
// The intro tapped event is sent when a player taps the screen while an intro flow is not complete. Tapping the screen
// while an intro is running will reveal a skip intro option.
struct EVENT("introTapped") IntroTappedEvent : analytics::BasicEvent {
    DESCRIPTION("How many seconds, of the intro, the player watched before tapping the screen.")
    REQUIRED double SecondsWatched = 0;
};

struct BootPresentation : composition::SystemComposer {
    struct Needs {
        views::IViewPresentation& views;
        FullScreenManager& screens;
        FlowStack& flows;
        views::ViewBackButtonListener& backButton;
        video::VideoPlayer& videos;
        analytics::IAnalytics& analytics;
    } needs;
    Event<> OnIntroViewStart, OnIntroViewEnded;  // around the film
    // Until the player has pressed start, or has seen the film if one is named; the flow stack is empty then.
    Routine<> Run(std::string introFilm = {});
};

// Holds the screen meanwhile; on the start screen the back key asks whether to quit.
class BootPresentationFlow final : public IFlow,
                                   public IFullScreenOwner,
                                   public std::enable_shared_from_this<BootPresentationFlow> {
public:
    BootPresentationFlow(const BootPresentation& boot, std::string introFilm, std::function<void()> finished)
        : boot(boot), on(boot.needs), introFilm(std::move(introFilm)), finished(std::move(finished)) {}

    Routine<> Run() override;
    Routine<> ScreenAcquired() override;
    void ScreenLost() override;
    void ScreenReady() override {}

private:
    Routine<> AwaitStart();
    Routine<> ShowIntro();
    void OnBackButtonDown();

    const BootPresentation& boot;
    const BootPresentation::Needs& on;
    const std::string introFilm;
    const std::function<void()> finished;
    Handle<BootPresentationView> view;
    Handle<video::PlayVideoView> intro;
    On back;
};

}  // namespace app
