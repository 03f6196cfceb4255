#include "game/app/BootPresentation.h"

#include "engine/scene/Application.h"
#include "engine/scene/Template.h"

namespace app {

namespace {

struct QuitGameFromBootController : IFlow {
    explicit QuitGameFromBootController(views::IViewPresentation& views) : views(views) {}
    Routine<> Run() override {
        auto& view = Create<QuitGameFromBootView>("BootPresentation/QuitGameFromBootView");
        if (co_await views::Ask<bool>(views, view, views::Closes::InHandler,
                                      {{view.OnQuitGame, true}, {view.Dismissed, false}}))
            engine::Application::Quit();
    }
    views::IViewPresentation& views;
};

}  // namespace

void BootPresentationView::Show(bool canStart) {
    if (startButton) startButton->SetActive(canStart);
    if (facebookPivot) facebookPivot->SetActive(canStart);
    if (loading) loading->SetActive(!canStart);
}

void BootPresentationStartButton::Started() {
    startPosition = GetTransform().Position();
    Update();
}

void BootPresentationStartButton::Update() {
    if (!socialPivot || socialPivot->Children().empty()) return;
    const bool offersLogin = socialPivot->Children().front()->IsActive();
    if (offersLogin || !pivotForNonActiveSocialPivot) {
        GetTransform().SetPosition(startPosition);
    } else {
        GetTransform().SetPosition(pivotForNonActiveSocialPivot->transform.Position());
    }
}

Routine<> BootPresentationFlow::Run() {
    screens.PushInstantly(shared_from_this());
    bool started = false;
    On clicked{view->StartClicked, [&] { started = true; }};
    view->ShowStartButton();
    while (!started) co_await Frame{};
    finished();
}

Routine<> BootPresentationFlow::ScreenAcquired() {
    view = &Create<BootPresentationView>("BootPresentation/BootPresentationView");
    view->Initialize();
    views.ShowView(*view);
    back = On(backButton.OnBackButtonDown, [this] { OnBackButtonDown(); });
    co_return;
}

void BootPresentationFlow::ScreenLost() {
    back.End();
    if (view) views.CloseAndDestroyView(*view);
}

void BootPresentationFlow::OnBackButtonDown() {
    if (view && backButton.IsViewOnTop(*view)) flows.Push(std::make_shared<QuitGameFromBootController>(views));
}

Routine<> BootPresentation::Run() {
    bool isDone = false;
    flows.Push(std::make_shared<BootPresentationFlow>(views, screens, flows, backButton, [&] {
        flows.TerminateAll();
        isDone = true;
    }));
    while (!isDone) co_await Frame{};
}

}  // namespace app
