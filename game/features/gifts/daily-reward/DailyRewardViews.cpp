/*
 * Shows a row of day tiles with their gifts, a bar with milestone icons, and an object that flies
 * across the view. The view turns a range of days into one state for each tile, and the tile takes
 * its look from that state. After Initialize it shows either the lost days with an offer to
 * restore them, or the days that can be claimed; a claim is passed on only once ReadyForClaim has
 * run. The view runs its movements in three fibers, for the bar, the tiles and the frame round the
 * latest tile. The bar remembers its fill and its day, and moves on from there.
 */
#include "game/features/gifts/daily-reward/DailyRewardViews.h"

#include "engine/base/Collections.h"
#include "engine/base/Random.h"
#include "engine/particles/ParticleSystem.h"
#include "game/audio/Sounds.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Localization.h"
#include "game/rewards/RewardShow.h"
#include "game/ui/Label.h"
#include "game/views/Buttons.h"
#include "game/views/Splines.h"

namespace features::daily_reward {

// ---- A day ----

void DayReward::Initialize(const InventoryService& inventory, int number, const std::vector<ItemAmount>& items) {
    day = number;
    constexpr float leastWidth = 70;  // of one, to be read
    auto& area = *rewardGrid->itemArea;
    const int count = static_cast<int>(items.size());
    // Three things need 3 * 70 = 210, so an area 200 wide gets rows and one 210 wide does not.
    const bool needRows = area.Element().Size().x < leastWidth * static_cast<float>(count);
    if (needRows) {
        // Rounded up, so that two rows hold everything: 3 things make 2 columns, 5 make 3.
        area.numColums = (count + 1) / 2;
        rewardGrid->rewardItemTemplate = oneOfMany;
    }
    rewardGrid->Promise(inventory, rewards::GetSortedRewards(items), !needRows);
    if (decoration) decoration->SetActive(items.size() == 2);
    Show(State::Waiting, false);
}

// Sets sprite, depth, scale and marks anew on each call, so a tile can pass from any state to any
// other. It only switches the cross on or off; its alpha and scale stay as the last movement left
// them. It also hides the latest frame, so ShowAsLatest has to come after it.
void DayReward::Show(State state, bool isToday) {
    const bool isTaken = state == State::Taken, isClaimable = state == State::Claimable;
    dayText->SetText(isToday ? L::Get("Today") : L::Format("Day {0}", day));
    GetObject().Get<ui::UISprite>()->SetSprite(isTaken ? "DaysSlotGray" : isClaimable ? "DaysSlotToday" : usualSlot);
    const Vec3 place = GetTransform().LocalPosition();
    GetTransform().SetLocalPosition({Vec2(place), isClaimable ? -6 : -2});  // over the others, with its glow
    GetTransform().SetLocalScale(isClaimable ? 1.08f : 1);
    checkMark->SetActive(isTaken);
    crossOutMark->GetObject().SetActive(state == State::Lost);
    shimmer->SetActive(isClaimable || isToday);
    latestFrame->GetObject().SetActive(false);
    for (auto& slot : rewardGrid->GetSlotItems()) slot.RewardItem->icon->SetAlpha(isTaken ? 0.65f : 1);
}

Routine<> DayReward::AnimateGivingRewardsCompleted() {
    Show(State::Taken, false);
    audio::Sounds::Play("Gathered");
    auto* fill = checkMark->Get<ui::UIFillModifier>();
    co_await FiberAnimation::Animate(0.4f, [fill = Handle(fill)](float t) {
        if (fill) fill->SetFillAmount(t);
    });
}

Routine<> DayReward::ShowAsLatest() {
    latestFrame->GetObject().SetActive(true);
    latestFrame->SetAlpha(1);
    co_await Wait{1.5f};
    co_await FiberAnimation::Animate(0.3f, [frame = latestFrame](float t) {
        if (frame) frame->SetAlpha(1 - t);
    });
    if (latestFrame) latestFrame->GetObject().SetActive(false);
}

// ---- Milestones ----

void MilestoneRewardIcon::Initialize(const InventoryService& inventory, const MilestoneRewardData& data) {
    static constexpr std::array sprites{"GiftBronze", "GiftSilver", "GiftGold", "GiftDiamond"};
    Day = data.Day;
    dayLabel->SetText(std::to_string(Day));
    const auto tier = static_cast<size_t>(data.RewardTier);
    // A tier outside the list, also a negative one, which the cast makes huge, gets the sprite at
    // index 2, GiftGold.
    rewardPresent->SetSprite(sprites[tier < sprites.size() ? tier : 2]);
    const auto items = economy::TooltipItems(inventory, rewards::GetSortedRewards(data.Rewards));
    rewardTooltip->GetObject().SetActive(!items.empty());
    if (!items.empty()) rewardTooltip->Initialize(items);
}

void MilestoneRewardIcon::PlayClaimableIdleAnimation() {
    // Runs without end until PlayClaimAnimation or Disabled terminates it. The lambda takes itself
    // by value, so its copy, with the captured pointer, lives in the coroutine; the lambda itself
    // is gone after this statement.
    shaking.Start([this](this auto) -> Routine<> {
        for (;;)
            co_await FiberAnimation::Animate(1, [this](float t) {
                // Two full swings that fade to nothing: at t = 1/8 the sine is 1 and the rest
                // 0.875, which makes 7.9 degrees for a shakeAmount of 9.
                const float dying = std::sin(4 * t * std::numbers::pi_v<float>) * (1 - t);
                const float swing = FiberAnimation::EvaluateNormalized(claimableShakeCurve, t, dying);
                rewardPresent->GetTransform().SetLocalAngles({0, 0, shakeAmount * swing});
            });
    }());
}

Routine<> MilestoneRewardIcon::PlayClaimAnimation() {
    // Otherwise the shaking would go on turning the present while it grows and fades.
    shaking.Terminate();
    audio::Sounds::Play("Chest");
    co_await FiberAnimation::Animate(0.7f, [this](float t) {
        rewardPresent->SetAlpha(1 - t);
        rewardPresent->GetTransform().SetLocalScale(1 + 2 * t);
    });
}

// Starts from progress / total and shifts it by up to half an icon. With milestones 7, 14 and 28
// and an icon width of 0.1, day 7 gives 0.25 + 0.05 = 0.3, just behind its icon. Day 13 gives
// 0.464 - 0.036 = 0.429, still before the icon at 0.5.
float MilestoneRewardsVisuals::FillOf(int progress, const std::vector<int>& milestones, float iconWidth) {
    int last = 0, total = 0;
    for (const int day : milestones) {
        if (day <= progress) last = std::max(last, day);
        total = std::max(total, day);
    }
    if (total == 0) return 0;
    int next = total;
    for (const int day : milestones)
        if (day > progress) next = std::min(next, day);
    // Slides from half an icon behind the last milestone to half an icon before the next. The two
    // are equal only when the final milestone is reached, and then there is nothing to divide by.
    float beyond = next == last ? 0.5f : 0.5f - static_cast<float>(progress - last) / static_cast<float>(next - last);
    // Before the first milestone there is no icon to come out from behind, so the bar may be held
    // back but not pushed on: day 0 stays at 0.
    if (last == 0) beyond = std::min(beyond, 0.f);
    return std::clamp(static_cast<float>(progress) / static_cast<float>(total) + beyond * iconWidth, 0.f, 1.f);
}

float MilestoneRewardsVisuals::IconWidth() const { return rewardIconWidth / rewardIconsContainer->Size().x; }

// Adds to milestones and rewardIcons without clearing them, so it counts on being called once. It
// sets the bar at once, without movement; later days go through SetNewProgress.
void MilestoneRewardsVisuals::Initialize(const InventoryService& inventory, int day,
                                         std::vector<MilestoneRewardData> rewards) {
    std::erase_if(rewards, [](auto& reward) { return reward.Day < 1; });  // no day leads there
    progress = day;
    for (auto& reward : rewards) milestones.push_back(reward.Day);
    const int total = milestones.empty() ? 1 : std::ranges::max(milestones);
    const float width = rewardIconsContainer->Size().x;
    for (auto& reward : rewards) {
        auto& icon = rewardIcon->Create<MilestoneRewardIcon>(&rewardIconsContainer->GetObject());
        icon.GetObject().SetLayerBelow(GetObject().layer);
        // Positions count from the middle: in a container 700 wide, day 7 of 28 stands at 700 *
        // (0.25 - 0.5) = -175, and the final milestone at the right end.
        icon.GetTransform().SetLocalPosition(
            {width * (static_cast<float>(reward.Day) / static_cast<float>(total) - 0.5f), 0, -2});
        icon.Initialize(inventory, reward);
        rewardIcons.push_back(&icon);
    }
    daysLabel->SetText(std::to_string(progress));
    SetFill(FillOf(progress, milestones, IconWidth()));
}

void MilestoneRewardsVisuals::SetFill(float to) {
    fill = to;
    progressFill->SetFillAmount(fill);
    const float width = ui::GetElementSize(progressFill->GetObject()).x;
    // Keeps the particles at the end of the filled part: a fill of 0.3 on a width of 700 puts them
    // at -140.
    progressParticles->GetTransform().SetLocalPosition({(fill - 0.5f) * width, 0, -2});
}

Routine<> MilestoneRewardsVisuals::SetNewProgress(int newProgress) {
    if (newProgress == progress) co_return;  // he has looked at what he missed, and comes back
    co_await Wait{progressBarAnimationDelay};
    // Begins at the fill that is shown, so the bar does not jump.
    const float from = fill;
    float to = FillOf(newProgress, milestones, IconWidth());
    // FillOf ends half an icon behind a milestone that was reached; a whole icon less ends half an
    // icon before it. On day 7 of the example there, 0.3 becomes 0.2, the left edge of the icon at
    // 0.25.
    if (Contains(milestones, newProgress)) to -= IconWidth();  // does not hide it yet
    progressParticles->GetObject().SetActive(true);
    progressParticles->Play();
    co_await FiberAnimation::Animate(0, progressBarAnimationCurve,
                                     [this, from, to](float t) { SetFill(from + (to - from) * t); });
    daysLabel->SetText(std::to_string(newProgress));
    for (auto& icon : rewardIcons) {
        // Only icons passed by this step shake: from day 6 to 7 that is the icon of day 7, not
        // those reached earlier.
        if (icon->Day <= progress || icon->Day > newProgress) continue;
        claimableRewardIcon = icon;
        icon->PlayClaimableIdleAnimation();
    }
    // Set last, because the loop above compares with the old day.
    progress = newProgress;
}

Routine<> MilestoneRewardsVisuals::PlayClaimAnimation() {
    // Without a newly reached milestone there is no icon, and the routine ends at once.
    if (claimableRewardIcon) co_await claimableRewardIcon->PlayClaimAnimation();
}

// ---- The view ----

void DailyRewardView::Initialize(const InventoryService& inventory, const DailyReward& reward) {
    // The tile at index 0 is day 1. Tiles beyond the number of days are hidden and not
    // initialized.
    const int count = reward.NumberOfDays();
    for (int day = 1; day <= static_cast<int>(days.size()); ++day) {
        auto& tile = *days[static_cast<size_t>(day - 1)];
        tile.GetObject().SetActive(day <= count);
        if (day <= count) tile.Initialize(inventory, day, reward.GiftOf(day));
    }
    milestoneRewardsVisuals->Initialize(inventory, reward.MilestoneDay(), reward.config->MilestoneRewards);
    // The button can be seen from here on, but a click does nothing until ReadyForClaim sets
    // isClaimable.
    ShowButtons(claimButtonContainer);
}

void DailyRewardView::ShowButtons(const Handle<Object>& some) {
    for (auto* container : {&claimButtonContainer, &returnButtonContainer, &restoreProgressButtonContainer})
        (*container)->SetActive(container->Get() == some.Get());
}

// For days 3 to 5 and Claimable, tiles 1 and 2 are taken, 3 to 5 claimable and the others wait.
// Only day 5 is called today, and only in the Claimable state.
void DailyRewardView::ShowDays(Days some, DayReward::State state) {
    using enum DayReward::State;
    for (int day = 1; day <= static_cast<int>(days.size()); ++day)
        days[static_cast<size_t>(day - 1)]->Show(day < some.first   ? Taken
                                                 : day <= some.last ? state
                                                                    : Waiting,
                                                 state == Claimable && day == some.last);
}

void DailyRewardView::ShowLostDays(Days lost, int today, const std::string& price) {
    // A claim click is ignored while the lost days are on offer.
    isClaimable = false;
    ShowButtons(restoreProgressButtonContainer);
    // With lost days 3 to 5, today = 5 gives 4 - 3 + 1 = 2 missed, and today = 6 gives 3.
    const int missed = std::min(lost.last, today - 1) - lost.first + 1;  // today's is not lost yet
    restoreProgressButton->SetTitle(missed == 1 ? L::Get("Get it back") : L::Get("Get them back"));
    restoreProgressPriceLabel->SetText(price);
    // The lost days wait at first, so that CrossOut can strike them one by one. This must come
    // before ShowAsLatest, as Show hides the frame.
    ShowDays(lost, DayReward::State::Waiting);
    ShowAsLatest(lost.first - 1);
    tiles.Start(CrossOut(lost, today));
}

// Day 0, which comes up when the range begins with day 1, has no tile and is passed over, like a
// day beyond the last tile.
void DailyRewardView::ShowAsLatest(int day) {
    if (day > 0 && day <= static_cast<int>(days.size()))
        latest.Start(days[static_cast<size_t>(day - 1)]->ShowAsLatest());
}

Routine<> DailyRewardView::CrossOut(Days lost, int today) {
    co_await Wait{0.6f};
    // Each cross fades in while it shrinks from double size, and the next day waits for it.
    // Today's tile is only labelled, and ends the loop.
    for (int day = lost.first; day <= lost.last && day <= static_cast<int>(days.size()); ++day) {
        auto& tile = *days[static_cast<size_t>(day - 1)];
        tile.Show(day == today ? DayReward::State::Waiting : DayReward::State::Lost, day == today);
        if (day == today) break;
        audio::Sounds::Play("Twig");
        co_await FiberAnimation::Animate(0.2f, [cross = tile.crossOutMark](float t) {
            cross->SetAlpha(t);
            cross->GetTransform().SetLocalScale(2 - t);
        });
    }
}

void DailyRewardView::ReadyForClaim(Days claimable, int milestoneDay, bool hasLostDays) {
    // A crossing out that still runs would mark tiles as lost again after they have been shown as
    // claimable.
    tiles.Terminate();
    ShowButtons(hasLostDays ? returnButtonContainer : claimButtonContainer);
    isClaimable = true;
    const auto index = static_cast<size_t>(claimable.first - 1);
    // Has to be read before ShowDays, which hides the crosses. If the first cross has not appeared
    // yet, there is nothing to fade and the days are shown directly. A first day of 0 wraps to a
    // huge index and fails the size check.
    const bool wasLost = index < days.size() && days[index]->crossOutMark->GetObject().IsActive();
    if (wasLost && !hasLostDays) {  // he has bought them back; who lets them be sees a new week
        tiles.Start(LightUp(claimable));
    } else {
        ShowDays(claimable, DayReward::State::Claimable);
        ShowAsLatest(claimable.first - 1);
    }
    milestones.Start(milestoneRewardsVisuals->SetNewProgress(milestoneDay));
}

// They are his again: the crosses go together, and then one day after the other shines.
Routine<> DailyRewardView::LightUp(Days bought) {
    constexpr float seconds = 0.3f;
    // The range may reach beyond the tiles, and both loops index them.
    const auto last = std::min(bought.last, static_cast<int>(days.size()));
    co_await FiberAnimation::Animate(seconds, [this, bought, last](float t) {
        for (int day = bought.first; day <= last; ++day)
            days[static_cast<size_t>(day - 1)]->crossOutMark->SetAlpha(1 - t);
    });
    // Show switches off each cross, by now faded, as its tile lights up. Three days take 0.3
    // seconds for the crosses and 0.3 for each tile, about 1.2 in all.
    for (int day = bought.first; day <= last; ++day) {
        days[static_cast<size_t>(day - 1)]->Show(DayReward::State::Claimable, day == bought.last);
        co_await Wait{seconds};
    }
}

// Then there is nothing left to take. His buttons still hear the back key, which would reach the map otherwise.
void DailyRewardView::OnClaimedClicked() {
    // Clears the flag as it reads it, so a second click raises no second event; ReadyForClaim sets
    // it again.
    if (!std::exchange(isClaimable, false)) return;
    for (auto* button : GetObject().FindAllBelow<views::AnimatedButton>()) button->SetGrayed(true);
    OnClaimed.Raise();
}

// All the tiles are checked off at the same time, in the fiber that CrossOut and LightUp use too.
void DailyRewardView::ShowTaken(Days taken) {
    std::vector<Routine<>> checks;
    for (int day = taken.first; day <= taken.last && day <= static_cast<int>(days.size()); ++day)
        checks.push_back(days[static_cast<size_t>(day - 1)]->AnimateGivingRewardsCompleted());
    tiles.Start(FiberHelper::RunParallel(std::move(checks)));
}

// ---- A guest ----

std::vector<Vec2> FlyingThroughViewCurvedAnimator::NewWay(float direction) const {
    // The way goes on so far past the edge, in units of the view.
    constexpr float beyond = 100;
    const Vec2 size = viewSize->Size();
    const float top = size.y / 2;
    float y = engine::GlobalRandom::Float(-top, top);
    std::vector<Vec2> points{{-direction * size.x / 2, y}};
    for (int i = 1; i <= iterations; ++i) {
        // The clamp below sets y to exactly top or -top, so this finds each point that was stopped
        // there. In a view 600 high, a point at 300 then goes down by up to 240.
        const bool isAtEdge = std::abs(y) >= top;  // from there it turns back
        const float change = isAtEdge ? -std::copysign(engine::GlobalRandom::Float(0, 0.4f * size.y), y)
                                      : engine::GlobalRandom::Float(-randomWeight, randomWeight);
        y = std::clamp(y + change, -top, top);
        // Even steps from side to side: with a width of 1000 and 5 iterations, x goes from -500 by
        // 200 to 500, and the last point lies at 600.
        points.emplace_back(direction * size.x * (static_cast<float>(i) / static_cast<float>(iterations) - 0.5f), y);
    }
    // With no iterations the way has just two points, the start and one that is 100 from the
    // middle.
    points.push_back((iterations < 1 ? Vec2(0) : points.back()) + Vec2(direction * beyond, 0));
    return points;
}

Routine<> FlyingThroughViewCurvedAnimator::Animate() {
    do {
        co_await Wait{engine::GlobalRandom::Float(delayMin, delayMax)};
        // Each flight ends on the far side, so the next one comes back. If animatedObject is
        // another object, this one does not move with it, and its own place decides the direction.
        const float direction = GetTransform().LocalPosition().x < 0 ? 1 : -1;
        const Vec3 scale = GetTransform().LocalScale();
        // The sign comes from the direction and only the size from the old scale, so repeated
        // flights do not flip it back and forth.
        if (flipXFromRight) GetTransform().SetLocalScale({direction * std::abs(scale.x), scale.y, scale.z});
        views::Spline2 way(NewWay(direction));
        const Handle<Object> flying = animatedObject ? animatedObject : Handle<Object>(&GetObject());
        // The references to way and flying hold because both live in this coroutine, which waits
        // here until the flight is over.
        co_await FiberAnimation::Animate(duration, [&](float t) {
            if (flying) flying->transform.SetLocalPosition({way.GetLinearPosition(t * way.RealLength()), depth});
        });
    } while (loop);
}

}  // namespace features::daily_reward
