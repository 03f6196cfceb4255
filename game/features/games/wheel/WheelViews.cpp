#include "game/features/games/wheel/WheelViews.h"

#include "engine/base/Clock.h"
#include "engine/skeleton/SkeletalAnimation.h"
#include "game/audio/Sounds.h"
#include "game/economy/RewardGrid.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/Localization.h"
#include "game/tutorials/Elements.h"
#include "game/ui/Label.h"
#include "game/views/Buttons.h"

namespace features::wheel {

using audio::Sounds;

// ---- A prize ----

void WheelOfFortuneVisualReward::Initialize(const InventoryService& inventory, const WheelOfFortuneReward& reward) {
    content = reward.IsChest ? TooltipItems(inventory, reward.Reward) : std::vector<views::RewardTooltip::Item>{};
    if (amount) amount->GetObject().SetActive(!reward.IsChest);
    if (reward.IsChest && chestAtlas) {
        icon->SetAtlas(chestAtlas);
        icon->SetSprite("ChestGold");
    }
    if (reward.IsChest || reward.Reward.empty()) return;
    const ItemAmount& item = reward.Reward.front();
    SetSpriteForItem(inventory, *icon, item.ItemId);
    if (item.ItemId == InventoryItem::Coin && item.Amount >= 50) icon->SetSprite("CoinPile");
    if (amount) amount->SetText(GetFormattedQuantity(inventory, item));
}

void WheelOfFortuneVisualReward::OnRewardClicked() {
    if (content.empty() || !tooltip || !tooltip->MoveTo(icon->GetTransform().Position())) return;
    tooltip->Initialize(content);
    tooltip->Show();
}

Routine<> WheelOfFortuneVisualReward::Hop() {
    co_await FiberAnimation::Animate(0.5f, [this](float t) {
        const float up = std::sin(t * std::numbers::pi_v<float>);
        icon->GetTransform().SetLocalScale(1 + 0.4f * up);
    });
}

// ---- The wheel ----

void WheelOfFortuneWheel::Initialize(const InventoryService& from, std::vector<WheelOfFortuneReward> given) {
    inventory = &from;
    prizes = std::move(given);
    for (size_t slot = 0; slot < rewards.size(); ++slot) Show(slot % prizes.size(), slot);
}

int WheelOfFortuneWheel::SlotAtPointer() const {
    return static_cast<int>(std::lround(angle / Slice())) % static_cast<int>(rewards.size());
}

void WheelOfFortuneWheel::TurnTo(float degrees) {
    const auto spoke = [this](float at) { return std::floor(at / Slice() - 0.5f); };
    if (spoke(degrees) != spoke(angle)) {
        kicked = engine::Clock::Time();
        Sounds::Play(wheelSpinSoundDefinition);
    }
    angle = degrees;
    GetTransform().SetLocalAngles({0, 0, -angle});
}

// A spoke has pushed the pointer aside, and it falls back.
void WheelOfFortuneWheel::Update() {
    const auto since = static_cast<float>(engine::Clock::Time() - kicked);
    pointer->transform.SetLocalAngles({0, 0, 16 * std::exp(-12 * since)});
}

Routine<> WheelOfFortuneWheel::Rock() {
    co_await FiberAnimation::Animate(
        1.2f, [this](float t) { TurnTo(7 * std::sin(t * 3 * std::numbers::pi_v<float>) * (1 - t)); });
}

// Whatever its curve, at the end the prize lies at the pointer.
Routine<> WheelOfFortuneWheel::AnimateSpin(int prize) {
    const size_t won = static_cast<size_t>(prize), slot = won % rewards.size();
    const float start = std::fmod(angle, 360.f), end = static_cast<float>(slot) * Slice();
    const float way = end - start + 360 * static_cast<float>(minimumFullSpins + (end < start ? 1 : 0));
    bool isHidden = prizes.size() > rewards.size();  // it may be
    co_await FiberAnimation::Animate(spinDuration, rotationAnimationCurve, [&](float part) {
        if (part > 0.5f && std::exchange(isHidden, false)) Show(won, slot);  // it is fast there
        TurnTo(start + way * part);
    });
    TurnTo(end);
    Sounds::Play(rewardSoundDefinition);
    rewarded = engine::Clock::Time();
    co_await rewards[slot]->Hop();
}

bool WheelOfFortuneWheel::HasRewardSounded() const {
    return engine::Clock::Time() - rewarded >= rewardSoundEffectProgressTimestamp;
}

// ---- The tower ----

void WheelOfFortuneGoalStand::Place(Object& part, Vec3 at) const {
    part.SetLayerBelow(GetObject().layer);
    part.transform.SetLocalPosition(at - Vec3(0, steps->Size().y / 2, 0));
}

void WheelOfFortuneGoalStand::Initialize(int totalSteps) {
    const float pitch = steps->Size().y / static_cast<float>(std::max(1, totalSteps));
    for (int step = 1; step <= totalSteps; ++step) {
        const float top = static_cast<float>(step) * pitch;
        auto& label = labelTemplate->Create<ui::UILabel>(&steps->GetObject());
        Place(label.GetObject(), {0, top - pitch / 2, -2});
        label.SetText(std::to_string(step));
        labels.push_back(&label);
        if (dividerElementTemplate && step < totalSteps)
            Place(dividerElementTemplate->Create(&steps->GetObject()), {0, top, -1});
    }
}

void WheelOfFortuneGoalStand::Refresh(int progress) {
    shown = progress;
    for (size_t i = 0; i < labels.size(); ++i)
        labels[i]->SetColor(static_cast<int>(i) < progress ? reached : unreached);
    progressBar->SetFillAmountVertical(static_cast<float>(progress) /
                                       static_cast<float>(std::max<size_t>(1, labels.size())));
}

Routine<> WheelOfFortuneGoalStand::AnimateProgress(int progress) {
    const auto total = static_cast<float>(std::max<size_t>(1, labels.size()));
    const float from = static_cast<float>(shown) / total, to = static_cast<float>(progress) / total;
    Sounds::Play(progressSoundDefinition);
    co_await FiberAnimation::Animate(progressAnimationDuration, progressAnimationCurve,
                                     [&](float t) { progressBar->SetFillAmountVertical(from + (to - from) * t); });
    Refresh(progress);
}

// ---- The booth ----

void WheelOfFortuneMainView::Initialize(const InventoryService& inventory, const Wheel& rules) {
    ShowPrizes(inventory, rules);
    goalStand->Initialize(rules.Steps());
    goalStand->Refresh(rules.Progress());
    for (auto* part : {&goalStand->GetObject(), goalReward->GetObject().Parent()}) part->SetActive(rules.Steps() > 0);
}

void WheelOfFortuneMainView::ShowPrizes(const InventoryService& inventory, const Wheel& rules) {
    const auto meta = rules.Meta();
    if (meta == shown || meta->Rewards.empty()) return;
    shown = meta;
    wheel->Initialize(inventory, meta->Rewards);
    goalReward->Initialize(inventory, meta->GoalReward);
}

// One of: a free turn; coins, and beside them a film, or the time until the next one; the time until the next turn.
void WheelOfFortuneMainView::Refresh(const Wheel& rules, std::optional<int> secondsToFilm) {
    const int rest = rules.SecondsOfRest();
    const auto cost = rules.Cost();
    controls->SetActive(true);
    free->SetActive(rest == 0 && cost.IsFree());
    coins->SetActive(rest == 0 && !cost.IsFree());
    film->SetActive(coins->IsActive() && secondsToFilm);
    if (secondsToFilm) {
        auto& button = *film->Get<views::AnimatedButton>();
        button.SetDisabled(*secondsToFilm > 0);
        button.SetTitle(*secondsToFilm > 0 ? L::FormatSecondsAsColumnSeparated(*secondsToFilm, "", HideHoursIfZero)
                                           : L::Get("Free"));
    }
    coins->transform.SetLocalPosition({film->IsActive() ? -122 : 0, coins->transform.LocalPosition().y, 0});
    wait->SetActive(rest > 0);
    coins->Get<views::AnimatedButton>()->SetPrice(cost.Coins());
    timeLeft->SetText(L::FormatSecondsAsColumnSeparated(rest, "", HideHoursIfZero));
    goalStand->Refresh(rules.Progress());
}

static bool AreOpen(const Object& curtains) {
    return std::ranges::none_of(curtains.FindAllBelow<engine::SkeletalAnimation>(), [](auto* one) {
        const auto opening = one->GetTracks().Current(0);
        return opening && !opening->IsCompleted();
    });
}

Routine<> WheelOfFortuneMainView::OpenCurtains() {
    Sounds::Play(curtainSoundDefinition);
    const Vec2 screen = GetObject().Get<ui::UIElement>()->Size();
    const Vec2 scale = glm::max(Vec2(1), Vec2(screen.x, screen.y / 2 - curtainsBottom) / initialSize);
    curtains->transform.SetLocalScale({scale, 1});
    curtains->transform.SetLocalPosition(
        {0, curtainsBottom + initialSize.y / 2 * scale.y, curtains->transform.LocalPosition().z});
    curtains->SetActive(true);
    while (!AreOpen(*curtains)) co_await Frame{};
    curtains->SetActive(false);
    tutorials::TutorialViewReady::OnViewReady.Raise();
    co_await wheel->Rock();
}

}  // namespace features::wheel
