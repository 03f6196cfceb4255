#include "game/views/ViewAnimators.h"

#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/LiveProfilerHooks.h"
#include "game/ui/UICamera.h"
#include "game/views/Buttons.h"
#include "game/views/ViewManager.h"

namespace views {

static ProfiledStretch Measure(const std::string& id, const Object& object) {
    const Object* parent = object.Parent();
    return {id, "", parent ? parent->name : object.name, fmt::format("{}{}", id, object.layer)};
}

Routine<> ViewAnimatorFade::AnimateIn() {
    const ProfiledStretch fade = Measure("ViewAnimatorFadeIn", GetObject());
    if (curve) co_await Fade(curve->In, curve->InScale, false);
}
Routine<> ViewAnimatorFade::AnimateOut() {
    const ProfiledStretch fade = Measure("ViewAnimatorFadeOut", GetObject());
    if (curve) co_await Fade(curve->Out, curve->OutScale, true);
}

Routine<> ViewAnimatorFade::Fade(engine::Curve alpha, engine::Curve scale, bool fadeOut) {
    Object* parent = GetObject().Parent();
    Handle<Object> root = animateParent && parent ? parent : &GetObject();
    // One that is closed while it comes goes from where it is; or it has made room for another view, and is at 0.
    const Vec3 size = fadeOut ? root->transform.LocalScale() : Vec3(1);
    if (size == Vec3(0)) co_return;
    root->transform.SetLocalScale(size);
    if ((ShouldSkipFadeAnimators && ShouldSkipFadeAnimators()) || !root->IsActive()) {
        opacity = fadeOut ? 0 : 1;
        co_return;
    }
    const Handle<UIView> view = usesCameraEffect ? GetObject().FindAbove<UIView>() : nullptr;
    const auto setAlpha = [view, fadeOut, from = opacity, self = Handle<ViewAnimatorFade>(this)](float value) {
        auto* layer = view ? UIViewManager::Instance()->GetViewLayerWithView(*view) : nullptr;
        if (!layer || !self) return;
        self->opacity = fadeOut ? from * Clamp01(value) : from + (1 - from) * Clamp01(value);
        layer->SetOpacity(self->opacity);
    };
    co_await FiberHelper::RunParallel(FiberAnimation::Animate(0, alpha, setAlpha),
                                      FiberAnimation::ScaleTransform(root, Vec3(0), size, scale, 0));
    if (fadeOut && root) root->transform.SetLocalScale(0);
}

Object& UIViewPartAnimator::Animated() const {
    Object* parent = GetObject().Parent();
    return animateParent && parent ? *parent : GetObject();
}
void UIViewPartAnimator::ViewWillAppear() {
    orgLocalPos = Animated().transform.LocalPosition();
    fromRest.reset();
}
void UIViewPartAnimator::ViewDidDisappear() {
    if (orgLocalPos) Animated().transform.SetLocalPosition(*orgLocalPos);
}

Routine<> UIViewPartAnimator::BringButtonsIn() {
    std::vector<Handle<AnimatedButton>> buttons;
    for (auto* button : Animated().FindAllBelow<AnimatedButton>()) buttons.emplace_back(button);
    std::ranges::stable_sort(buttons, {}, [](auto& button) {
        const Vec3 place = button->GetTransform().Position();
        return place.x - place.y;
    });
    for (auto& button : buttons) button->PrepareAppearAnim();
    // However the view goes on, no button stays invisible.
    OnTerminate showAll{[&] {
        for (auto& button : buttons)
            if (button) button->PlayAppearAnim(0);
    }};
    co_await FiberHelper::Wait(delay, skipOnTap ? WaitFlag::StopOnMouseDown : WaitFlag::None);
    for (size_t i = 0; i < buttons.size(); ++i)
        if (buttons[i]) buttons[i]->PlayAppearAnim(0.1f + 0.05f * static_cast<float>(i));
}

// It may have got another place with another size of the window.
Vec3 ViewAnimatorSlideIn::FindRest() {
    const Vec3 now = Animated().transform.LocalPosition();
    if (auto before = std::exchange(fromRest, std::nullopt)) orgLocalPos = now - *before;
    return orgLocalPos.value_or(now);
}

Vec3 ViewAnimatorSlideIn::GetDestination(Vec3 rest) const {
    auto* view = UICamera::FindCameraForLayer(GetObject().layer);
    if (!view) return rest;
    constexpr float margin = 100;
    static constexpr Vec3 ways[] = {{0, 1, 0}, {0, -1, 0}, {-1, 0, 0}, {1, 0, 0}};
    const Vec3 extent =
        view->GetCamera().ViewportToWorld({1, 1, 0}) - view->GetCamera().ViewportToWorld({0, 0, 0}) + Vec3(margin);
    return rest + ways[static_cast<int>(mode)] * extent;
}

Routine<> ViewAnimatorSlideIn::Slide(Vec3 from, Vec3 to, engine::Curve way, engine::Curve scale) {
    Handle<Object> object = &Animated();
    return FiberHelper::RunParallel(
        FiberAnimation::MoveLocalTransform(object, from, to, std::move(way), 0),
        FiberAnimation::ScaleTransform(object, {1, 1, 1}, {1.2f, 0.85f, 1}, std::move(scale), 0));
}

Routine<> ViewAnimatorSlideIn::AnimateIn() {
    const Handle<ViewAnimatorSlideIn> self = this;
    const Vec3 rest = FindRest(), away = GetDestination(rest);
    Animated().transform.SetLocalPosition(away);
    if (isPostponed) co_return;
    co_await BringButtonsIn();
    if (curve) {
        co_await Slide(away, rest, curve->In, curve->InScale);
    } else {
        Animated().transform.SetLocalPosition(rest);
    }
    if (self) fromRest = Vec3(0);
}

void ViewAnimatorSlideIn::Activate() {
    isPostponed = false;
    postponed.Start(AnimateIn());
}

Routine<> ViewAnimatorSlideIn::AnimateOut() {
    while (!postponed.IsTerminated()) co_await Frame{};
    // From where it is: it may be on its way in, or have made room for another view.
    const Handle<ViewAnimatorSlideIn> self = this;
    const Vec3 rest = FindRest(), away = GetDestination(rest);
    if (curve) co_await Slide(Animated().transform.LocalPosition(), away, curve->Out, curve->OutScale);
    if (self) fromRest = Animated().transform.LocalPosition() - rest;
}

}  // namespace views
