#include "game/views/spare/SkeletalAnimator.h"

namespace views {

SkeletalAnimation* SkeletalAnimator::Figure() const {
    auto* figure = skeletal ? skeletal.Get() : GetObject().Get<SkeletalAnimation>();
    return figure && figure->IsValid() ? figure : nullptr;
}

void SkeletalAnimator::Started() {
    hasStarted = true;
    auto* figure = Figure();
    if (!figure) return;
    auto& tracks = figure->GetTracks();
    if (!loopedAnimation.empty()) {
        if (auto entry = tracks.Set(0, loopedAnimation, true)) entry->SetTime(startFrame / 30);
        posed = On(figure->Posed, [this](SkeletalAnimation& one) { KeepWithinFrames(one); });
        return;
    }
    for (size_t i = 0; i < animationsToQueue.size(); ++i)
        tracks.Add(0, animationsToQueue[i], i + 1 == animationsToQueue.size() && idleAnimation.empty());
    if (!idleAnimation.empty()) {
        if (animationsToQueue.empty()) {
            tracks.Set(0, idleAnimation, true);
        } else {
            tracks.Add(0, idleAnimation, true);
        }
    }
    JumpToStartTime();
    if (!breakIdleAnimation.empty()) fiber.Start(BreakIdle());
}

void SkeletalAnimator::Enabled() {
    if (!hasStarted) return;
    JumpToStartTime();
    if (!breakIdleAnimation.empty()) fiber.Start(BreakIdle());
}

void SkeletalAnimator::JumpToStartTime() {
    auto* figure = startTime > 0 ? Figure() : nullptr;
    if (auto entry = figure ? figure->GetTracks().Current(0) : nullptr) entry->SetTime(entry->endTime * startTime);
}

void SkeletalAnimator::StartAnimation() {
    auto* figure = Figure();
    if (!figure) return;
    auto entry = figure->GetTracks().Set(0, animationToPlay, false);
    if (!entry || idleAnimation.empty()) return;
    // Blends over before the end, and goes on: without that the figure would freeze after one round.
    figure->GetTracks().Add(0, idleAnimation, true, std::max(entry->endTime - figure->data->defaultMix, 0.001f));
}

Routine<> SkeletalAnimator::BreakIdle() {
    while (auto* figure = Figure()) {
        auto entry = figure->GetTracks().Set(0, breakIdleAnimation, false);
        co_await Wait{entry ? entry->endTime : 0};
        if (auto* still = Figure()) still->GetTracks().Set(0, idleAnimation, true);
        co_await Wait{std::max(timeBetweenBreaks, 0.1f)};
    }
}

void SkeletalAnimator::KeepWithinFrames(SkeletalAnimation& figure) const {
    const float start = startFrame / 30, span = endFrame / 30 - start;
    auto entry = figure.GetTracks().Current(0);
    if (!entry || span <= 0) return;
    const float since = entry->Time() - start;
    if (since >= 0 && since <= span) return;
    entry->SetTime(start + since - span * std::floor(since / span));
    figure.Step(0);
}

}  // namespace views
