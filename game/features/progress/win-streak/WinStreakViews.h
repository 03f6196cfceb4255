#pragma once

// What the player sees of his streak. All is filled once, with what it is given.

#include "game/economy/RewardGrid.h"
#include "game/ui/Label.h"
#include "game/views/Progress.h"

namespace features::win_streak {

using namespace economy;

// A ring on the bar, with what its tier adds; green once it is reached.
class COMPONENT() WinStreakTierDivider : public engine::Component {
public:
    FIELD() Handle<ui::UISprite> ring;
    FIELD() Handle<Object> items;
    FIELD() std::vector<Handle<ui::UISprite>> icons;  // on them; several stand closer
    FIELD() std::string reachedRing, openRing;
    void Show(const std::vector<std::string>& added, bool isReached);
};

// Below the start of a level: a bar that leads from tier to tier.
class COMPONENT() WinStreakProgressWidget : public engine::Component {
public:
    FIELD() Handle<Object> streak;
    FIELD() Handle<ui::UILabel> currentStreakText;
    FIELD() Handle<views::AnimatedProgressBar> progressBar;
    FIELD() Handle<engine::Template> tierDividerTemplate;
    FIELD() Handle<Object> locked;
    FIELD() Handle<ui::UILabel> lockedText;
    FIELD() engine::Curve dropCurve;  // the newest item's size as it comes

    void ShowLocked(int levelRequired);
    // What each tier adds. After a win the bar grows to the next one, and its items drop in.
    void Show(int wins, int winsBefore, const std::vector<std::vector<std::string>>& icons);

private:
    Routine<> Grow(int from, int to, int tiers, Handle<Object> newest);
    Fiber growing;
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
