#include "game/map/PropAnimators.h"

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/base/Random.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/map/Definitions.h"
#include "game/map/Pictures.h"

namespace map {

// ---- Animations ----

Routine<> PropBounceAnimation::Animate(Handle<Object> target) {
    const Vec3 scale = target->transform.LocalScale(), place = target->transform.LocalPosition();
    OnExit restore{[=] {
        if (!target) return;
        target->transform.SetLocalScale(scale);
        target->transform.SetLocalPosition(place);
    }};
    co_await FiberHelper::RunParallel(
        FiberAnimation::ScaleTransform(target, scale, scale * SquashAmount, SquashCurve, Duration),
        FiberAnimation::MoveLocalTransform(target, place, place + BounceOffset, BounceCurve, Duration));
}

Routine<> PropCompoundAnimation::Animate(Handle<Object> target) {
    std::vector<Routine<>> all;
    for (auto& one : animations)
        if (one) all.push_back(one->Animate(target));
    co_await FiberHelper::RunParallel(std::move(all));
}

Routine<> PropInstantiateAnimation::Animate(Handle<Object> target) {
    const float time = lifetime;
    const auto shown = effect;
    co_await Wait{delay};
    co_await ShowEffectAt(target, shown, time);
}

Routine<> ShowEffectAt(Handle<Object> target, Handle<engine::Template> effect, float seconds) {
    if (!effect || !target) co_return;
    const Handle<Object> made = effect->Create();
    OnExit remove{[=] {
        if (made) made->Destroy();
    }};
    made->SetActive(false);  // its particles begin where they wake up
    made->SetLayerBelow(target->layer);
    made->transform.SetPosition(target->transform.Position());
    made->transform.SetLocalRotation(ClientGameSetup::Get().Rotation());
    made->transform.SetLocalScale(target->transform.LocalScale());
    made->SetActive(true);
    co_await Wait{seconds};
}

void SurfaceWallpaperAnimation::Enabled() { changedAt = engine::Clock::Time(); }
void SurfaceWallpaperAnimation::Disabled() { changedAt = engine::Clock::Time(); }

Handle<Object> SurfaceWallpaperAnimation::OneBefore() const {
    const auto* prop = GetObject().FindAbove<MapProp>();
    if (!prop) return nullptr;
    for (auto& other : prop->GetObject().Children()) {
        auto* paper = other->Get<SurfaceWallpaperAnimation>();
        if (paper && !other->IsActive() && paper->changedAt == changedAt) return *other;
    }
    return nullptr;
}

Routine<> SurfaceWallpaperAnimation::Animate(Handle<Object> target) {
    if (changedAt != engine::Clock::Time()) co_return;
    const auto show = [=](float part, int order) {
        auto* picture = target ? target->Get<MapProjectedImage>() : nullptr;
        if (!picture) return;
        picture->shownPart = std::clamp(part, 0.f, 1.f);
        picture->sortingOrder = order;
        picture->FieldsChanged();
    };
    if (auto rustle = engine::Resources::Load<engine::Template>("Effects/Unrolled"))
        FiberCtrl::Pool.Run(ShowEffectAt(target, rustle, 1), true);
    const Handle<Object> before = OneBefore();
    if (before) before->SetActive(true);
    OnExit whole{[=] {
        show(1, 0);
        auto* prop = before ? before->FindAbove<MapProp>() : nullptr;
        auto* shown = prop ? prop->CurrentVariation() : nullptr;
        if (before && !(shown && &shown->GetObject() == before.Get())) before->SetActive(false);
    }};
    co_await FiberAnimation::Animate(duration, curve, [=](float part) { show(part, 1); });
}

// ---- When each piece begins ----

float DistanceDelayCalculator::CalculateDelay(const engine::Transform& piece) const {
    const Vec3 middle = center ? center->transform.Position() : GetTransform().Position();
    return std::max(0.f,
                    (glm::distance(piece.Position(), middle) - innerRadius) / std::max(outerRadius - innerRadius, 1.f));
}

float RandomDelayCalculator::CalculateDelay(const engine::Transform&) const {
    return engine::GlobalRandom::Float(minDelay, maxDelay);
}

float WaveDelayCalcultator::CalculateDelay(const engine::Transform& piece) const {
    const Vec3 place = (center ? center->transform : GetTransform()).PointFromWorld(piece.Position());
    return xAmplitude * (std::sin(place.x * xFrequency) / 2 + 0.5f) +
           yAmplitude * (std::sin(place.y * yFrequency) / 2 + 0.5f);
}

// ---- Animators ----

static Routine<> AnimatePiece(std::vector<Handle<PropAnimation>> animations, Handle<Object> piece, float delay,
                              bool hides) {
    if (delay > 0) {
        const bool wasActive = piece->IsActive();
        OnExit show{[=] {
            if (piece && hides) piece->SetActive(wasActive);
        }};
        if (hides) piece->SetActive(false);
        co_await Wait{delay};
    }
    std::vector<Routine<>> all;
    for (auto& one : animations)
        if (one && piece) all.push_back(one->Animate(piece));
    co_await FiberHelper::RunParallel(std::move(all));
}

Routine<> PropAnimatorBase::Run(Handle<PropAnimation> animation, Handle<PropAnimationDelayCalculator> delays,
                                bool hides) {
    std::vector<Handle<PropAnimation>> animations;
    if (animation) {
        animations.push_back(animation);
    } else if (!selection && !build) {
        for (auto* one : GetObject().GetAll<PropAnimation>()) animations.emplace_back(one);
    }
    if (animations.empty()) co_return;
    std::vector<Routine<>> all;
    for (auto& piece : Pieces())
        all.push_back(AnimatePiece(animations, piece, delays ? delays->CalculateDelay(piece->transform) : 0, hides));
    co_await FiberHelper::RunParallel(std::move(all));
}

Routine<> PropAnimatorBase::PlaySelectionAnimation() { return Run(selection, selectionDelayCalculator, false); }
Routine<> PropAnimatorBase::Build(bool isTeardown) {
    if (!isTeardown) co_await Run(build, buildDelayCalculator, true);
}
Routine<> PropAnimatorBase::Teardown() {
    if (tearDown) co_await Run(tearDown, nullptr, false);
}

std::vector<Handle<Object>> PropChildrenAnimator::Pieces() const {
    std::vector<Handle<Object>> pieces;
    for (auto& child : GetObject().Children()) pieces.emplace_back(*child);
    if (pieces.empty()) pieces.emplace_back(GetObject());
    return pieces;
}

}  // namespace map
