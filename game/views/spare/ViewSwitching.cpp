#include "game/views/spare/ViewSwitching.h"

namespace views {

void ViewSwitching::SwitchView(UIView& view) {
    OnSwitchView.Raise();
    fiber.Start(Switch(&view, false, false));
}

void ViewSwitching::Begin(UIView& view, bool withAnimation) {
    OnSwitchView.Raise();
    fiber.Start(Switch(&view, true, withAnimation));
}

Routine<> ViewSwitching::Switch(Handle<UIView> view, bool fadesToBlack, bool withAnimation) {
    isFadingToNewView = true;
    OnExit done{[this] { isFadingToNewView = false; }};
    if (fadesToBlack && !views.Layers().empty()) {
        co_await views.FadeCameraFrontFill(1);
        OnFadedToBlack.Raise();
        views.CloseAll({view.Get()});
    } else if (fadesToBlack) {
        views.SetFrontFill(1);
    }
    if (!view) co_return;
    // It is there at once, and still leaves in its own way.
    const bool usual = std::exchange(view->UseDefaultViewAnimator, withAnimation && view->UseDefaultViewAnimator);
    const auto own = std::exchange(view->OverrideLayerAnimation, withAnimation ? view->OverrideLayerAnimation : unseen);
    views.ShowViewInstance(*view);
    if (!view) co_return;
    view->UseDefaultViewAnimator = usual;
    view->OverrideLayerAnimation = own;
    isFadingToNewView = false;
    fadingUp.Start(views.FadeCameraFrontFill(0, 0, 1));
    if (!withAnimation) co_await WaitForFadeUp();
}

Routine<> ViewSwitching::Unseen::AnimateIn(Handle<UIView> /*view*/) {
    const Handle<Unseen> self = this;
    while (self && self->switching.IsFading()) co_await Frame{};
}

Routine<> ViewSwitching::WaitForFadeDown() const {
    while (isFadingToNewView) co_await Frame{};
}
Routine<> ViewSwitching::WaitForFadeUp() const {
    while (!fadingUp.IsTerminated()) co_await Frame{};
}
Routine<> ViewSwitching::WaitForFadeAndSwitch() const {
    while (!fiber.IsTerminated()) co_await Frame{};
}

}  // namespace views
