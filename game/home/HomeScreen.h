#pragma once

// Where the player is between levels: the map with its buttons. Read this first.
//
//     MainMapState        the root flow; owns the screen while nothing else has it, and runs what waits for a quiet map
//     MainMapUI           the buttons on it, and the question on the back key whether to leave the game
//     MapButtons.h        what the home screen itself puts there: play, music, sounds
//
// Features join by the state's hooks, and put their buttons into the areas of MainMapButtonsView (ButtonAreas.h).

#include "engine/skeleton/SkeletalAnimation.h"
#include "game/composition/ComponentLifecycle.h"
#include "game/composition/Container.h"
#include "game/foundation/FlowStack.h"
#include "game/views/Presentation.h"

namespace home {

class COMPONENT() MainMapButtonsView : public views::UIView {
public:
    Object& GetButtonAreaRoot() const { return GetObject(); }
    engine::Camera* UICamera() const;  // of the view's layer
};
using IMapButtonsView = MainMapButtonsView;

class COMPONENT() QuitGameFromMapView : public views::UIView {
public:
    BUTTON(QuitGame) Event<> OnQuitGame;
    BUTTON(Clicked) Event<> Dismissed;
};

// Sees as much of a picture as the screen's shape allows, without showing what lies beside it.
class COMPONENT() REQUIRES(engine::Camera) PictureCamera : public engine::Component {
public:
    FIELD() Vec2 pictureSize{720, 1280};

protected:
    void Created() override { Update(); }
    void Update() override;
};

// A figure that greets the player whenever the map comes into view.
class COMPONENT() REQUIRES(engine::SkeletalAnimation) GreetingFigure : public engine::Component {
public:
    FIELD() std::string greeting = "Wave";
    FIELD() float delay = 0.5f;

protected:
    void Enabled() override { greets.Start(Greet()); }
    void Disabled() override { greets.Terminate(); }

private:
    Routine<> Greet();
    Fiber greets;
};

class MainMapUI {
public:
    MainMapUI(views::IViewPresentation& views, views::ViewBackButtonListener& backButton, FlowStack& flows)
        : views(views), backButton(backButton), flows(flows) {}

    void ScreenAcquired();
    void ScreenLost();
    bool IgnoreScreenStackChange = false;
    MainMapButtonsView* ButtonsView() const { return buttonsView.Get(); }

    // All buttons away, and back again.
    Routine<> HideUI() { return Toggle(false); }
    Routine<> ShowUI() { return Toggle(true); }

private:
    void OnBackButtonDown();
    Routine<> Toggle(bool show);

    views::IViewPresentation& views;
    views::ViewBackButtonListener& backButton;
    FlowStack& flows;
    Handle<MainMapButtonsView> buttonsView;
    On back;
};
using IMapUI = MainMapUI;

class MainMapState final : public INotifiedFlow,
                           public IFullScreenOwner,
                           public std::enable_shared_from_this<MainMapState> {
public:
    MainMapState(FullScreenManager& screens, MainMapUI ui);
    ~MainMapState() override;

    Event<> MainScreenAcquired;
    Event<> FullScreenReady;  // the map is shown, after a start or a level
    Event<float> Stepped;     // each frame of the map, with its seconds

    // In each frame in which the map is on top of all flows. A hook that answers true ends the pass.
    BreakableHookList<MainMapState&> MapIdleHook;
    HookList<MainMapState&> MapIdleUiAnimationsHook;  // after them

    bool IsMapIdle() const { return screenIsReady && flowHasFocus; }
    void StartCustomFlow(Routine<> routine) { customFlow.Start(std::move(routine)); }  // the map stands still meanwhile

    MainMapUI UI;

    Routine<> Run() override;
    void Enter(IFlow*) override { flowHasFocus = true; }
    void Leave(IFlow*) override { flowHasFocus = false; }
    Routine<> ScreenAcquired() override;
    void ScreenLost() override;
    void ScreenReady() override;

private:
    FullScreenManager& screens;
    Handle<Object> picture;  // in the place of the decoration map
    bool flowHasFocus = false, screenIsReady = false;
    Fiber customFlow{FiberBucket::Manual};
};
using IMainMapState = MainMapState;

class MainMapStateFactory {
public:
    MainMapStateFactory(FullScreenManager& screens, views::IViewPresentation& views,
                        views::ViewBackButtonListener& backButton, FlowStack& flows)
        : screens(screens), views(views), backButton(backButton), flows(flows) {}

    Event<MainMapState&> StateCreated;
    std::shared_ptr<MainMapState> CreateState();

private:
    FullScreenManager& screens;
    views::IViewPresentation& views;
    views::ViewBackButtonListener& backButton;
    FlowStack& flows;
};
using IMainMapStateFactory = MainMapStateFactory;

}  // namespace home
