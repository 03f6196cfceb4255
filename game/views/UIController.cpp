#include "game/views/UIController.h"

#include "engine/base/Clock.h"
#include "engine/input/Input.h"
#include "engine/scene/Application.h"

namespace views {

Routine<std::any> ViewPresentation::ShowViewAndWait(UIView& view) {
    auto state = manager.ShowViewInstance(view);
    co_await state->WaitForClose();
    co_return state->ClosingResult;
}

void ViewPresentation::CloseAndDestroyView(UIView& view) {
    if (!view.IsClosing()) view.Close();
}

Routine<> ViewPresentation::Hide(Handle<UIView> view) {
    constexpr double patience = 1;
    if (!view || !manager.GetViewLayerWithView(*view)) co_return;
    bool disappeared = false;
    On gone{manager.ViewDidDisappear, [&](UIView& one) { disappeared |= view == &one; }};
    if (!view->IsClosing()) view->Close();
    const double started = engine::Clock::RealTime();
    while (!disappeared && engine::Clock::RealTime() - started <= patience) co_await Frame{};
    if (disappeared || !view) co_return;
    if (auto* layer = manager.GetViewLayerWithView(*view)) layer->CloseInstantly();
}

UIController::UIController(UIViewManager& manager, FullScreenManager& screens)
    : manager(manager),
      created(manager.OnViewWillAppear, [this](UIView& view) { ViewCreated.Raise(view); }),
      destroyed(manager.OnViewWillRelease, [this](UIView& view) { ViewDestroyed.Raise(view); }),
      disappearing(manager.ViewWillDisappear, [this](UIView& view) { ViewWillDisappear.Raise(view); }),
      closeAll(screens.MidChange.Register([this](ChangeInfo) { return CloseAllViews(); })) {}

Routine<> UIController::CloseAllViews() {
    manager.CloseAll();
    co_return;
}

ViewBackButtonListener::ViewBackButtonListener(UIController& views)
    : views(views), frame(engine::Application::Fibers, [this] {
          if (engine::Input::KeyWentDown(Key::Escape)) OnBackButtonDown.Raise();
      }) {}

}  // namespace views
