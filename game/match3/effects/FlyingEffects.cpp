/*
 * Plays the effects that travel across the match-3 board: rockets, missiles, rays that recolour
 * pieces, jumping pieces and hopping trails. An effect runs as a coroutine in AnimationLogic,
 * which puts its objects back in their starting state, moves them over time and then, for flying
 * bodies, lands them and waits while the trails fade. Larger effects spawn smaller ones and pass
 * them a colour, delay and target through EffectParameters, without waiting for them to end. Some
 * state lives in members because a second fiber or LateUpdate works on it beside the main routine,
 * and exit guards put it back when the routine is left.
 */
#include "game/match3/effects/FlyingEffects.h"

#include "engine/base/Clock.h"
#include "engine/base/Random.h"
#include "engine/particles/ParticleSystem.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/match3/visual/PieceLooks.h"

namespace match3 {

using engine::Clock;
using engine::GlobalRandom;

namespace {

// Cubic curve from start to end, pulled towards the two middle points; at t = 0.5 the weights are
// 1/8, 3/8, 3/8 and 1/8. It also works slightly beyond t = 1, which callers need when they look
// 0.01 ahead to find the heading.
Vec2 Bezier(Vec2 start, Vec2 first, Vec2 second, Vec2 end, float t) {
    const float s = 1 - t;
    return s * s * s * start + 3 * s * s * t * first + 3 * s * t * t * second + t * t * t * end;
}

// Keeps the object's z, so moving it does not change its depth against other objects.
void MoveInPlane(Object& object, Vec2 to) { object.transform.SetPosition({to, object.transform.Position().z}); }

void TurnTo(Object& object, Vec2 along, float degrees) {
    // Two equal points have no direction, so the old angle stays. The extra degrees allow for how
    // the picture is drawn: moving straight up gives 90, and with -90 a picture drawn facing up
    // stays unturned.
    if (glm::length(along) > 0)
        object.transform.SetLocalAngles({0, 0, glm::degrees(std::atan2(along.y, along.x)) + degrees});
}

// Shown, and its particles begin here; what they have left behind stays until the effect is over.
void Launch(Object& body) {
    // Activated first, because the search below does not ask for inactive objects.
    body.SetActive(true);
    if (auto* particles = body.FindBelow<engine::ParticleSystem>()) particles->Play();
}

// The pictures go, the trails stay.
void Land(Object& body) {
    for (auto* particles : body.FindAllBelow<engine::ParticleSystem>()) particles->Stop();
    for (auto* picture : body.FindAllBelow<ui::UISprite>()) picture->SetEnabled(false);
}

// Null when the target has no look, its scene object is gone or there is no normal piece below it,
// so callers must check.
VisualNormalPiece* PieceOf(const EffectParameters::Target& target) {
    return target.look && target.look->SceneObject ? target.look->SceneObject->FindBelow<VisualNormalPiece>() : nullptr;
}

// Undoes Land, which leaves the sprites disabled; without this a second run would fly unseen.
// Inactive objects are included because bodies are often still switched off at this point.
void ShowPictures(Object& body) {
    for (auto* picture : body.FindAllBelow<ui::UISprite>(Inactive::Include)) picture->SetEnabled(true);
}

}  // namespace

// ---- Rockets ----

Routine<> RocketEffect::AnimationLogic(EffectParameters parameters) {
    // Without a direction the rockets fly horizontally.
    Turn(parameters.direction && !IsHorizontal(*parameters.direction));
    for (auto& body : rockets) {
        body->transform.SetLocalPosition({0, 0, 0});
        ShowPictures(*body);
    }
    for (auto& object : pivotsToHideWhenComplete) object->SetActive(true);
    co_await FiberHelper::RunParallel(
        AnimateSquashStretch(), FiberAnimation::Animate(duration, movementCurve, [this](float t) {
            // A rocket flies along its own local x axis, so its rotation alone decides the way:
            // one turned by 180 degrees, with distance 10, is at (-5, 0, 0) when t is 0.5.
            for (auto& body : rockets)
                body->transform.SetLocalPosition(body->transform.LocalRotation() * Vec3(distance * t, 0, 0));
        }));
    for (auto& body : rockets) Land(*body);
    // The pivots stay active through this wait, so what hangs below them can fade before it is
    // hidden.
    co_await Wait{waitTimeBeforeTermination};
    for (auto& object : pivotsToHideWhenComplete) object->SetActive(false);
}

void RocketEffect::Turn(bool isVertical) {
    const float angle = isVertical ? 90 : 0;
    if (rotationPivot) rotationPivot->transform.SetLocalAngles({0, 0, angle});
    // The opposite angle cancels the turn for whatever hangs below both pivots: 90 - 90 = 0 keeps
    // it upright.
    if (counterRotationPivot) counterRotationPivot->transform.SetLocalAngles({0, 0, -angle});
    if (rocketAnimation)
        rocketAnimation->GetTracks().Set(0, isVertical ? upDownAnimationName : leftRightAnimationName, true);
}

Routine<> RocketEffect::AnimateSquashStretch() {
    if (!squashTransform) co_return;
    // Set up before anything is hidden, so the hidden pivots come back even if the routine is
    // ended in the middle of the squash.
    OnExit show([this] {
        squashTransform->SetActive(false);
        for (auto& object : pivotsToHideWhenSquashing) object->SetActive(true);
    });
    for (auto& object : pivotsToHideWhenSquashing) object->SetActive(false);
    squashTransform->SetActive(true);
    co_await FiberAnimation::Animate(0, squashCurve, [this](float f) {
        // The clamp cuts off any overshoot of the curve. With squashAmount (1.2, 0.8), f = 0.5
        // gives a scale of (1.1, 0.9).
        squashTransform->transform.SetLocalScale({glm::mix(Vec2(1), squashAmount, std::clamp(f, 0.0f, 1.0f)), 1});
    });
}

// Neither rocket is awaited, so this effect is over as soon as the second one is spawned. The
// directions come from its own fields and the parameters are ignored.
Routine<> DelayedDualRocketEffect::AnimationLogic(EffectParameters) {
    SpawnHere(firstEffect, {.direction = firstDirection});
    co_await Wait{delayBetween};
    SpawnHere(secondEffect, {.direction = secondDirection});
}

// The effect's own object travels, while the missile below it is hidden during the delay and
// mirrored for flights to the left. The impact is spawned after the flight because it appears
// where the effect has arrived.
Routine<> HelperMissileEffect::AnimationLogic(EffectParameters parameters) {
    missile->SetActive(false);
    co_await Wait{parameters.delay};
    ShowPictures(*missile);
    Launch(*missile);
    // The delay also sets the angle of departure, so missiles sent one after the other fan out.
    // Delay 0 starts straight up; delay 0.5 with spread 60 leans 30 degrees to the left.
    const float angle = glm::radians(parameters.delay * spread), scale = GetTransform().Scale().x;
    const Vec2 start(GetTransform().Position());
    // With no target the missile makes a loop and comes back to its start.
    const Vec2 end = parameters.targets.empty() ? start : Vec2(parameters.targets[0].position);
    const Vec2 first = start + courseOffset * scale * Vec2(-std::sin(angle), std::cos(angle));
    const Vec2 second = glm::mix(first, end, 0.6f) + Vec2(0, courseOffset * scale * 0.4f);
    missile->transform.SetLocalScale({end.x < start.x ? -1 : 1, 1, 1});  // a bee's wings are above it both ways
    // A positive duration from the caller wins over the effect's own.
    co_await FiberAnimation::Animate(parameters.duration > 0 ? parameters.duration : duration, movementCurve,
                                     [=, this](float t) {
                                         const Vec2 place = Bezier(start, first, second, end, t);
                                         TurnTo(GetObject(), Bezier(start, first, second, end, t + 0.01f) - place, -90);
                                         MoveInPlane(GetObject(), place);
                                     });
    if (!impactEffectName.empty()) SpawnHere(impactEffectName);
    Land(*missile);
    co_await Wait{trailTime};
}

// Degrees counterclockwise from up, for a rocket whose flight runs along its local y axis.
static float AngleFromUp(DirectionType direction) {
    return direction == DirectionType::Left    ? 90
           : direction == DirectionType::Right ? -90
           : direction == DirectionType::Down  ? 180
                                               : 0;
}

Routine<> SpaceRocketEffect::AnimationLogic(EffectParameters parameters) {
    GetTransform().SetLocalAngles({0, 0, AngleFromUp(parameters.direction.value_or(DirectionType::Up))});
    if (parameters.color) ShowInColor(*rocket, *parameters.color);
    ShowPictures(*rocket);
    rocket->transform.SetLocalPosition({0, 0, 0});
    rocket->SetActive(true);
    if (fire) fire->SetActive(false);
    // The countdown runs in its own fiber beside the trembling and the flight, so it may be
    // shorter or longer than fireDelay.
    Fiber counting;
    if (counter) counting.Start(AnimateText(parameters.number));
    if (fire) Launch(*fire);
    if (fireDelay > 0)
        co_await FiberAnimation::Animate(fireDelay, [this](float t) {
            // The shaking grows from nothing while the rocket sinks by up to three times
            // trembling. As t runs from 0 to 1, there are about six swings (40 / 2π) whatever
            // fireDelay is.
            rocket->transform.SetLocalPosition({trembling * t * std::sin(t * 40), -3 * trembling * t, 0});
        });
    co_await FiberAnimation::Animate(flyDuration, movementCurve,
                                     [this](float t) { rocket->transform.SetLocalPosition({0, distance * t, 0}); });
    Land(*rocket);
    co_await Wait{waitTimeBeforeTermination};
}

Routine<> SpaceRocketEffect::AnimateText(int amount) {
    // The lower bound keeps the duration above zero when no countdown time is set.
    co_await FiberAnimation::Animate(std::max(countDownDuration, 0.01f), [this, amount](float t) {
        // The cast drops the fraction: amount 5 at t = 0.5 is 2.5 and shows "02". The text ends at
        // "00".
        counter->SetText(fmt::format("{:02}", static_cast<int>(static_cast<float>(amount) * (1 - t))));
    });
}

// ---- Colours on their way ----

Routine<> MagicEffect::AnimationLogic(EffectParameters parameters) {
    if (parameters.color) ShowInColor(*scaleTransform, *parameters.color);
    scaleTransform->SetActive(true);
    // Spin has no end of its own, so it must run in a fiber that can be terminated.
    Fiber spinning(Spin());
    co_await FiberAnimation::ScaleTransform(scaleTransform, Vec3(0), Vec3(1), scaleCurve, 0);
    const auto count = static_cast<float>(parameters.targets.size());
    if (count == 0) {
        // Spin and the failure animation both set the same angle, so the spinning has to stop
        // first.
        spinning.Terminate();
        co_await FiberAnimation::Animate(
            0, failCurve, [this](float angle) { scaleTransform->transform.SetLocalAngles({0, 0, angle}); });
    }
    for (float i = 0; auto& target : parameters.targets) {
        // They leave one after the other, and the pieces stop shaking at once.
        const float gap = spawnDuration / count;
        // Delay and stay add up to the same time for each ray, so pieces hit after equally long
        // flights stop together. With spawnDuration 1 and four targets the gap is 0.25: the first
        // waits 0.25 and shakes for hitDuration + 1, the last waits 1 and shakes for hitDuration +
        // 0.25.
        SpawnHere(ray, {.color = parameters.color,
                        .delay = gap * (i + 1),
                        .duration = trailMoveDuration,
                        .stay = hitDuration + spawnDuration - gap * i,
                        .targets = {target}});
        ++i;
    }
    // The rays were spawned in one go and do their waiting themselves, so delayAfterRays counts
    // from that moment and not from the departure of the last ray.
    if (count > 0)
        co_await Wait{delayAfterRays};
    else
        SpawnHere(failEffect, {.color = parameters.color});
    scaleTransform->SetActive(false);
    SpawnHere(explodeEffect, {.color = parameters.color});
}

Routine<> MagicEffect::Spin() {
    for (float angle = 0;; angle += spin * Clock::FrameTime()) {
        scaleTransform->transform.SetLocalAngles({0, 0, angle});
        co_await Frame{};
    }
}

Routine<> MagicRayEffect::AnimationLogic(EffectParameters parameters) {
    if (parameters.targets.empty()) co_return;
    const auto target = parameters.targets[0];
    // ColorType::Random means there is no old colour to keep. Otherwise the piece goes on showing
    // its previous colour until the ray arrives.
    if (target.previousColor != ColorType::Random) held = target;
    OnExit release([this] { held.reset(); });
    HoldOldColor();
    if (parameters.color) ShowInColor(*trailPivot, *parameters.color);
    if (picture) picture->SetSprite(parameters.text);
    trailPivot->SetActive(false);
    // Rays either wait out the delay here or have it added to their flight below. With delay 0.25
    // and flight 0.5 both kinds land after 0.75.
    if (!leavesAtOnce) co_await Wait{parameters.delay};

    const float scale = GetTransform().Scale().x;
    const Vec2 start(GetTransform().Position()), end(target.position);
    // The vertical bend grows with the horizontal distance: at scale 1 it is twice as strong when
    // the ends are bowDoublesAt apart.
    const Vec2 bow(scale, bowDoublesAt > 0 ? scale + std::abs(end.x - start.x) / bowDoublesAt : scale);
    const Vec2 first = start + startTangent * bow, second = end + endTangent * bow;
    const float turning = GlobalRandom::Float() < 0.5f ? tumbling : -tumbling;
    const float size = GlobalRandom::Float(sizes.x, sizes.y);
    const float ahead = GlobalRandom::Float(0, 0.2f);  // drops that leave together don't stretch as one
    MoveInPlane(*trailPivot, start);
    ShowPictures(*trailPivot);
    Launch(*trailPivot);
    // Dividing by the scale makes the flight time independent of how large the board is shown.
    float flight = FlightTime(glm::distance(start, end) / scale);
    // The caller's limit applies to the flight itself, so it must come before the delay is added.
    if (parameters.duration > 0) flight = std::min(flight, parameters.duration);
    if (leavesAtOnce) flight += parameters.delay;
    const auto pictures = trailPivot->FindAllBelow<ui::UISprite>();
    co_await FiberAnimation::Animate(flight, [=, this](float t) {
        // The movement curve shapes the place only; size, stretch, alpha and tumbling follow the
        // plain time t.
        const float part = FiberAnimation::Interpolate(t, movementCurve);
        const Vec2 place = Bezier(start, first, second, end, part);
        MoveInPlane(*trailPivot, place);
        if (tumbling != 0)
            trailPivot->transform.SetLocalAngles({0, 0, turning * t * flight});
        else
            TurnTo(*trailPivot, Bezier(start, first, second, end, part + 0.01f) - place, 0);
        const float large = size * scaleCurve.Evaluate(t, 1);
        const float stretch = stretchCurve.Evaluate(std::min(t + ahead, 1.0f), 1);
        // Width is multiplied and height divided by the same stretch, which keeps the area:
        // stretch 2 at size 1 gives 2 by 0.5. The curve must therefore stay away from zero.
        trailPivot->transform.SetLocalScale({large * stretch, large / stretch, 1});
        if (alphaCurve.KeyCount())
            for (auto* shown : pictures) shown->SetAlpha(alphaCurve.Evaluate(t));
    });
    Land(*trailPivot);

    // Clears held before the fade starts, so HoldOldColor can no longer paint the old colour over
    // the new one.
    if (std::exchange(held, std::nullopt))
        if (auto* piece = PieceOf(target)) fading.Start(FadeIntoNewColor(*piece));
    EffectPlace place = Place();
    place.position = target.position;
    if (!hitEffect.empty()) EffectPool::Instance().SpawnEffect(hitEffect, place, {.color = parameters.color});

    // A handle, tested before use, because the piece may disappear while it shakes. It is null
    // when there is nothing to shake.
    const Handle<Object> piece = target.look && maxShakeAngle > 0 ? target.look->SceneObject : nullptr;
    const OnExit upright([piece] {
        if (piece) piece->transform.SetLocalRotation({1, 0, 0, 0});
    });
    // The swing is computed from the time left, so it runs out towards phase zero, and pieces with
    // equal time left shake in step. With shakeSpeed 4, half a second left means two more swings.
    for (float left = parameters.stay; piece && left > 0; left -= Clock::FrameTime()) {
        const float shakes = left * shakeSpeed;
        const float part = shakeCurve.Evaluate(shakes, std::sin(shakes * 2 * std::numbers::pi_v<float>));
        piece->transform.SetLocalAngles({0, 0, part * maxShakeAngle});
        co_await Frame{};
    }
    co_await Wait{trailTime};
}

float MagicRayEffect::FlightTime(float distance) const {
    if (fullDurationBeyond <= 0) return duration;
    // With duration 1, fullDurationBeyond 10 and minDuration 0.3, distance 5 takes 0.5, distance 1
    // takes 0.3 and distance 20 takes 1. The inner min keeps the lower bound from exceeding the
    // upper one, which std::clamp does not allow.
    return std::clamp(duration * distance / fullDurationBeyond, std::min(minDuration, duration), duration);
}

// Its old picture lies over the new one for a moment.
Routine<> MagicRayEffect::FadeIntoNewColor(VisualNormalPiece& piece) {
    Object& icon = piece.nakedIcon->GetObject();
    // The copy has to be taken before UpdateInstantly, while the icon still shows the old colour.
    // It then moves under this effect, and the piece itself is not touched after the await.
    const Handle<Object> old = &icon.Copy(icon.Parent());
    OnExit gone([old] {
        if (old) old->Destroy();
    });
    old->SetParent(&GetObject(), engine::Keep::World);
    old->transform.SetPosition(old->transform.Position() - Vec3(0, 0, 0.01f));
    piece.UpdateInstantly();
    co_await FiberAnimation::Animate(trailTime, [picture = Handle(old->Get<ui::UISprite>())](float part) {
        if (picture) picture->SetAlpha(1 - part);
    });
}

// Does nothing once held is empty or the piece is gone.
void MagicRayEffect::HoldOldColor() {
    if (auto* piece = held ? PieceOf(*held) : nullptr) piece->SetColorInstantly(held->previousColor);
}

// ---- Pieces and trails ----

Routine<> HittableSpawnerEntityMovementEffect::AnimationLogic(EffectParameters parameters) {
    // Hands the piece to LateUpdate, which does the moving; this routine only advances
    // animationProgress. Clearing look on exit makes LateUpdate let go of the piece.
    look = parameters.targets.empty() ? nullptr : parameters.targets[0].look;
    OnExit release([this] { look = nullptr; });
    if (image) imageScale = GlobalRandom::Float(imageScales.x, imageScales.y);
    const float duration = maxAnimationDuration > animationDuration
                               ? GlobalRandom::Float(animationDuration, maxAnimationDuration)
                               : animationDuration;
    co_await FiberAnimation::Animate(duration, [this](float t) { animationProgress = t; });
}

void HittableSpawnerEntityMovementEffect::LateUpdate() {
    auto* piece = look ? look->SceneObject.Get() : nullptr;
    if (!piece) return;
    const float t = animationProgress, part = FiberAnimation::Interpolate(t, movementCurve);
    // The end is read from the piece in each frame, so a moving goal is followed. This relies on
    // the piece being put back in its proper place before each LateUpdate, as the line below
    // overwrites that position.
    const Vec3 end = piece->transform.Position();
    Vec2 place = glm::mix(Vec2(GetTransform().Position()), Vec2(end), part);
    // The arc is zero at both ends and highest halfway: with jumpHeight 2 at scale 1 it adds 1 at
    // part 1/6 and 2 at part 1/2.
    place.y += std::sin(part * std::numbers::pi_v<float>) * jumpHeight * GetTransform().Scale().x;
    piece->transform.SetPosition({place, GetTransform().Position().z});  // above the others
    if (scaleCurve.KeyCount()) piece->transform.SetLocalScale(scaleCurve.Evaluate(t));
    if (!image) return;
    MoveInPlane(*image, place);
    image->transform.SetLocalScale(imageScale * imageScaleCurve.Evaluate(t, 1));
}

Routine<> AftermathMovesTrailEffect::AnimationLogic(EffectParameters parameters) {
    // HasInterrupted is cleared here, so an interruption counts only if it comes after the start.
    // It is checked frame by frame, which is why the delay and the trail use loops instead of
    // Wait.
    HasInterrupted = false;
    movementPivot->SetActive(false);
    if (parameters.targets.empty()) co_return;
    for (float timer = 0; timer < parameters.delay && !HasInterrupted; timer += Clock::FrameTime()) co_await Frame{};
    // Interrupted before departure, the trail ends without ever having been shown.
    if (HasInterrupted) co_return;
    const Vec2 start(GetTransform().Position()), end(parameters.targets[0].position);
    MoveInPlane(*movementPivot, start);
    ShowPictures(*movementPivot);
    Launch(*movementPivot);
    const float scale = GetTransform().Scale().x, duration = Duration(glm::distance(start, end) / scale);
    const auto pictures = movementPivot->FindAllBelow<ui::UISprite>();
    auto flight = FiberAnimation::Animate(duration, movementCurve, [=, this](float t) {
        if (alphaCurve.KeyCount())
            for (auto* picture : pictures) picture->SetAlpha(FiberAnimation::EvaluateNormalized(alphaCurve, t));
        // The absolute value turns the wave into separate hops: with hops = 3 the path touches the
        // straight line at t = 0, 1/3, 2/3 and 1. A positive downwardsMovement bends it upwards.
        const float bow =
            std::abs(std::sin(t * std::numbers::pi_v<float> * static_cast<float>(hops))) * downwardsMovement * scale;
        MoveInPlane(*movementPivot, glm::mix(start, end, t) + Vec2(0, bow));
    });
    // An interruption stops the flight where it is; the trail then lands there and the last wait
    // is skipped.
    co_await FiberHelper::RunWhile(std::move(flight), [this] { return !HasInterrupted; });
    Land(*movementPivot);
    for (float timer = 0; timer < trailTime && !HasInterrupted; timer += Clock::FrameTime()) co_await Frame{};
}

}  // namespace match3
