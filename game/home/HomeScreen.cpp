#include "game/home/HomeScreen.h"

#include "engine/base/Clock.h"
#include "engine/scene/Application.h"
#include "engine/scene/Template.h"
#include "game/foundation/FiberHelper.h"
#include "game/map/ChooseProp.h"
#include "game/ui/UICamera.h"
#include "game/views/UIController.h"

namespace home {

using engine::Template;

namespace {

// Asks whether to leave the game.
struct QuitGameFromMapController : IFlow {
    explicit QuitGameFromMapController(views::IViewPresentation& views) : views(views) {}
    Routine<> Run() override {
        auto& view = Create<QuitGameFromMapView>("VistelMap/QuitGameFromMapView");
        const bool quits = co_await views::Ask<bool>(views, view, {{view.OnQuitGame, true}, {view.Dismissed, false}});
        if (quits) engine::Application::Quit();
    }
    views::IViewPresentation& views;
};

}  // namespace

engine::Camera* MainMapButtonsView::UICamera() const {
    auto* camera = ui::UICamera::FindCameraForLayer(GetObject().layer);
    return camera ? &camera->GetCamera() : nullptr;
}

// ---- Buttons ----

void MainMapUI::ScreenAcquired() {
    if (buttonsView || IgnoreScreenStackChange) return;
    buttonsView = &Create<MainMapButtonsView>("VistelMap/MainMapButtonsView");
    areWanted = true;
    views.ShowView(*buttonsView);
    back = On(backButton.OnBackButtonDown, [this] { OnBackButtonDown(); });
}

void MainMapUI::ScreenLost() {
    back.End();
    if (buttonsView) views.CloseAndDestroyView(*buttonsView);
    buttonsView = nullptr;
}

void MainMapUI::OnBackButtonDown() {
    const bool isShown = buttonsView && areWanted;  // and not hidden by a story
    if (isShown && backButton.IsViewOnTop(*buttonsView) && !ui::UICamera::InputDisabled())
        flows.Push(std::make_shared<QuitGameFromMapController>(views));
}

static Routine<> Fade(Handle<MainMapButtonsView> view, bool show) {
    const auto layer = [&] { return view ? views::UIViewManager::Instance()->GetViewLayerWithView(*view) : nullptr; };
    if (!layer()) co_return;
    layer()->ViewCamera->GetObject().Get<ui::UICamera>()->IsDeaf = !show;
    if (show && !view->GetObject().IsActive()) {
        view->GetObject().SetActive(true);
        layer()->SetOpacity(0);
    }
    // A story that begins as the map comes leaves no time to see them.
    if (show || layer()->animationState != views::UIViewLayer::AnimationState::AnimatingIn) {
        layer()->FadeTo(show);
        while (layer() && layer()->IsFading()) co_await Frame{};
    }
    if (!layer() || show) co_return;
    view->GetObject().SetActive(false);
    layer()->SetOpacity(1);
}

void MainMapUI::Toggle(bool show) {
    if (buttonsView && std::exchange(areWanted, show) != show) fading.Start(Fade(buttonsView, show));
}

// ---- State ----

MainMapState::MainMapState(FullScreenManager& screens, MainMapUI ui, map::Map& map,
                           const map::ChoosePropControllerFactory& choosing)
    : UI(std::move(ui)), screens(screens), map(map), choosingFactory(choosing) {}
MainMapState::~MainMapState() = default;

void MainMapState::Enter(IFlow*) {
    flowHasFocus = true;
    measured.emplace("MainMapState");
}
void MainMapState::Leave(IFlow*) {
    flowHasFocus = false;
    measured.reset();
}

Routine<> MainMapState::ScreenAcquired() {
    choosing = choosingFactory.Build(map, UI);
    UI.ScreenAcquired();
    map.SetVisible(true);
    MainScreenAcquired.Raise();
    constexpr float patience = 10;  // what has left memory meanwhile comes back
    co_await map.WaitForAreas(patience);
}
void MainMapState::ScreenLost() {
    screenIsReady = false;
    MainScreenLost.Raise();
    choosing.reset();
    UI.ScreenLost();
    map.SetVisible(false);
}
void MainMapState::ScreenReady() {
    screenIsReady = true;
    FullScreenReady.Raise();
}

static bool IsPlayerChoosing(MainMapState& state) {
    auto* choosing = state.GetChoosePropController();
    return choosing && choosing->IsPlayerChoosing();
}

static Routine<> InvokeHooks(MainMapState& state) {
    co_await state.MapIdleHook.InvokeAll(state);
    co_await state.MapIdleUiAnimationsHook.InvokeAll(state);
}

// What is on its way when the player begins to choose how a thing looks comes up once he has chosen.
static Routine<> TellOfQuiet(MainMapState& state) {
    Fiber hooks(InvokeHooks(state), FiberBucket::Manual);
    while (IsPlayerChoosing(state) || hooks.Step()) co_await Frame{};
}

Routine<> MainMapState::Run() {
    co_await screens.Push(shared_from_this());
    bool isBeginning = true;  // what is told as the first thing goes on beside another flow
    while (true) {
        isBeginning = isBeginning && IsStoryInProgress();
        while (customFlow.Step() && !isBeginning) co_await Frame{};
        Stepped.Raise(engine::Clock::FrameTime());
        const bool isFree = flowHasFocus && customFlow.IsTerminated();  // also of what has begun just now
        if (!isBeginning && isFree && !IsStoryInProgress() && !IsPlayerChoosing(*this)) co_await TellOfQuiet(*this);
        co_await Frame{};
    }
}

std::shared_ptr<MainMapState> MainMapStateFactory::CreateState() {
    auto state = std::make_shared<MainMapState>(screens, MainMapUI(views, backButton, flows), map, choosing);
    StateCreated.Raise(*state);
    return state;
}

}  // namespace home
