/*
 * Counts down to a moment and writes what is left into a label, and turns several pictures in one
 * place like cards. Setup stores the time and usually starts the timer; Update then redraws every
 * half second through UpdateTimerLabel, which takes off the real time that has passed since the
 * last call. The frame clock only sets the pace, so slow or missed updates don't make the
 * countdown late.
 */
#include "game/views/TimerLabel.h"

#include "engine/base/Clock.h"
#include "engine/base/Text.h"
#include "game/foundation/FiberAnimation.h"
#include "game/ui/Label.h"
#include "game/ui/Text.h"

namespace views {

using engine::Clock;

// Goes on while the game is in the background.
static double Now() { return static_cast<double>(Clock::UtcMilliseconds()) / 1000; }

void TimerWithLabel::Setup(float seconds, Options with) {
    secondsLeft = seconds;
    options = std::move(with);
    // Time counts from here, not from StartUpdating: whoever starts the timer 5 seconds later sees
    // 5 seconds less.
    lastTimerUpdateTimestamp = Now();
    isRunning = isOver = false;
    // Only an object that the timer itself has hidden is shown again; one switched off by others
    // stays off.
    if (std::exchange(isEndless, false)) GetObject().SetActive(true);
    if (options.StartUpdatingImmediately) StartUpdating();
}

// Rounds as the label does, so the end comes when it would show 0: 0.4 is over, 0.6 still counts
// as 1.
static bool IsOver(double secondsLeft) { return std::nearbyint(secondsLeft) < 1; }

void TimerWithLabel::StartUpdating() {
    isRunning = true;
    UpdateTimerLabel();
    // A time that is already over expires with the next Update instead of half a second later.
    nextUpdate = Clock::Time() + (IsOver(secondsLeft) ? 0 : 0.5);
}

void TimerWithLabel::Update() {
    if (!isRunning || Clock::Time() < nextUpdate) return;
    nextUpdate = Clock::Time() + 0.5;
    UpdateTimerLabel();
    // The old value is compared with the new, so the event comes only on the way from running to
    // over. All state is set before it is raised, so a listener may call Setup for the next
    // countdown.
    const bool wasOver = std::exchange(isOver, IsOver(secondsLeft));
    isRunning = !isOver || options.SecondsLeft;    // what comes next may count down here, too
    if (isOver && !wasOver) TimerExpired.Raise();  // not in Setup: who subscribes after that hears it too
}

// "13d 23h" and "20:59:30", but "13 days" and "20h 59m" where that would be too small to read, or even "2d" and "47h".
static std::string TimeFor(const UILabel& label, int64_t seconds, const TimerOptions& options) {
    constexpr float smallest = 22;
    constexpr int64_t minute = 60, hour = 3600, day = 86400;
    const auto format = [&](int flags) {
        return L::FormatSecondsAsColumnSeparated(seconds, options.TimesUpLocalizedString, flags);
    };
    const auto isReadable = [&](const std::string& text) {
        // Without a font nothing can be measured, and the text is taken as it is.
        if (!label.UsedFont()) return true;
        const auto fitted =
            label.UsedFont()->FitText(engine::ToUtf16(text), {.area = label.Size()}, label.textHeight, false);
        return fitted.size >= smallest;
    };
    const std::string text = format(options.TimeFormatOptions);
    if (seconds < 1 || !(options.TimeFormatOptions & (DetailedDaysFormatting | UnifiedTimerFormatting)) ||
        isReadable(text))
        return text;
    const std::string shorter = format(UnifiedTimerFormatting);
    if (seconds < hour || seconds >= 3 * day || isReadable(shorter)) return shorter;
    // Only whole units are left here, rounded down: 190800 seconds give 2 days, 100000 give 27
    // hours and 5400 give 90 minutes.
    if (seconds >= 2 * day) return fmt::format("{}{}", seconds / day, L::Get("d"));
    return seconds >= 2 * hour ? fmt::format("{}{}", seconds / hour, L::Get("h"))
                               : fmt::format("{}{}", seconds / minute, L::Get("m"));
}

// Words in place of the time also have the room of the clock beside them.
static void ShowClock(UILabel& label, bool isShown) {
    constexpr float overlap = 8;
    auto* clock = label.GetObject().Parent() ? label.GetObject().Parent()->FindChild("clock") : nullptr;
    // The label is resized only when the clock changes its state; otherwise it would grow with
    // each update.
    if (!clock || clock->IsActive() == isShown) return;
    clock->SetActive(isShown);
    // A clock 40 wide gives the label 32 more when it goes. Moving by half of that, 16 to the
    // left, keeps the right edge of a centred label in place.
    const float room = (ui::GetElement(*clock)->Size().x - overlap) * (isShown ? -1.f : 1.f);
    auto& element = *label.Element();
    element.SetNewSize(element.Size() + Vec2(room, 0), true);
    element.SetLocalPosition(element.LocalPosition() - Vec2(room / 2, 0));
}

void TimerWithLabel::UpdateTimerLabel() {
    const double now = Now();
    // If the device's clock is set back, nothing is added to the time left, and counting goes on
    // from the new time.
    secondsLeft -= std::max(0.0, now - std::exchange(lastTimerUpdateTimestamp, now));
    if (options.SecondsLeft) secondsLeft = static_cast<double>(options.SecondsLeft());
    const auto total = static_cast<int64_t>(std::nearbyint(secondsLeft));
    constexpr int64_t tenYears = int64_t{10} * 365 * 86400;
    if (total > tenYears) {
        isEndless = true;
        return GetObject().SetActive(false);
    }
    if (timeLeftLabel) {
        ShowClock(*timeLeftLabel, total >= 1);
        timeLeftLabel->SetText(TimeFor(*timeLeftLabel, std::max<int64_t>(total, 0), options));
    }
}

Routine<> AnimateItemSequence(ItemCycle cycle) {
    if (!cycle.pivot || cycle.items.empty()) co_return;
    auto show = [&cycle](size_t shown) {
        for (size_t i = 0; i < cycle.items.size(); ++i)
            for (auto& widget : cycle.items[i])
                if (widget) widget->SetAlpha(i == shown ? 1 : 0);
    };
    const Vec3 scale = cycle.pivot->transform.LocalScale();
    // The routine can be ended in the middle of a turn, when the pivot is narrow; this gives it
    // back its full width.
    OnExit restore{[&] {
        if (cycle.pivot) cycle.pivot->transform.SetLocalScale(scale);
    }};
    show(0);
    for (size_t i = 0; cycle.pivot; i = (i + 1) % cycle.items.size()) {
        float timer = 0;
        bool isTurned = false;
        co_await FiberAnimation::Animate(cycle.scaleAnimationDuration, cycle.scaleAnimationCurve, [&](float t) {
            if (cycle.pivot) cycle.pivot->transform.SetLocalScale({scale.x * t, scale.y, scale.z});
            // The pictures change in the first frame at or after half the duration, where the
            // curve has made the pivot too thin to see. With a single item the next one is itself.
            if (!isTurned && timer >= cycle.scaleAnimationDuration / 2) {
                isTurned = true;
                show((i + 1) % cycle.items.size());
            }
            timer += Clock::FrameTime();
        });
    }
}

}  // namespace views
