#pragma once

// After a win: the result is shown, the star flies to its counter. Features add their own progress by the hooks; they
// register when LevelCompletedSequenceCreated tells of the sequence.

#include "engine/particles/ParticleSystem.h"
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
    FIELD() Handle<Object> starPivot;  // the star, which flies from here
    FIELD() Handle<Object> textPivot;
    FIELD() Handle<Object> rays;
    FIELD() Handle<ui::UILabel> coinLabel;
    FIELD() Handle<Object> coinPivot;                          // from where coins fly
    FIELD() Handle<ui::UIElement> steps;                       // where features show what the win has brought
    FIELD() Handle<engine::ParticleSystem> streakParticles;    // from when the star is there to the end
    FIELD() Handle<engine::ParticleSystem> pulsateParticles;   // while it waits
    FIELD() Handle<engine::ParticleSystem> activateParticles;  // as it is taken
    FIELD() Handle<engine::ParticleSystem> trailParticles;     // below the star
    FIELD() Handle<Object> starHit;                            // particles at its counter
    FIELD() Curve popCurve;                                    // the star's size as it comes
    FIELD() Curve pulseCurve;                                  // and while it waits, in cycles
    BUTTON(DismissClicked) Event<> Clicked;

    void ShowCoins(int coins);
    void ShowNoStar();  // where there is none to win
    void StarClicked();
    Routine<> FadeOut();

protected:
    void Update() override;

private:
    bool isWaiting = true, isPulsating = false, hasNoStar = false;
    float shownFor = 0;
};

class LevelCompletedSequence {
public:
    LevelCompletedSequence(LevelAttempt& attempt, views::IViewPresentation& views, economy::InventoryService& inventory,
                           economy::VisualInventory& visualInventory, economy::ItemAmount reward)
        : Attempt(attempt),
          views(views),
          inventory(inventory),
          visualInventory(visualInventory),
          reward(std::move(reward)) {}

    LevelAttempt& Attempt;
    int CoinsReceived = 0;                           // for what was left on the board; given together with the star
    HookList<LevelCompletedView&> FadingIn;          // while the view comes
    HookList<LevelCompletedView&> Claiming;          // while the star flies
    HookList<LevelCompletedView&> AfterStarAwarded;  // with the view still there
    HookList<> AfterViewClosed;
    Event<LevelCompletedView&> ViewShown, ViewClicked;

    Routine<> Run();
    void AutomaticTransitionToClaiming() { isClicked = true; }  // goes on without a tap

private:
    Routine<> FlyRewards(LevelCompletedView& view, std::shared_ptr<economy::InventoryItemAnimator> stars,
                         std::shared_ptr<economy::InventoryItemAnimator> coins);

    views::IViewPresentation& views;
    economy::InventoryService& inventory;
    economy::VisualInventory& visualInventory;
    const economy::ItemAmount reward;
    bool isClicked = false;
};

class LevelCompletedSequenceFactory {
public:
    LevelCompletedSequenceFactory(views::IViewPresentation& views, economy::InventoryService& inventory,
                                  economy::VisualInventory& visualInventory)
        : views(views), inventory(inventory), visualInventory(visualInventory) {}

    // What a won level gives; a feature may raise it.
    std::function<economy::ItemAmount()> StarReward = [] {
        return economy::ItemAmount{economy::InventoryItem::Star, 1};
    };
    Event<LevelCompletedSequence&> LevelCompletedSequenceCreated;

    Routine<> ShowLevelCompleted(LevelAttempt& attempt, bool givesStar = true);
    void GiveRewards(int coins, bool givesStar = true);  // without a show, to whom the game ended before it

private:
    views::IViewPresentation& views;
    economy::InventoryService& inventory;
    economy::VisualInventory& visualInventory;
};

}  // namespace levelplay
