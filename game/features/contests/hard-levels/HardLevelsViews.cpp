/*
 * Fills the pop-ups of the trail with numbers, and moves the road with its presents and the chest
 * at the end. On the road Show comes first: it sets levelsWon, lastLevel and nextLevels, from
 * which PlaceAt, Drive and the bubbles work. Drive then goes on by one level, and a tutorial fiber
 * runs SayWhatIsWhat. The chest goes through Init, Appear, AnimateOpen and Disappear in this
 * order.
 */
#include "game/features/contests/hard-levels/HardLevelsViews.h"

#include "engine/base/Clock.h"
#include "engine/particles/ParticleSystem.h"
#include "game/audio/Sounds.h"
#include "game/foundation/FiberAnimation.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "game/ui/UICamera.h"
#include "game/views/Fading.h"
#include "game/views/ViewManager.h"

namespace features::hard_levels {

// Adds one child for each present below `presents`, and a count of 0 adds none. Children from an
// earlier call stay, so it is meant for one call per view. The last present is the chest: of 2,
// number 0 keeps its own picture and number 1 gets the open chest.
void HardLevelsView::ShowPresents(int count) const {
    for (int i = 0; i < count; ++i) {
        const auto& present = Create<PresentSprite>("HardLevels/Rewards/HardLevelsTakenPresent", presents.Get());
        present.Show(i);
        if (i == count - 1) present.picture->SetSprite("ChestGoldOpen");
    }
}

void HardLevelsStartView::Initialize(int levels) { mainLabel->SetText(L::Format(mainText, levels)); }

void HardLevelsConfirmView::Initialize(int usual, int hard) {
    moves->SetText(std::to_string(usual));
    hardMoves->SetText(std::to_string(hard));
}

// ---- The trail ----

void HardLevelsProgressDisplay::Show(const InventoryService& inventory, const LevelRewards& rewards, int won) {
    const LevelReward& last = rewards.back();
    lastLevel = last.LevelIndex;
    levelsWon = std::clamp(won, 0, lastLevel);
    currentProgressLabel->SetText(std::to_string(levelsWon));
    lastLevelLabel->SetText(std::to_string(lastLevel));
    if (enableTooltips) finalChestTooltip->Initialize(TooltipItems(inventory, last.Items));
    nextLevels.clear();
    auto index =
        static_cast<size_t>(std::ranges::count_if(rewards, [this](auto& one) { return one.LevelIndex <= levelsWon; }));
    for (auto& indicator : rewardPivots) {
        const bool isThere = index + 1 < rewards.size();  // the last one is the chest
        indicator->GetObject().SetActive(isThere);
        if (!isThere) continue;
        indicator->presentSprite->Show(static_cast<int>(index));
        indicator->levelLabel->SetText(std::to_string(rewards[index].LevelIndex));
        if (enableTooltips) indicator->rewardTooltip->Initialize(TooltipItems(inventory, rewards[index].Items));
        nextLevels.push_back(rewards[index++].LevelIndex);
    }
    PlaceAt(static_cast<float>(levelsWon));
    road->GetTracks().Set(0, idleAnimation, true);
}

void HardLevelsProgressDisplay::PlaceAt(float won) {
    // At least 1, so that nothing is divided by zero once all levels are won.
    const float left = std::max(static_cast<float>(lastLevel) - won, 1.f);
    for (size_t i = 0; i < nextLevels.size(); ++i) {
        auto& transform = rewardPivots[i]->GetTransform();
        // The way to a present is measured against the way to the chest. With the chest at 5, a
        // present at 3 and one level won it is 2 / 4, so x is -70 + 198 * 0.5 = 29 with the
        // default ends. After another win it is 1 / 3 and x is -4. A present that was reached
        // stays at roadBegins.
        const float way = std::max(static_cast<float>(nextLevels[i]) - won, 0.f) / left;
        Vec3 place = transform.LocalPosition();
        place.x = roadBegins + (roadEnds - roadBegins) * way;
        transform.SetLocalPosition(place);
    }
}

void HardLevelsProgressDisplay::Play(const std::string& once) {
    road->GetTracks().Set(0, once, false);
    road->GetTracks().Add(0, idleAnimation, true);
}

// Others may have something to say before each bubble, such as who has a new booster: then it waits, and they can be
// answered.
Routine<> HardLevelsProgressDisplay::SayWhatIsWhat() {
    const auto isCovered = [view = GetObject().FindAbove<views::UIView>()] {
        const auto* top = views::UIViewManager::Instance()->GetTopLayerView();
        return view && top != view;
    };
    const std::array<views::HideableTooltip*, 2> bubbles{
        scoreTutorialTooltip.Get(),
        enableTooltips && !nextLevels.empty() ? rewardPivots.front()->rewardTooltip.Get() : nullptr};
    // Held while a bubble is counted down and shown, released while another view is on top. It
    // also ends with the routine, so terminating the tutorial gives the input back.
    std::optional<ui::InputLock> untilAllIsSaid;
    float untilNext = tutorialTooltipsDelay;
    for (auto* bubble : bubbles) {
        if (!bubble) continue;
        // After the first bubble the time is already used up, so the second follows at once. If a
        // view covers the trail in between, the full delay starts anew when that view has gone.
        for (; isCovered() || untilNext > 0; untilNext -= engine::Clock::FrameTime()) {
            if (isCovered())
                untilAllIsSaid.reset(), untilNext = tutorialTooltipsDelay;
            else if (!untilAllIsSaid)
                untilAllIsSaid.emplace();
            co_await Frame{};
        }
        bubble->ShowForDuration(tutorialTooltipShowTime);
        co_await Wait{tutorialTooltipShowTime + 2 * bubble->tooltipTime};
    }
}

Routine<> HardLevelsProgressDisplay::Drive() {
    constexpr float faster = 1.4f, untilItMoves = 0.25f, move = 0.5f;  // a result has no more than a second and a half
    const int before = levelsWon++;
    const bool isLast = levelsWon == lastLevel;
    // The display can be destroyed during a wait, so what runs after one asks this handle before
    // it touches a member.
    const Handle<HardLevelsProgressDisplay> self = this;
    const auto arrive = [self] {
        if (!self) return;
        self->PlaceAt(static_cast<float>(self->levelsWon));
        self->currentProgressLabel->SetText(std::to_string(self->levelsWon));
    };
    // Also runs when the routine is cut short or finds no animation: the road and the label then
    // still show the new level.
    OnExit end(arrive);
    const Fiber appearing(views::PopIn(&GetObject()));
    if (delayBeforeStartingAnimation > 0) co_await Wait{delayBeforeStartingAnimation};
    if (!self) co_return;
    const auto drive = road->GetTracks().Set(0, isLast ? chestOpenAnimation : accelerateAnimation, false);
    if (!drive) co_return;
    drive->timeScale = faster;
    audio::Sounds::Play(isLast ? "Chest" : "Squeak");
    if (!isLast) road->GetTracks().Add(0, idleAnimation, true);
    co_await Wait{untilItMoves};
    co_await FiberAnimation::Animate(move, engine::Curve::EaseInOut(), [self, before](float part) {
        if (self) self->PlaceAt(static_cast<float>(before) + part);
    });
    arrive();
    // If the level just won has a present, that one hops. Otherwise the rest of the animation is
    // waited for: one of 2.1 seconds takes 1.5 at this speed, of which 0.75 are gone, so 0.75
    // remain.
    if (self && !self->nextLevels.empty() && self->nextLevels.front() == self->levelsWon)
        co_await self->rewardPivots.front()->presentSprite->Hop();
    else
        co_await Wait{drive->Duration() / faster - untilItMoves - move};
}

// ---- The chest ----

void HardLevelsVisualGift::Init(int) {
    rewardPresent->GetTracks().Set(0, idleAnimation, true);
    glowsParent->SetActive(false);
    GetObject().SetActive(false);
}

Routine<> HardLevelsVisualGift::Appear() {
    GetObject().SetActive(true);
    co_await FiberAnimation::ScaleTransform(rewardPresentPivot, Vec3(0), Vec3(1), scaleCurve, 0.4f);
}

Routine<> HardLevelsVisualGift::AnimateOpen() {
    audio::Sounds::Play("Chest");
    const auto opening = rewardPresent->GetTracks().Set(0, openAnimation, false);
    // Queued behind the opening, so that the chest stays open until Disappear.
    rewardPresent->GetTracks().Add(0, openIdleAnimation, true);
    sparklesChestOpened->Play();
    glowsParent->SetActive(true);
    co_await FiberAnimation::ScaleTransform(glowsParent, Vec3(0), Vec3(1), scaleCurve, 0.4f);
    // The glow has taken 0.4 seconds of the opening already: one of 1 second leaves 0.6 to wait.
    // Without an animation there is nothing to wait for.
    co_await Wait{opening ? opening->Duration() - 0.4f : 0};
}

Routine<> HardLevelsVisualGift::Disappear() {
    sparklesChestOpened->Stop();
    sparklesChestOpened->Clear();  // else they stay in the air where it was
    co_await FiberAnimation::ScaleTransform(rewardPresentPivot, Vec3(1), Vec3(0), scaleOutCurve, 0.25f);
    GetObject().SetActive(false);
}

}  // namespace features::hard_levels
