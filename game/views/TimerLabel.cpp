#include "game/views/TimerLabel.h"

#include "engine/base/Clock.h"
#include "game/foundation/FiberAnimation.h"
#include "game/ui/Label.h"

namespace views {

using engine::Clock;

// Goes on while the game is in the background.
static double Now() { return static_cast<double>(Clock::UtcMilliseconds()) / 1000; }

void TimerWithLabel::Setup(float seconds, Options with) {
    secondsLeft = seconds;
    options = std::move(with);
    lastTimerUpdateTimestamp = Now();
    isRunning = false;
    if (options.StartUpdatingImmediately) StartUpdating();
}

void TimerWithLabel::StartUpdating() {
    isRunning = true;
    nextUpdate = Clock::Time() + 0.5;
    UpdateTimerLabel();
}

void TimerWithLabel::Update() {
    if (!isRunning || Clock::Time() < nextUpdate) return;
    nextUpdate = Clock::Time() + 0.5;
    UpdateTimerLabel();
}

void TimerWithLabel::UpdateTimerLabel() {
    const double now = Now();
    secondsLeft -= std::max(0.0, now - std::exchange(lastTimerUpdateTimestamp, now));
    const auto total = static_cast<int64_t>(std::nearbyint(secondsLeft));
    if (timeLeftLabel)
        timeLeftLabel->SetText(L::FormatSecondsAsColumnSeparated(
            std::max<int64_t>(total, 0), options.TimesUpLocalizedString, options.TimeFormatOptions));
    if (total >= 1) return;
    isRunning = false;
    TimerExpired.Raise();
}

Routine<> LabelFadeAnimator::Fade(float from, float to) {
    auto set = [target = label](float alpha) {
        if (target) target->SetAlpha(alpha);
    };
    if (duration > 0)
        co_await FiberAnimation::Animate(duration, [=, shape = alphaCurve](float t) {
            const float part = shape.KeyCount() > 0 ? shape.Evaluate(t) : t;
            set(part * to + (1 - part) * from);
        });
    set(to);
}

Routine<> AnimateItemSequence(ItemCycle cycle) {
    if (!cycle.pivot || cycle.items.empty()) co_return;
    auto show = [&cycle](size_t shown) {
        for (size_t i = 0; i < cycle.items.size(); ++i)
            for (auto& widget : cycle.items[i])
                if (widget) widget->SetAlpha(i == shown ? 1 : 0);
    };
    const Vec3 scale = cycle.pivot->transform.LocalScale();
    OnExit restore{[&] {
        if (cycle.pivot) cycle.pivot->transform.SetLocalScale(scale);
    }};
    show(0);
    for (size_t i = 0; cycle.pivot; i = (i + 1) % cycle.items.size()) {
        float timer = 0;
        bool isTurned = false;
        co_await FiberAnimation::Animate(cycle.scaleAnimationDuration, cycle.scaleAnimationCurve, [&](float t) {
            if (cycle.pivot) cycle.pivot->transform.SetLocalScale({scale.x * t, scale.y, scale.z});
            if (!isTurned && timer >= cycle.scaleAnimationDuration / 2) {
                isTurned = true;
                show((i + 1) % cycle.items.size());
            }
            timer += Clock::FrameTime();
        });
    }
}

}  // namespace views
