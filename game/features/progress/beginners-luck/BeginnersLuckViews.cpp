#include "game/features/progress/beginners-luck/BeginnersLuckViews.h"

#include "engine/particles/ParticleSystem.h"
#include "engine/skeleton/SkeletalAnimation.h"
#include "game/audio/Sounds.h"
#include "game/features/progress/beginners-luck/BeginnersLuck.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Localization.h"
#include "game/ui/Button.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "game/views/Fading.h"

namespace features::beginners_luck {

using FiberAnimation::EvaluateNormalized;

void BeginnersLuckTokens::Initialize(int medals) {
    oneTokenPivot->SetActive(medals == 1);
    twoTokensPivot->SetActive(medals > 1);
    if (count) count->SetText(fmt::format("x{}", medals));
    if (name) name->SetText(medals > 1 ? L::Get("Lucky medals", "loss") : L::Get("Lucky medal", "loss"));
}

// ---- A shelf before and after a level ----

void BeginnersLuckCabinet::Pose(int tier, float medals) {
    constexpr float secondsForOne = 2;
    const std::string name = fmt::format("Tier{}_{}_wWindow", tier + 1, tier < 1 ? "GetAward" : "GetAwards");
    auto& tracks = cabinet->GetTracks();
    auto entry = tracks.Current(0);
    if (!entry || entry->animation->name != name) entry = tracks.Set(0, name, false);
    if (!entry) return;
    entry->timeScale = 0;
    entry->SetTime(std::min(medals * secondsForOne, entry->Duration() - 0.01f));
    cabinet->GetSkeleton().SetToSetupPose();
    cabinet->Step(0);
}

Vec3 BeginnersLuckCabinet::PlaceOf(int medal) const {
    const Vec2 hook = cabinet->BonePosition(fmt::format("Medal{}", medal + 1));
    return cabinet->GetTransform().PointToWorld({hook, -1});
}

void BeginnersLuckProgressWidget::Setup(Shelf shelf, bool canEarn,
                                        const std::vector<views::RewardTooltip::Item>& inChest) {
    cabinet->Pose(shelf.tier, static_cast<float>(shelf.medals));
    rewards->Initialize(inChest);
    unavailable->SetActive(!canEarn);
}

// Each flies to its hook, swings there, and makes the chest hop.
Routine<> BeginnersLuckProgressWidget::HangUp(std::vector<Shelf> places) {
    const Handle<BeginnersLuckProgressWidget> self = this;
    const Handle<Object> token = &tokens->GetObject();
    OnExit end([self, last = places.back()] {
        if (!self) return;
        self->tokens->GetObject().SetActive(false);
        self->cabinet->Pose(last.tier, static_cast<float>(last.medals + 1));
    });
    const float seconds = duration / static_cast<float>(places.size());
    co_await views::PopIn(&GetObject());
    for (const Shelf place : places) {
        if (!self) co_return;
        tokens->Initialize(1);
        token->SetActive(true);
        if (place.medals == 0) cabinet->Pose(place.tier, 0);
        if (place.medals >= BeginnersLuckCabinet::hooks) {
            Sparkle();
            co_await Burst(token, seconds);
            continue;
        }
        co_await FlyTo(token, cabinet->PlaceOf(place.medals), seconds * 0.4f);
        if (!self) co_return;
        Sparkle();
        // It hangs from 0.3 of its two seconds on.
        co_await FiberAnimation::Animate(seconds * 0.6f, [self, place](float part) {
            if (self) self->cabinet->Pose(place.tier, static_cast<float>(place.medals) + 0.16f + 0.84f * part);
        });
    }
}

Routine<> BeginnersLuckProgressWidget::FlyTo(Handle<Object> token, Vec3 hook, float seconds) {
    const Vec3 from = GetTransform().Position() + Vec3(0, 250, -10);
    co_await FiberAnimation::Animate(seconds, [=, self = Handle(this)](float part) {
        if (!token || !self) return;
        const float way = EvaluateNormalized(self->movementCurve, part, part), bow = std::sin(glm::pi<float>() * part);
        const float above = EvaluateNormalized(self->downwardsMovementCurve, part, 70 * bow);
        const float size = std::min(1.f, 5 * part) * (1.3f - 0.5f * way);  // it grows where it appears
        token->transform.SetPosition(from + (hook - from) * way + Vec3(0, above, 0));
        token->transform.SetLocalScale(EvaluateNormalized(self->scaleCurve, part, size));
    });
    if (token) token->SetActive(false);
    audio::Sounds::Play("Clink");
}

void BeginnersLuckProgressWidget::Sparkle() const {
    if (!sparks) return;
    sparks->GetTransform().SetPosition(tokens->GetTransform().Position());
    sparks->Play();
}

Routine<> BeginnersLuckProgressWidget::Burst(Handle<Object> token, float seconds) const {
    audio::Sounds::Play("Gathered");
    co_await FiberAnimation::ScaleTransform(token, Vec3(0), Vec3(1), fadeOutCurve, seconds);
    if (token) token->SetActive(false);
}

// The lock shakes and flies off.
Routine<> BeginnersLuckProgressWidget::Unlock() {
    const Handle<BeginnersLuckProgressWidget> self = this;
    OnExit end([self] {
        if (self) self->unavailable->SetActive(false);
    });
    co_await views::PopIn(&GetObject());
    if (!self) co_return;
    const Handle<Object> flying = lock;
    const Vec3 from = flying->transform.LocalPosition();
    audio::Sounds::Play("Key");
    co_await FiberAnimation::Animate(shakeDuration, [flying, self](float part) {
        if (!flying || !self) return;
        const float swing = EvaluateNormalized(self->shakeCurve, part, std::sin(6 * glm::pi<float>() * part));
        flying->transform.SetLocalAngles({0, 0, 15 * swing});
    });
    std::vector<std::pair<Handle<ui::UIWidget>, float>> fading;  // with what lies over the shelf
    for (auto* widget : unavailable->FindAllBelow<ui::UIWidget>()) fading.emplace_back(widget, widget->Alpha());
    co_await FiberAnimation::Animate(flyDuration, [flying, from, self, &fading](float part) {
        if (!flying || !self) return;
        for (auto& [widget, alpha] : fading) widget->SetAlpha(alpha * (1 - part * part));
        const float way = EvaluateNormalized(self->lockMovementCurve, part, part);
        const float above = EvaluateNormalized(self->lockDownwardsMovementCurve, part, 420 * part - 760 * part * part);
        flying->transform.SetLocalPosition(from + Vec3(260 * way, above, 0));
        flying->transform.SetLocalAngles({0, 0, self->rotationAngle * part});
    });
}

// ---- The map ----

void BeginnersLuckMapButton::Setup(Shelf shelf) {
    const int required = std::max(shelf.required, 1), medals = std::min(shelf.medals, required);
    const float width = fillWidth * static_cast<float>(medals) / static_cast<float>(required);
    fill->GetObject().SetActive(medals > 0);
    fill->SetSize({width, fill->Size().y});
    fill->GetTransform().SetLocalPosition({(width - fillWidth) / 2, 0, fill->GetTransform().LocalPosition().z});
    amountLabel->SetText(fmt::format("{}/{}", medals, shelf.required));
}

void BeginnersLuckShelf::Setup(int filled, int required, bool isCurrent,
                               const std::vector<views::RewardTooltip::Item>& inChest) {
    for (size_t i = 0; i < medals.size(); ++i) {
        const int number = static_cast<int>(i);
        medals[i]->GetObject().SetActive(number < required);
        medals[i]->SetSprite(number < filled ? "Medal" : "Slot");
    }
    const bool isFull = filled >= required;
    chest->GetTracks().Set(0, fmt::format("{}_Tier{}", isFull ? "Peek_Empty" : "Closed", tier), true);
    taken->SetActive(isFull);
    glow->SetActive(isCurrent && !isFull);
    count->SetText(fmt::format("{}/{}", std::min(filled, required), required));
    rewards->Initialize(inChest);
    rewards->GetObject().FindAbove<ui::UIButton>()->SetEnabled(!isFull);
}

void BeginnersLuckInfoRow::Show(const economy::InventoryService& inventory, int required,
                                const std::vector<economy::ItemAmount>& inChest) {
    medals->SetText(fmt::format("x{}", required));
    items->Promise(inventory, inChest, true);
}

Routine<> BeginnersLuckRewardView::Open(int tier, int filled) {
    const int count = static_cast<int>(medals.size()), first = std::max(count - filled, 0) / 2;  // above the chest
    for (int i = 0; i < count; ++i) medals[static_cast<size_t>(i)]->SetActive(i >= first && i < first + filled);
    audio::Sounds::Play("Chest");
    const auto opening = chest->GetTracks().Set(0, fmt::format("Open_Tier{}", tier + 1), false);
    chest->GetTracks().Add(0, fmt::format("Opencycle_Tier{}", tier + 1), true);
    co_await Wait{opening ? opening->Duration() : 0};
}

}  // namespace features::beginners_luck
