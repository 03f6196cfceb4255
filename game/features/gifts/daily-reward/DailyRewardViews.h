#pragma once

// The week of gifts, and above it the way to the next milestone. The view shows what it is told and answers with its
// events; its movements run by themselves.

#include "game/economy/RewardGrid.h"
#include "game/features/gifts/daily-reward/DailyReward.h"
#include "game/ui/Modifiers.h"
#include "game/views/Tooltips.h"

namespace engine {
class ParticleSystem;
}

namespace views {
class AnimatedButton;
}

namespace features::daily_reward {

class COMPONENT() DayReward : public engine::Component {
public:
    enum class State { Waiting, Taken, Lost, Claimable };
    FIELD() Handle<ui::UILabel> dayText;
    FIELD() Handle<RewardGrid> rewardGrid;
    FIELD() Handle<engine::Template> oneOfMany;  // a thing, where a row has no room for all of them
    FIELD() Handle<Object> checkMark;
    FIELD() Handle<ui::UIWidget> crossOutMark;
    FIELD() Handle<Object> shimmer;            // behind the gift that can be taken, and today's
    FIELD() Handle<ui::UIWidget> latestFrame;  // round the one that he took last, for a moment
    FIELD() Handle<Object> decoration;         // of the large one, between two things
    FIELD() std::string usualSlot = "DaysSlot";

    void Initialize(const InventoryService& inventory, int day, const std::vector<ItemAmount>& items);
    void Show(State state, bool isToday);
    Routine<> AnimateGivingRewardsCompleted();
    Routine<> ShowAsLatest();

private:
    int day = 0;
};

// Placed along the bar, at its day.
class COMPONENT() MilestoneRewardIcon : public engine::Component {
public:
    FIELD() Handle<ui::UILabel> dayLabel;
    FIELD() Handle<ui::UISprite> rewardPresent;
    FIELD() Handle<views::RewardTooltip> rewardTooltip;
    FIELD() float shakeAmount = 9;              // degrees
    FIELD() engine::Curve claimableShakeCurve;  // in parts of that; empty: less and less

    int Day = 0;
    void Initialize(const InventoryService& inventory, const MilestoneRewardData& data);
    void PlayClaimableIdleAnimation();
    Routine<> PlayClaimAnimation();

protected:
    void Disabled() override { shaking.Terminate(); }

private:
    Fiber shaking;
};

class COMPONENT() MilestoneRewardsVisuals : public engine::Component {
public:
    FIELD() Handle<ui::UIElement> rewardIconsContainer;
    FIELD() Handle<ui::UIFillModifier> progressFill;
    FIELD() Handle<engine::ParticleSystem> progressParticles;
    FIELD() Handle<ui::UILabel> daysLabel;
    FIELD() Handle<engine::Template> rewardIcon;
    FIELD() float progressBarAnimationDelay = 1;
    FIELD() engine::Curve progressBarAnimationCurve = engine::Curve::EaseInOut(0, 0, 0.6f, 1);
    FIELD() float rewardIconWidth = 70;

    void Initialize(const InventoryService& inventory, int progress, std::vector<MilestoneRewardData> rewards);
    Routine<> SetNewProgress(int newProgress);
    Routine<> PlayClaimAnimation();

    // The part that is filled on a day, for icons so wide. It ends behind the icon that was reached and before the next.
    static float FillOf(int progress, const std::vector<int>& milestones, float iconWidth);

private:
    void SetFill(float to);
    float IconWidth() const;  // as a part of the bar
    std::vector<int> milestones;
    std::vector<Handle<MilestoneRewardIcon>> rewardIcons;
    Handle<MilestoneRewardIcon> claimableRewardIcon;
    int progress = 0;
    float fill = 0;
};

class COMPONENT() DailyRewardView : public views::UIView {
public:
    FIELD() std::vector<Handle<DayReward>> days;
    FIELD() Handle<MilestoneRewardsVisuals> milestoneRewardsVisuals;
    FIELD() Handle<Object> claimButtonContainer;
    FIELD() Handle<Object> returnButtonContainer;           // the same for who was away, and a way to the lost days
    FIELD() Handle<Object> restoreProgressButtonContainer;  // with the coins that he has
    FIELD() Handle<views::AnimatedButton> restoreProgressButton;
    FIELD() Handle<ui::UILabel> restoreProgressPriceLabel;

    Event<> OnClaimed, OnProgressRestore, OnProgressReset;
    BUTTON(OnLostDaysClicked) Event<> LostDaysClicked;

    void Initialize(const InventoryService& inventory, const DailyReward& reward);
    void ShowLostDays(Days lost, int today, const std::string& price);  // and asks what to do
    void ReadyForClaim(Days claimable, int milestoneDay, bool hasLostDays);
    void ShowTaken(Days taken);
    void PlayMilestoneClaimAnimation() { milestones.Start(milestoneRewardsVisuals->PlayClaimAnimation()); }  // 0.7 s

    HANDLER void OnClaimedClicked();
    HANDLER void OnProgressRestoredClicked() { OnProgressRestore.Raise(); }
    HANDLER void OnProgressResetClicked() { OnProgressReset.Raise(); }

protected:
    void Destroyed() override { milestones.Terminate(), tiles.Terminate(), latest.Terminate(); }

private:
    void ShowButtons(const Handle<Object>& some);      // and no others
    void ShowDays(Days some, DayReward::State state);  // those before them were taken, those after them wait
    void ShowAsLatest(int day);                        // that he has taken
    Routine<> CrossOut(Days lost, int today);
    Routine<> LightUp(Days bought);
    bool isClaimable = false;
    Fiber milestones, tiles, latest;
};

// Flies across the view now and then, each time another way: in at the side on which it stands, and out at the other.
class COMPONENT() FlyingThroughViewCurvedAnimator : public engine::Component {
public:
    FIELD() Handle<ui::UIElement> viewSize;
    FIELD() int iterations = 5;  // bends of the way
    FIELD() float duration = 7;
    FIELD() float randomWeight = 160;  // how far up or down a bend leads
    FIELD() float depth = 0;
    FIELD() bool loop = true;
    FIELD() float delayMin = 1;
    FIELD() float delayMax = 6;
    FIELD() bool flipXFromRight = true;      // looks where it flies
    FIELD(0) Handle<Object> animatedObject;  // none: the one that has this

    HANDLER void Play() { fiber.Start(Animate()); }
    HANDLER void Stop() { fiber.Terminate(); }
    std::vector<Vec2> NewWay(float direction) const;  // 1: to the right; from the middle of the view

protected:
    void Enabled() override { Play(); }
    void Disabled() override { Stop(); }

private:
    Routine<> Animate();
    Fiber fiber;
};

}  // namespace features::daily_reward
