#include "game/views/SpareSkeletalParts.h"

#include "engine/base/Clock.h"
#include "game/foundation/FiberHelper.h"
#include "game/ui/Widget.h"

namespace views {

using engine::SkeletalAnimation;

bool FinishAnimations(SkeletalAnimation& figure) {
    bool any = false;
    for (int track = 0; track < figure.GetTracks().Count(); ++track)
        if (auto entry = figure.GetTracks().Current(track)) {
            entry->SetTime(entry->endTime);
            any = true;
        }
    return any;
}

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
    if (auto entry = tracks.Current(0); entry && startTime > 0) entry->SetTime(entry->endTime * startTime);
    if (!breakIdleAnimation.empty()) fiber.Start(BreakIdle());
}

void SkeletalAnimator::Enabled() {
    if (hasStarted && !breakIdleAnimation.empty()) fiber.Start(BreakIdle());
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

void SkeletalColorPulsator::Enabled() {
    auto& figure = *GetObject().Get<SkeletalAnimation>();
    startColor = figure.data ? figure.GetSkeleton().color : Color();
    elapsed = 0;
}

void SkeletalColorPulsator::Update() {
    const float wave = std::sin(glm::two_pi<float>() * (elapsed * speed + phase)) * 0.5f + 0.5f;
    elapsed += engine::Clock::FrameTime();
    SetSlotsColor(engine::Mix(startColor, colorB, std::clamp(std::pow(wave, bias), 0.f, 1.f)));
}

void SkeletalColorPulsator::Disabled() {
    auto& figure = *GetObject().Get<SkeletalAnimation>();
    if (!figure.IsValid()) return;
    for (auto& slot : figure.GetSkeleton().slots) slot.color = slot.data->color;
    figure.GetSkeleton().color = startColor;
}

// The slots take the place of the whole figure's colour meanwhile.
void SkeletalColorPulsator::SetSlotsColor(const Color& color) {
    auto& figure = *GetObject().Get<SkeletalAnimation>();
    if (!figure.IsValid()) return;
    figure.GetSkeleton().color = Color();
    for (auto& slot : figure.GetSkeleton().slots) slot.color = !slotFilter || slotFilter(slot) ? color : startColor;
}

void BoneFollower::LateUpdate() {
    if (!skeletonRenderer || !skeletonRenderer->IsValid() || boneName.empty()) return;
    auto& skeleton = skeletonRenderer->GetSkeleton();
    if (auto* slot = skeleton.FindSlot(boneName)) {
        const float alpha = slot->color.a;
        if (widget && widget->Alpha() != alpha) widget->SetAlpha(alpha);
        if (particleSystemRoot)
            for (auto* system : particleSystemRoot->FindAllBelow<engine::ParticleSystem>())
                system->startColor.from.a = system->startColor.to.a = alpha;
        if (objectToDisable) objectToDisable->SetActive(slot->attachment != nullptr);
    }
    auto* bone = followsScale ? skeleton.FindBone(boneName) : nullptr;
    if (bone) GetTransform().SetLocalScale({bone->scale, 1});
}

}  // namespace views
