/*
 * Animates words that float over the board, and a blow that pushes a piece aside while they do.
 * The floating text runs wholly in its coroutine. The blow shares its piece between the coroutine,
 * which borrows and returns it, and LateUpdate, which moves it each frame for as long as the
 * handle is set.
 */
#include "game/match3/effects/ShownEffects.h"

#include "engine/base/Clock.h"
#include "engine/base/Random.h"
#include "engine/particles/ParticleSystem.h"
#include "game/foundation/FiberAnimation.h"

namespace match3 {

using engine::Clock;
using engine::GlobalRandom;

float FloatingTextEffect::Duration() const {
    if (duration > 0) return duration;
    return std::max({scaleCurve.Length(), floatingCurve.Length(), alphaCurve.Length(), angleCurve.Length()});
}

Routine<> FloatingTextEffect::AnimationLogic(EffectParameters parameters) {
    for (auto& label : labels) label->SetText(parameters.text);
    for (auto& label : numbers) label->SetText(std::to_string(parameters.number));
    for (auto* particles : GetObject().FindAllBelow<engine::ParticleSystem>()) particles->Play();

    Object& root = *animatedRoot;
    // Rounded down, so 3.7 gives 3 and -3.2 gives -4. It is drawn once and stays under the angle
    // curve for the whole run.
    const float tilt = std::floor(GlobalRandom::Float(-maxRotation, maxRotation));
    const float time = parameters.duration > 0 ? parameters.duration : Duration();
    const auto widgets = root.FindAllBelow<ui::UIWidget>();
    co_await FiberAnimation::Animate(time, [&](float part) {
        root.transform.SetLocalPosition(
            {0, FiberAnimation::EvaluateNormalized(floatingCurve, part) * floatingMultiplier, 0});
        root.transform.SetLocalAngles({0, 0, tilt + FiberAnimation::EvaluateNormalized(angleCurve, part)});
        if (scaleCurve.KeyCount()) root.transform.SetLocalScale(FiberAnimation::EvaluateNormalized(scaleCurve, part));
        if (alphaCurve.KeyCount())
            for (auto* widget : widgets) widget->SetAlpha(FiberAnimation::EvaluateNormalized(alphaCurve, part));
    });
}

Routine<> BoosterClearSingle::AnimationLogic(EffectParameters parameters) {
    auto* look = parameters.targets.empty() ? nullptr : parameters.targets[0].look;
    if (!look) co_return co_await FloatingTextEffect::AnimationLogic(std::move(parameters));
    piece = look->SceneObject;
    startedAt = Clock::Time();
    const int order = std::exchange(look->HorizontalOrder, 100);
    // Gives the piece back on every way out. If the look has changed its object, the handler below
    // has emptied the handle and there is nothing to restore.
    OnExit rest([this, look, order] {
        if (!piece) return;
        look->HorizontalOrder = order;
        piece->transform.SetLocalRotation({1, 0, 0, 0});
        piece = nullptr;
    });
    // Its object may soon be another piece's.
    On gone{look->SceneObjectChanged, [this] { piece = nullptr; }};
    co_await FloatingTextEffect::AnimationLogic(std::move(parameters));
}

// The board has placed it for this frame.
void BoosterClearSingle::LateUpdate() {
    if (!piece) return;
    const float part = blowCurve.Evaluate(static_cast<float>(Clock::Time() - startedAt));
    // The offset is added to the place the board has just set, so it does not pile up. With the
    // default values, half a blow moves the piece by (-3, -5) and turns it by 7 degrees.
    piece->transform.SetLocalPosition(piece->transform.LocalPosition() + Vec3(blowOffset * part, 0));
    if (!piece->Get<PreventBoosterClearSingleAnimation>()) piece->transform.SetLocalAngles({0, 0, blowAngle * part});
}

}  // namespace match3
