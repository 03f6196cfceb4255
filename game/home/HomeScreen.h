#pragma once

// Where the player is between levels: the map with its buttons. Read this first.
//
//     MainMapState        the root flow; owns the screen while nothing else has it, and runs what waits for a quiet map
//     MainMapUI           the buttons on it, and the question on the back key whether to leave the game
//     MapButtons.h        what the home screen itself puts there: play, music, sounds
//
// Features join by the state's hooks, and put their buttons into the areas of MainMapButtonsView (ButtonAreas.h).

#include "game/composition/SystemComposer.h"
#include "game/foundation/FlowStack.h"
#include "game/foundation/FullScreenManager.h"
#include "game/foundation/LiveProfilerHooks.h"
#include "game/map/MapController.h"
#include "game/views/View.h"

namespace views {
class IViewPresentation;
class ViewBackButtonListener;
}  // namespace views
namespace map {
class ChoosePropControllerFactory;
}

namespace home {

class COMPONENT() MainMapButtonsView : public views::UIView {
public:
    Object& GetButtonAreaRoot() const { return GetObject(); }
    engine::Camera* UICamera() const;  // of the view's layer
};

class COMPONENT() QuitGameFromMapView : public views::UIView {
public:
    BUTTON(QuitGame) Event<> OnQuitGame;
    BUTTON(Clicked) Event<> Dismissed;
};

class MainMapUI final : public map::IMapUI {
public:
    MainMapUI(views::IViewPresentation& views, views::ViewBackButtonListener& backButton, FlowStack& flows)
        : views(views), backButton(backButton), flows(flows) {}

    void ScreenAcquired();
    void ScreenLost();
    MainMapButtonsView* ButtonsView() const { return buttonsView.Get(); }
    bool IgnoreScreenStackChange = false;  // then they don't come by themselves with the map

    // All buttons away, and back again. They fade while the caller goes on.
    Routine<> HideUI() override {
        Toggle(false);
        co_return;
    }
    Routine<> ShowUI() override {
        Toggle(true);
        co_return;
    }
    engine::Camera* UICamera() const override { return buttonsView ? buttonsView->UICamera() : nullptr; }

private:
    void OnBackButtonDown();
    void Toggle(bool show);

    views::IViewPresentation& views;
    views::ViewBackButtonListener& backButton;
    FlowStack& flows;
    Handle<MainMapButtonsView> buttonsView;
    bool areWanted = true;  // the buttons
    Fiber fading;
    On back;
};

class MainMapState final : public INotifiedFlow,
                           public IFullScreenOwner,
                           public map::IMapController,
                           public std::enable_shared_from_this<MainMapState> {
public:
    MainMapState(FullScreenManager& screens, MainMapUI ui, map::Map& map,
                 const map::ChoosePropControllerFactory& choosing);
    ~MainMapState() override;

    Event<> MainScreenAcquired, MainScreenLost;
    Event<> FullScreenReady;  // the map is shown, after a start or a level

    // In each frame in which the map is on top of all flows. A hook that answers true ends the pass.
    BreakableHookList<MainMapState&> MapIdleHook;
    HookList<MainMapState&> MapIdleUiAnimationsHook;  // after them

    // What is told on the map comes before all hooks.
    std::function<bool()> IsStoryInProgress = [] { return false; };

    bool IsMapIdle() const { return screenIsReady && flowHasFocus; }

    // It has the map to itself until it ends: neither story nor hooks go on. A newer one ends it.
    void StartCustomFlow(Routine<> flow) { customFlow.Start(std::move(flow)); }

    MainMapUI UI;
    map::Map& GetMap() override { return map; }
    map::IMapUI& GetUI() override { return otherUI ? *otherUI : UI; }
    void SetUI(map::IMapUI* other) { otherUI = other; }  // in place of these buttons, which still come and go; or none
    map::IChoosePropController* GetChoosePropController() override { return choosing.get(); }

    Routine<> Run() override;
    void Enter(IFlow*) override;
    void Leave(IFlow*) override;
    Routine<> ScreenAcquired() override;
    void ScreenLost() override;
    void ScreenReady() override;

private:
    FullScreenManager& screens;
    map::Map& map;
    const map::ChoosePropControllerFactory& choosingFactory;
    std::unique_ptr<map::IChoosePropController> choosing;  // while the map is shown
    map::IMapUI* otherUI = nullptr;
    Fiber customFlow{FiberBucket::Manual};
    bool flowHasFocus = false, screenIsReady = false;
    std::optional<ProfiledStretch> measured;  // while it has the focus
};

class MainMapStateFactory {
public:
    MainMapStateFactory(FullScreenManager& screens, views::IViewPresentation& views,
                        views::ViewBackButtonListener& backButton, FlowStack& flows, map::Map& map,
                        const map::ChoosePropControllerFactory& choosing)
        : screens(screens), views(views), backButton(backButton), flows(flows), map(map), choosing(choosing) {}

    Event<MainMapState&> StateCreated;
    std::shared_ptr<MainMapState> CreateState();

private:
    FullScreenManager& screens;
    views::IViewPresentation& views;
    views::ViewBackButtonListener& backButton;
    FlowStack& flows;
    map::Map& map;
    const map::ChoosePropControllerFactory& choosing;
};

}  // namespace home
