#pragma once

// After a win: the result is shown, star and coins fly to their counters. Features add their own progress by the hooks; they
// register when LevelCompletedSequenceCreated tells of the sequence.

#include "game/economy/VisualInventory.h"
#include "game/foundation/HookList.h"
#include "game/levelplay/PlayRecords.h"
#include "game/ui/Label.h"
#include "game/views/Presentation.h"

namespace levelplay {

using namespace foundation;

class LevelAttempt;

class COMPONENT() LevelCompletedView : public views::UIView {
public:
    FIELD() Handle<Object> starPivot;  // from where the star flies
    FIELD() Handle<Object> textPivot;
    FIELD() Handle<ui::UILabel> coinLabel;
    BUTTON(DismissClicked) Event<> Clicked;
};

class LevelCompletedSequence {
public:
    LevelCompletedSequence(LevelAttempt& attempt, views::IViewPresentation& views,
                           economy::IInventoryService& inventory, economy::VisualInventory& visualInventory,
                           economy::ItemAmount reward)
        : Attempt(attempt),
          views(views),
          inventory(inventory),
          gains(visualInventory.CreateAnimator()),
          reward(std::move(reward)) {}

    LevelAttempt& Attempt;
    int CoinsReceived = 0;                           // with this win, to be shown
    HookList<LevelCompletedView&> FadingIn;          // while the view comes
    HookList<LevelCompletedView&> Claiming;          // while the star flies
    HookList<LevelCompletedView&> AfterStarAwarded;  // with the view still there
    HookList<> AfterViewClosed;
    Event<LevelCompletedView&> ViewShown, ViewClicked;

    Routine<> Run();
    void AutomaticTransitionToClaiming() { isClicked = true; }  // goes on without a tap

private:
    views::IViewPresentation& views;
    economy::IInventoryService& inventory;
    const std::shared_ptr<economy::InventoryItemAnimator> gains;  // all that comes from now on; the counters wait
    const economy::ItemAmount reward;
    bool isClicked = false;
};
using ILevelCompletedSequence = LevelCompletedSequence;

class LevelCompletedSequenceFactory {
public:
    LevelCompletedSequenceFactory(views::IViewPresentation& views, economy::IInventoryService& inventory,
                                  economy::VisualInventory& visualInventory)
        : views(views), inventory(inventory), visualInventory(visualInventory) {}

    // What a won level gives; a feature may raise it.
    std::function<economy::ItemAmount()> StarReward = [] { return economy::ItemAmount{"star", 1}; };
    Event<LevelCompletedSequence&> LevelCompletedSequenceCreated;

    Routine<> ShowLevelCompleted(LevelAttempt& attempt);

private:
    views::IViewPresentation& views;
    economy::IInventoryService& inventory;
    economy::VisualInventory& visualInventory;
};

}  // namespace levelplay
