#pragma once

// What the tower could still tell in windows of its own: that it begins, waits, is done or over; what is in a present; and the
// present that opens when it is taken. The presents of today come through the rewards' own window (game/rewards).
//
//     view.Initialize(LevelRushStartView::Type::Reminder);
//     On plays{view.PlayButtonClicked, [this] { Play(); }};

#include "game/features/contests/level-rush/LevelRush.h"
#include "game/ui/Names.h"
#include "game/views/Chests.h"

namespace features::level_rush {

class COMPONENT() LevelRushStartView : public views::UIView {
public:
    enum class Type { Start = 0, Reminder = 1, Completed = 2, Expired = 3 };
    struct TextSetup {
        FIELD() Type type = Type::Start;
        FIELD() std::string description1, description2, button;
    };
    FIELD() std::vector<TextSetup> textSetups;  // a type without one keeps what the template says
    FIELD() Handle<ui::UILabel> description1Label, description2Label, buttonLabel;
    FIELD(0) Handle<ui::UILabel> expiredLabel;
    Event<> PlayButtonClicked;
    HANDLER void PlayClicked();
    HANDLER void Dismiss() { Close(0); }

    void Initialize(Type type);
};

class COMPONENT() LevelRushPresentInfoView : public views::UIView {
public:
    LevelReward Reward;
    int RewardIndex = 0;
    HANDLER void Dismiss() { Close(0); }

    void Initialize(LevelReward reward, int rewardIndex);
};

class COMPONENT() LevelRushRewardView : public views::UIView {
public:
    FIELD(0) Handle<views::ChestVisual> present;
    FIELD() float presentOpeningTime = 0.6f;  // until what is in it is given
    LevelReward Reward;
    int RewardIndex = 0;
    Event<> ClaimClicked;
    HANDLER void Claim() { claiming.Start(Open()); }
    HANDLER void Dismiss() { Close(0); }

    void Initialize(LevelReward reward, int rewardIndex);

protected:
    void Disabled() override { claiming.Terminate(); }

private:
    Routine<> Open();
    Fiber claiming;
};

}  // namespace features::level_rush
