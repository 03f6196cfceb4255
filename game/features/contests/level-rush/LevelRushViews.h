#pragma once

// The tower of pots, as it stands before a level and grows after it, and what the event promises. They show what they are given.

#include "engine/skeleton/SkeletalAnimation.h"
#include "game/economy/RewardGrid.h"
#include "game/features/contests/level-rush/LevelRush.h"
#include "game/views/TimerLabel.h"

namespace features::level_rush {

// A present that waits: a parcel for each place in the track.
class COMPONENT() PresentSprite : public engine::Component {
public:
    FIELD() Handle<ui::UISprite> picture;
    FIELD() std::vector<std::string> looks;  // the last one for all that follow
    void Show(int index) const;
    Routine<> Hop();  // it is won
};

// The tower; beside it a rod with a lantern for each present, along which a bee climbs; and the present that comes next.
class COMPONENT() LevelRushProgressDisplay : public engine::Component {
public:
    FIELD() Handle<engine::SkeletalAnimation> tower;
    FIELD() Handle<engine::SkeletalAnimation> meter;
    FIELD() Handle<engine::SkeletalAnimation> bee;
    FIELD() Handle<PresentSprite> present;
    FIELD() Handle<ui::UILabel> levelLabel;          // after how many levels it comes
    FIELD() Handle<views::RewardTooltip> inPresent;  // a tap on it
    FIELD() Handle<views::TimerWithLabel> timer;
    BUTTON(InfoClicked) Event<> InfoClicked;

    // While so many levels are won, both ends included. Without these: the fox of its row, and as many lanterns as are reached.
    struct CatAnimation {
        FIELD() int startLevel = 0, endLevel = 0;
        FIELD() std::string fadeIn, idle, fadeOut;
    };
    struct MeterAnimation {
        FIELD() int startLevel = 0, endLevel = 0;
        FIELD() std::string animation;
    };
    FIELD() std::vector<CatAnimation> catAnimations;
    FIELD() std::vector<MeterAnimation> meterAnimations;
    FIELD() std::string cursorAnimationName = "Climb";
    FIELD() engine::Curve cursorAnimation = engine::Curve::EaseInOut();
    FIELD() float animationTimeScale = 1;  // of all that moves as the tower grows

    struct Standing {
        int levelsWon = 0;
        std::vector<int> presents;  // the levels at which they wait
        int CountReached() const;
        float Height() const;  // of the bee, from 0 to 1
    };
    void Show(const Standing& now);
    void ShowPresent(int index, int level, const std::vector<views::RewardTooltip::Item>& items);
    Routine<> Grow(Standing now);  // from one level less

private:
    CatAnimation CatAt(int levelsWon) const;
    std::string MeterAt(const Standing& now) const;
    void SetSpeed(float speed);
    void ShowBee(float height);
};

class COMPONENT() LevelRushRewardRow : public engine::Component {
public:
    FIELD() Handle<ui::UILabel> level;
    FIELD() Handle<PresentSprite> present;
    FIELD() Handle<economy::RewardGrid> items;
    FIELD() Handle<Object> taken;  // a tick
};

class COMPONENT() LevelRushInfoView : public views::UIView {
public:
    FIELD() std::vector<Handle<LevelRushRewardRow>> rewardLayouts;
    FIELD() Handle<views::TimerWithLabel> timer;
    HANDLER void Dismiss() { Close(); }

    void Initialize(const InventoryService& inventory, const LevelRewards& rewards, int countTaken);
};

// The time is up: what has become of the tower.
class COMPONENT() LevelRushEndedView : public views::UIView {
public:
    FIELD() Handle<engine::SkeletalAnimation> tower;
    HANDLER void Dismiss() { Close(); }
    void Initialize(int pots);
};

}  // namespace features::level_rush
