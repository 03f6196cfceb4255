/*
 * Bars show one value as a fill, a label and goals that react to it. SetValue caps the value,
 * writes the text and hands the fraction to SetFillAmount, which cuts off a modifier, resizes an
 * element, or both. Animate sends each step through SetValue, bounces the goals passed since the
 * step before and moves the sparks to the new edge. Goals bounce only from there, so they have to
 * be in the list before the value passes them.
 */
#include "game/views/Progress.h"

#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Template.h"
#include "game/foundation/FiberAnimation.h"
#include "game/ui/Label.h"
#include "game/ui/Modifiers.h"
#include "game/ui/UIMath.h"

namespace views {

void ProgressBarGoal::Bounce() {
    fiber.Start([](this auto, Handle<Object> object, float time, engine::Curve curve) -> Routine<> {
        const Vec3 size = object->transform.LocalScale();
        // The curve multiplies the size found at the start. Putting that size back on exit keeps a
        // bounce that is cut short by Disabled, or a curve that does not end at 1, from leaving
        // the goal at a wrong size.
        OnExit restore{[&] {
            if (object) object->transform.SetLocalScale(size);
        }};
        co_await FiberAnimation::Animate(time, std::move(curve), [&](float t) {
            if (object) object->transform.SetLocalScale(size * t);
        });
    }(&GetObject(), bounceTime, bounceItemAnimationCurve));
}

void AnimatedProgressBar::SetFillAmount(float part) {
    fillAmount = Clamp01(part);
    if (progressFill) progressFill->SetFillAmount(fillAmount);
    if (!fillElement) return;
    // As far from the ends as from the sides, and never so short that its round ends collapse.
    const Vec2 bar = GetElementSize(GetObject());
    // A bar of 200 by 20 with a fill 12 high leaves 4 on each side, so whole is 192. Half full is
    // 96 wide; a hundredth would be 1.92 and is raised to 12.
    const float height = fillElement->Size().y, whole = bar.x - (bar.y - height);
    const float width = std::max(whole * fillAmount, std::min(height, whole));
    // The least width would still show a dot at zero, so an empty fill is hidden.
    fillElement->GetObject().SetActive(fillAmount > 0);
    fillElement->SetSizeAndDoLayout({width, height});
    // The position is that of the middle: at a width of 96 it is -48, which keeps the left end at
    // -96 as for every other width.
    fillElement->SetLocalPosition({(width - whole) / 2, fillElement->LocalPosition().y});
}

void AnimatedProgressBar::SetValue(float value, int total) {
    value = std::min(value, static_cast<float>(total));
    const float part = total > 0 ? value / static_cast<float>(total) : 0;
    // Rounded up, so 6.2 of 10 already reads "7/10".
    if (progressLabel)
        progressLabel->SetText(showsPercent ? fmt::format("{:.0f} %", part * 100)
                                            : fmt::format("{}/{}", static_cast<int>(std::ceil(value)), total));
    SetFillAmount(part);
}

void AnimatedProgressBar::PlaceTransformAtFillPosition(Object& object, float fillAmount, float z) {
    object.SetLayerBelow(GetObject().layer);
    object.SetParent(&GetObject(), engine::Keep::Local);
    object.transform.SetLocalPosition({(fillAmount - 0.5f) * GetElementSize(GetObject()).x, 0, z});
}

float AnimatedProgressBar::EndOfFill() const {
    if (!fillElement) return fillAmount;
    // Follows the element and not fillAmount, because margin and least width move the visible
    // edge: in the bar of 200, a full fill ends at 0.5 + 96 / 200 = 0.98.
    return 0.5f + (fillElement->LocalPosition().x + fillElement->Size().x / 2) / GetElementSize(GetObject()).x;
}

void AnimatedProgressBar::PlaceGoal(int goalValue, int total, ProgressBarGoal& goal, int goalIndex) {
    PlaceTransformAtFillPosition(goal.GetObject(),
                                 total > 0 ? static_cast<float>(goalValue) / static_cast<float>(total) : 0, -3);
    AddGoal(goalValue, goal, goalIndex);
}
void AnimatedProgressBar::AddGoal(int goalValue, ProgressBarGoal& goal, int goalIndex) {
    goals.push_back({static_cast<float>(goalValue), &goal, goalIndex});
}
void AnimatedProgressBar::DisableGoal(int goalIndex) {
    for (auto& goal : goals)
        if (goal.GoalIndex == goalIndex && goal.GoalObject) goal.GoalObject->GetObject().SetActive(false);
}

Routine<> AnimatedProgressBar::Animate(int from, int to, int total, float time) {
    // The bar may be destroyed during the animation, so each step checks this handle before it
    // touches a member.
    Handle<AnimatedProgressBar> self = this;
    SetValue(static_cast<float>(from), total);
    if (from == to) co_return;
    Handle<Object> sparks = particlesTemplate ? &particlesTemplate->Create(&GetObject()) : nullptr;
    OnExit stop{[&] {
        auto* system = sparks ? sparks->FindBelow<engine::ParticleSystem>(engine::Inactive::Include) : nullptr;
        if (!system) return;
        system->Stop();               // the last ones burn out
        system->playOnStart = false;  // also if the bar is hidden, and comes back
    }};
    // The highest value so far. A goal bounces once even if the curve swings back; one that lies
    // exactly at the start does not bounce, nor does any while the bar falls.
    float reached = static_cast<float>(from);
    AnyFills.Raise(0);
    co_await FiberAnimation::Animate(time, progressAnimationCurve, [&](float t) {
        if (!self) return;
        const float value = static_cast<float>(from) + static_cast<float>(to - from) * Clamp01(t);
        for (auto& goal : self->goals)
            if (goal.Amount > reached && goal.Amount <= value && goal.GoalObject) goal.GoalObject->Bounce();
        reached = std::max(reached, value);
        AnyFills.Raise(t);
        self->SetValue(value, total);
        if (sparks) self->PlaceTransformAtFillPosition(*sparks, self->EndOfFill(), -2);
    });
}

}  // namespace views
