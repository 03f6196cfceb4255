#include "game/views/StackAnimation.h"

#include "engine/base/Clock.h"
#include "game/foundation/FiberHelper.h"
#include "game/views/ViewAnimators.h"

namespace views {

ViewAnimationAtStackChange::ViewAnimationAtStackChange(UIViewManager& views)
    : views(views),
      pushed(views.OnViewStackPush, [this](UIView& view) { Pushed(view); }),
      leaving(views.ViewWillDisappear, [this](UIView& view) { Leaving(view); }),
      popped(views.OnViewStackPop, [this](UIView& view) { Popped(view); }) {}

void ViewAnimationAtStackChange::Pushed(UIView& view) {
    moved[view.GetObject().id];
    if (auto* trigger = view.GetObject().Get<ViewStackAnimationTrigger>())
        MoveThose(static_cast<int>(views.Layers().size()) - 2, false, trigger->disableOtherBackfillQuads);
}

// Those that come back once it has gone take over its darkness at once, or what lies below all of them would flash up.
void ViewAnimationAtStackChange::Leaving(UIView& view) {
    auto* trigger = view.GetObject().Get<ViewStackAnimationTrigger>();
    if (!trigger || !trigger->disableOtherBackfillQuads) return;
    for (auto& back : ThoseFrom(static_cast<int>(views.Layers().size()) - 1)) ToggleBackfill(*back, true);
}

void ViewAnimationAtStackChange::Popped(UIView& view) {
    moved.erase(view.GetObject().id);
    if (auto* pause = view.GetObject().Get<ViewStackDelayNextAnimateIn>()) {
        delay = pause->delayDuration;
        delaySince = engine::Clock::Time();
    }
    if (auto* trigger = view.GetObject().Get<ViewStackAnimationTrigger>())
        MoveThose(static_cast<int>(views.Layers().size()) - 1, true, trigger->disableOtherBackfillQuads);
}

std::vector<Handle<UIView>> ViewAnimationAtStackChange::ThoseFrom(int topmost) const {
    std::vector<Handle<UIView>> those;
    for (int i = topmost; i >= 0; --i) {
        auto& view = views.Layers()[i]->View;
        if (!view || view->IsClosing()) continue;
        auto* own = view->GetObject().Get<ViewStackAnimationTrigger>();
        if (own && own->ignoreOtherTriggers) break;
        those.push_back(view);
        if (own) break;
    }
    return those;
}

void ViewAnimationAtStackChange::MoveThose(int topmost, bool comeBack, bool backfill) {
    for (auto& view : ThoseFrom(topmost)) {
        if (!view) continue;
        if (backfill) ToggleBackfill(*view, comeBack);  // as the view above darkens in its place
        Moved& one = moved[view->GetObject().id];
        if (comeBack && one.state == State::AnimatingIn) continue;  // another one above it has gone just before
        one.fiber.Start(comeBack ? AnimateIn(view) : AnimateOut(view));
    }
}

void ViewAnimationAtStackChange::ToggleBackfill(UIView& view, bool show) {
    if (auto* layer = view.ShowBackfillQuad() ? views.GetViewLayerWithView(view) : nullptr) layer->ToggleBackFill(show);
}

// With all that stands beside it.
void ViewAnimationAtStackChange::FadePanel(UIView& view, float opacity) {
    auto* layer = view.GetObject().FindBelow<ViewAnimatorFade>() ? views.GetViewLayerWithView(view) : nullptr;
    if (layer) layer->FadeTo(opacity);
}

Routine<> ViewAnimationAtStackChange::AnimateOut(Handle<UIView> view) {
    State& state = moved[view->GetObject().id].state;
    if (state == State::Hidden) co_return;  // but not if another view has just broken off its way out
    state = State::AnimatingOut;
    // One that still comes, or waits for its pictures, would else stand behind the other one in the end.
    auto* layer = view->GetObject().FindBelow<UIViewAnimator>() ? views.GetViewLayerWithView(*view) : nullptr;
    if (layer && layer->animationState == UIViewLayer::AnimationState::AnimatingIn)
        layer->animationState = UIViewLayer::AnimationState::None;
    FadePanel(*view, 0);
    co_await view->AnimateOut();
    state = State::Hidden;
}

Routine<> ViewAnimationAtStackChange::AnimateIn(Handle<UIView> view) {
    State& state = moved[view->GetObject().id].state;
    if (engine::Clock::Time() > delaySince + delay) delay = 0;
    if (delay > 0) co_await Wait{delay};
    if (!view || view->IsClosing() || state == State::Visible) co_return;
    state = State::AnimatingIn;
    // One that is closed on its way goes out from where it is.
    FadePanel(*view, 1);
    co_await FiberHelper::RunWhile(view->AnimateIn(), [view] { return view && !view->IsClosing(); });
    state = State::Visible;
}

}  // namespace views
