/*
 * Plays animations on track 0 of a figure and lets routines wait for their end, for an event or
 * for a stretch of them. Play sets the entry, IsPlaying tells whether it is still the current one,
 * and HoldTime overrules its time after each pose. Event names become times through GetEventTime,
 * where -1 means not found. If the figure, its data or the animation is missing, the routines end
 * at once.
 */
#include "game/views/SkeletalRoutines.h"

#include "engine/base/Clock.h"
#include "game/foundation/FiberAnimation.h"

namespace views {

using engine::SkeletalAnimation;
using Entry = engine::Tracks::Entry;

// Once another animation has taken the track, the old entry no longer matches, and whoever held or
// awaited it lets go.
static bool IsPlaying(const Figure& figure, const Entry& entry) {
    return figure && figure->IsValid() && entry && figure->GetTracks().Current(0) == entry;
}

static void ShowNow(SkeletalAnimation& figure) {
    // Without the reset, parts that the new animation does not move would keep the pose of the one
    // before.
    figure.GetSkeleton().SetToSetupPose();
    figure.Step(0);
}

static Entry Play(const Figure& figure, const std::string& animation, bool loops, float from = 0) {
    if (!figure || !figure->data) return nullptr;
    Entry entry = figure->GetTracks().Set(0, animation, loops);
    if (!entry) return nullptr;
    // Set before the pose is shown, so the start of the animation does not flash up first.
    if (from > 0) entry->SetTime(from);
    ShowNow(*figure);
    return entry;
}

// As long as the subscription lives, the animation's time is what the function makes of it.
static On HoldTime(const Figure& figure, const Entry& entry, std::function<float(float)> place) {
    return On(figure->Posed, [figure, entry, place = std::move(place)](SkeletalAnimation& one) {
        if (!IsPlaying(figure, entry)) return;
        // The figure has just been posed at its own running time, so it is posed again at the
        // corrected one, without advancing.
        entry->SetTime(place(entry->Time()));
        one.Step(0);
    });
}

// If the event occurs several times, the last one in the list counts.
float GetEventTime(Figure figure, const std::string& animation, const std::string& event) {
    auto* found = figure && figure->data ? figure->data->FindAnimation(animation) : nullptr;
    float time = -1;
    if (!found) return time;
    for (auto* key : found->Events())
        if (key->event.name == event) time = key->time;
    return time;
}

float PlayStartingFromEvent(Figure figure, const std::string& animation, const std::string& startEvent) {
    const float time = GetEventTime(figure, animation, startEvent);
    // Without the event nothing is played. The 0 returned then is the same as for an event at the
    // very beginning.
    return time >= 0 && Play(figure, animation, false, time) ? time : 0;
}

Routine<> PlayUntilEnd(Figure figure, std::string animation) {
    const Entry entry = Play(figure, animation, false);
    // Waits by time alone, so replacing the animation meanwhile does not end the wait sooner.
    if (entry) co_await Wait{entry->Duration()};
}

Routine<> PlayUntilEvent(Figure figure, std::string animation, std::string event) {
    if (Play(figure, animation, false)) co_await WaitForEvent(figure, event);
}

Routine<> WaitForEvent(Figure figure, std::string event) {
    const Entry entry = figure && figure->IsValid() ? figure->GetTracks().Current(0) : nullptr;
    if (!entry) co_return;
    bool hasCome = false;
    // Collects with "or", so another event in the same frame cannot undo the one that was awaited.
    // An event that never fires keeps the routine waiting for as long as the entry is current.
    On told{entry->Fired, [&](const engine::SkeletonEvent& one) { hasCome |= one.name == event; }};
    while (!hasCome && IsPlaying(figure, entry)) co_await Frame{};
}

Routine<> PlayTimeline(Figure figure, std::string animation, float startTime, float endTime, float duration,
                       int repeatCount, engine::Curve curve) {
    const Entry entry = Play(figure, animation, true, startTime);
    if (!entry) co_return;
    float now = startTime;
    On held = HoldTime(figure, entry, [&now](float) { return now; });
    co_await FiberAnimation::Animate(duration, curve, [&](float part) {
        const float rounds = part * static_cast<float>(repeatCount);
        // With 3 rounds from 1 to 2, a part of 0.5 is round 1.5 and gives the time 1.5. A single
        // round takes the part itself, because the fraction of 1 is 0 and would throw it back to
        // the start at its end.
        now = startTime + (repeatCount > 1 ? rounds - std::floor(rounds) : part) * (endTime - startTime);
    });
    // The hold ends with this routine, perhaps before another pose, so the last time is written
    // directly.
    entry->SetTime(now);
}

Routine<> PlayTimeline(Figure figure, std::string animation, std::string startEvent, std::string endEvent,
                       float duration, int repeatCount, engine::Curve curve) {
    const float start = GetEventTime(figure, animation, startEvent), end = GetEventTime(figure, animation, endEvent);
    if (start >= 0 && end >= 0) co_await PlayTimeline(figure, animation, start, end, duration, repeatCount, curve);
}

Routine<> PlayLoopBetweenEvents(Figure figure, std::string animation, std::string startEvent, std::string endEvent,
                                float duration) {
    const float start = GetEventTime(figure, animation, startEvent);
    const float span = GetEventTime(figure, animation, endEvent) - start;
    // Covers a missing end as well: its -1 makes the span negative. A span of zero would be
    // divided by below.
    if (start < 0 || span <= 0) co_return;
    const Entry entry = Play(figure, animation, true, start);
    if (!entry) co_return;
    On held = HoldTime(figure, entry, [=](float time) {
        const float since = time - start;
        // With a start of 2 and a span of 1.5, time 6 is 4 past the start; two whole spans go off
        // and 3 remains. The clamp catches rounding at the edges.
        return start + std::clamp(since - span * std::floor(since / span), 0.f, span);
    });
    // Remembered before the countdown, which itself takes a limited duration below zero.
    const bool isEndless = duration <= 0;
    while ((isEndless || duration > 0) && IsPlaying(figure, entry)) {
        co_await Frame{};
        duration -= engine::Clock::FrameTime();
    }
}

bool FinishAnimations(Figure figure) {
    bool any = false;
    if (!figure || !figure->IsValid()) return any;
    for (int track = 0; track < figure->GetTracks().Count(); ++track)
        if (auto entry = figure->GetTracks().Current(track)) {
            // Only the time is moved; nothing is posed here. Empty tracks are skipped, and the
            // result tells whether there was any animation to finish.
            entry->SetTime(entry->endTime);
            any = true;
        }
    return any;
}

}  // namespace views
