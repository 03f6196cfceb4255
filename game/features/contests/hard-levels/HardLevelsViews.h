#pragma once

// The pop-ups of the trail, and the trail itself before and after a level. They show what they are given.

#include "game/features/contests/hard-levels/HardLevels.h"
#include "game/features/contests/level-rush/LevelRushViews.h"

namespace engine {
class ParticleSystem;
}

namespace features::hard_levels {

using level_rush::PresentSprite;

class HardLevelsProgressDisplay;

class COMPONENT() HardLevelsView : public views::UIView {
public:
    FIELD(0) Handle<views::TimerWithLabel> timer;
    FIELD(0) Handle<ui::UILabel> words;                // at its end
    FIELD(0) Handle<HardLevelsProgressDisplay> trail;  // how far he has come
    FIELD(0) Handle<Object> presents;                  // all that he has won
    BUTTON(OkButtonClicked) Event<> okButtonClicked;
    BUTTON(DismissClicked) Event<> dismissClicked;
    void ShowPresents(int count) const;
};

// The invitation.
class COMPONENT() HardLevelsStartView : public HardLevelsView {
public:
    FIELD() std::string mainText = "Join the event to play {0} hard levels and get awesome rewards! Are you ready?";
    FIELD() Handle<ui::UILabel> mainLabel;
    void Initialize(int levels);
};

// What it means for the next level.
class COMPONENT() HardLevelsConfirmView : public HardLevelsView {
public:
    FIELD() Handle<ui::UILabel> moves;
    FIELD() Handle<ui::UILabel> hardMoves;
    void Initialize(int usual, int hard);
};

class COMPONENT() HardLevelsRewardIndicator : public engine::Component {
public:
    FIELD() Handle<PresentSprite> presentSprite;
    FIELD() Handle<ui::UILabel> levelLabel;
    FIELD() Handle<views::RewardTooltip> rewardTooltip;  // a tap on it
};

// A hedgehog drives towards the chest, and the presents at the road come nearer.
class COMPONENT() HardLevelsProgressDisplay : public engine::Component {
public:
    FIELD() Handle<engine::SkeletalAnimation> road;
    FIELD() Handle<ui::UILabel> currentProgressLabel;
    FIELD() std::vector<Handle<HardLevelsRewardIndicator>> rewardPivots;  // the nearest one first
    FIELD() float roadBegins = -70;                                       // where a present is reached
    FIELD() float roadEnds = 128;                                         // at the chest
    FIELD() Handle<ui::UILabel> lastLevelLabel;
    FIELD() Handle<views::RewardTooltip> finalChestTooltip;
    FIELD(0) Handle<views::HideableTooltip> scoreTutorialTooltip;  // "Your progress"
    FIELD() float tutorialTooltipsDelay = 1;
    FIELD() float tutorialTooltipShowTime = 1.25f;
    FIELD() bool enableTooltips = true;  // of the presents and the chest
    FIELD() std::string idleAnimation = "Idle";
    FIELD() std::string trafficLightsAnimation = "Lights";  // before the first level
    FIELD() std::string breaksAnimation = "Brakes";         // the latest one was lost
    FIELD() std::string accelerateAnimation = "Accelerate", chestOpenAnimation = "ChestOpen";
    FIELD() float delayBeforeStartingAnimation = 0;  // of the latter two

    void Show(const InventoryService& inventory, const LevelRewards& rewards, int levelsWon);
    void Begin() { Play(trafficLightsAnimation); }
    void Brake() { Play(breaksAnimation); }
    void Explain() { tutorial.Start(SayWhatIsWhat()); }
    Routine<> Drive();  // one level further

protected:
    void Destroyed() override { tutorial.Terminate(); }

private:
    void Play(const std::string& once);
    void PlaceAt(float levelsWon);  // 2.5: half a level further
    Routine<> SayWhatIsWhat();
    int levelsWon = 0, lastLevel = 0;
    std::vector<int> nextLevels;  // at which the presents at the road come
    Fiber tutorial;
};

// The crowned chest at the end of the trail.
class COMPONENT() HardLevelsVisualGift : public engine::Component, public IVisualGift {
public:
    FIELD() Handle<Object> rewardPresentPivot;
    FIELD() Handle<Object> glowsParent;
    FIELD() Handle<engine::SkeletalAnimation> rewardPresent;
    FIELD() Handle<engine::ParticleSystem> sparklesChestOpened;
    FIELD() engine::Curve scaleCurve;
    FIELD() engine::Curve scaleOutCurve = engine::Curve::EaseInOut();
    FIELD() std::string idleAnimation = "Idle", openAnimation = "Open", openIdleAnimation = "OpenIdle";
    HANDLER void Clicked() { Click.Raise(); }

    void Init(int) override;
    Routine<> Appear() override;
    Routine<> AnimateOpen() override;
    Routine<> Disappear() override;
    Object& GetSceneObject() override { return GetObject(); }
};

}  // namespace features::hard_levels
