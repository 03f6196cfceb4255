#include "game/views/Chests.h"

#include "game/foundation/FiberAnimation.h"
#include "game/ui/UIMath.h"

namespace views {

engine::SkeletalAnimation* ChestVisual::Figure() const {
    auto* figure = skeletalAnimation ? skeletalAnimation.Get() : GetObject().Get<engine::SkeletalAnimation>();
    return figure && figure->IsValid() ? figure : nullptr;
}

std::vector<engine::SkeletalAnimation*> ChestVisual::Figures() const {
    std::vector<engine::SkeletalAnimation*> figures{Figure(), shimmer.Get()};
    std::erase_if(figures, [](auto* figure) { return !figure || !figure->IsValid(); });
    return figures;
}

void ChestVisual::Started() {
    if (openParticles && fading.IsTerminated()) openParticles->GetObject().SetActive(false);
}

void ChestVisual::Disabled() {
    fading.Terminate();
    SetAlpha(1);  // for when it is shown again
}

void ChestVisual::SetAlpha(float alpha) {
    for (auto* figure : Figures()) figure->GetSkeleton().color.a = alpha;
}

void ChestVisual::Init(int tier) {
    if (chestDatas.empty()) return;
    const auto place = static_cast<size_t>(tier) - 1;  // where nobody has chosen one it is the best
    SetSkin(place < chestDatas.size() ? chestDatas[place] : chestDatas.back());
}

void ChestVisual::Init(GiftRewardTier tier) {
    using enum GiftRewardTier;
    SetSkin(tier == Bronze    ? bronze
            : tier == Silver  ? silver
            : tier == Gold    ? gold
            : tier == Diamond ? diamond
                              : regular);
}

void ChestVisual::SetSkin(const std::string& name) {
    if (auto* figure = Figure()) figure->GetSkeleton().SetSkin(name);
}

void ChestVisual::Play(const std::string& animation, bool loops) {
    for (auto* figure : Figures()) figure->GetTracks().Set(0, animation, loops);
}

void ChestVisual::OpenChest() {
    auto* figure = Figure();
    auto entry = figure ? figure->GetTracks().Set(0, stillPeek, false) : nullptr;
    if (!entry) return;
    entry->SetTime(entry->endTime);
    figure->Step(0);
}

void ChestVisual::Burst() {
    if (!openParticles) return;
    openParticles->GetObject().SetActive(true);
    openParticles->Clear();
    openParticles->Play();
}

Routine<> ChestVisual::AnimateOpen() {
    Handle<ChestVisual> self = this;
    co_await Wait{0.2f};
    if (!self) co_return;
    PlayOpenAnimation();
    fading.Start(PostOpenFadeOut());
}

Routine<> ChestVisual::PostOpenFadeOut() {
    co_await Wait{0.4f};
    Burst();
    const Vec3 size = GetTransform().LocalScale();
    OnExit restore{[&] { GetTransform().SetLocalScale(size); }};
    co_await FiberAnimation::Animate(animationOpenDuration, animationOpenCurve, [this, size](float t) {
        SetAlpha(Clamp01(1 - t));
        GetTransform().SetLocalScale(size * (1 + (fadeSizeMultiplier - 1) * t));
    });
}

}  // namespace views
