#pragma once

// What the player sees of his streak. All is filled once, with what it is given.

#include "game/economy/RewardGrid.h"
#include "game/views/View.h"

namespace features::win_streak {

using namespace economy;

// Below the start of a level: a ring for each tier, green once it is reached.
class COMPONENT() WinStreakProgressWidget : public engine::Component {
public:
    struct Tier {
        FIELD() Handle<ui::UISprite> ring;
        FIELD() Handle<ui::UISprite> item;
    };
    FIELD() Handle<Object> streak;
    FIELD() Handle<ui::UILabel> currentStreakText;
    FIELD() std::vector<Tier> tiers;
    FIELD() Handle<Object> locked;
    FIELD() Handle<ui::UILabel> lockedText;
    FIELD() std::string reachedRing;
    FIELD() std::string openRing;
    FIELD() engine::Curve dropCurve;  // the newest item's size as it comes

    void ShowLocked(int levelRequired);
    void Show(int wins);
    // What a tier adds. The newest one drops in.
    void ShowTier(size_t tier, const std::string& icon, bool isReached, bool isNew);

private:
    Routine<> DropIn(Handle<Object> item);
    Fiber drop;
};

// "x3", at a result.
class COMPONENT() WinStreakGain : public engine::Component {
public:
    FIELD() Handle<ui::UILabel> amount;
    void Show(int streak) const { amount->SetText(fmt::format("x{}", streak)); }
};

class COMPONENT() WinStreakRewardTier : public engine::Component {
public:
    FIELD() Handle<ui::UILabel> tierIndexLabel;
    FIELD() Handle<RewardGrid> rewardGrid;
    FIELD() Handle<Object> current;  // marks the row in which the player is
};

class COMPONENT() WinStreakInfoView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> description;
    FIELD() Handle<ui::UIElement> rewardTiersParent;
    HANDLER void ContinueClicked() { Close(); }

    // `rewards` of tier 1, 2, …; neighbours that are alike share a row.
    void Initialize(const InventoryService& inventory, const std::vector<std::vector<ItemAmount>>& rewards, int streak);

private:
    void AddRow(const InventoryService& inventory, const std::vector<ItemAmount>& rewards, int first, int last,
                int streak);
};

}  // namespace features::win_streak
