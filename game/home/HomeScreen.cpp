#include "game/home/HomeScreen.h"

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/scene/Application.h"

namespace home {

using engine::Template;

namespace {

// Asks whether to leave the game.
struct QuitGameFromMapController : IFlow {
    explicit QuitGameFromMapController(views::IViewPresentation& views) : views(views) {}
    Routine<> Run() override {
        auto& view = engine::Resources::Load<Template>("VistelMap/QuitGameFromMapView")->Create<QuitGameFromMapView>();
        const bool quits = co_await views::Ask<bool>(views, view, views::Closes::InHandler,
                                                     {{view.OnQuitGame, true}, {view.Dismissed, false}});
        if (quits) engine::Application::Quit();
    }
    views::IViewPresentation& views;
};

}  // namespace

engine::Camera* MainMapButtonsView::UICamera() const {
    auto* camera = ui::UICamera::FindCameraForLayer(GetObject().layer);
    return camera ? &camera->GetCamera() : nullptr;
}

void PictureCamera::Update() {
    auto& camera = *GetObject().Get<engine::Camera>();
    const Vec2 screen = camera.TargetSize();
    if (screen.x > 0 && screen.y > 0)
        camera.orthographicSize = std::min(pictureSize.y, pictureSize.x * screen.y / screen.x) / 2;
}

Routine<> GreetingFigure::Greet() {
    co_await Wait{delay};
    auto& tracks = GetObject().Get<engine::SkeletalAnimation>()->GetTracks();
    const auto before = tracks.Current(0);
    tracks.Set(0, greeting, false);
    if (before) tracks.Add(0, before->animation->name, true);
}

// ---- Buttons ----

void MainMapUI::ScreenAcquired() {
    if (IgnoreScreenStackChange || buttonsView) return;
    buttonsView = &engine::Resources::Load<Template>("VistelMap/MainMapButtonsView")->Create<MainMapButtonsView>();
    views.ShowView(*buttonsView);
    back = On(backButton.OnBackButtonDown, [this] { OnBackButtonDown(); });
}

void MainMapUI::ScreenLost() {
    back.End();
    if (buttonsView) views.CloseAndDestroyView(*buttonsView);
    buttonsView = nullptr;
}

void MainMapUI::OnBackButtonDown() {
    if (buttonsView && backButton.IsViewOnTop(*buttonsView) && !ui::UICamera::InputDisabled())
        flows.Push(std::make_shared<QuitGameFromMapController>(views));
}

Routine<> MainMapUI::Toggle(bool show) {
    Handle<Object> root = buttonsView ? &buttonsView->GetButtonAreaRoot() : nullptr;
    if (!root || root->IsActive() == show) co_return;
    if (show) root->SetActive(true);
    std::vector<Routine<>> moves;
    for (auto* animator : root->FindAllBelow<views::UIViewAnimator>())
        moves.push_back(show ? animator->AnimateIn() : animator->AnimateOut());
    if (!moves.empty()) co_await FiberHelper::RunParallel(std::move(moves));
    if (root) root->SetActive(show);
}

// ---- State ----

MainMapState::MainMapState(FullScreenManager& screens, MainMapUI ui) : UI(std::move(ui)), screens(screens) {
    picture = &engine::Resources::Load<Template>("VistelMap/Garden")->Create();
    picture->SetActive(false);
}
MainMapState::~MainMapState() {
    if (picture) picture->Destroy();
}

Routine<> MainMapState::ScreenAcquired() {
    UI.ScreenAcquired();
    if (picture) picture->SetActive(true);
    MainScreenAcquired.Raise();
    co_return;
}
void MainMapState::ScreenLost() {
    screenIsReady = false;
    UI.ScreenLost();
    if (picture) picture->SetActive(false);
}
void MainMapState::ScreenReady() {
    screenIsReady = true;
    FullScreenReady.Raise();
}

Routine<> MainMapState::Run() {
    co_await screens.Push(shared_from_this());
    while (true) {
        if (!customFlow.IsTerminated()) {
            customFlow.Step();
        } else {
            Stepped.Raise(engine::Clock::FrameTime());
            if (flowHasFocus) {
                co_await MapIdleHook.InvokeAll(*this);
                co_await MapIdleUiAnimationsHook.InvokeAll(*this);
            }
        }
        co_await Frame{};
    }
}

std::shared_ptr<MainMapState> MainMapStateFactory::CreateState() {
    auto state = std::make_shared<MainMapState>(screens, MainMapUI(views, backButton, flows));
    StateCreated.Raise(*state);
    return state;
}

}  // namespace home
