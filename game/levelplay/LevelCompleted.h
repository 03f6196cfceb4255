#pragma once

// After a win: the player has what it gives as soon as it is decided, and then sees it. The star and the coins fly to their
// counters, which stand still until then. Features show theirs beside it by AroundLevel.h.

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
    FIELD() Handle<Object> starPivot;        // the star, which flies from here
    FIELD() Handle<ui::UILabel> starAmount;  // if it is more than one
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
    void ShowStars(int amount);  // 0 where there is none to win
    void StarClicked();
    Routine<> FadeOut();

protected:
    void Update() override;

private:
    bool isWaiting = true, isPulsating = false, hasNoStar = false;
    float shownFor = 0;
};

class LevelCompletedStarAnimator;

// What a win has given, and its counters have yet to show.
struct WonItems {
    economy::ItemAmount star;  // none where the level comes again
    int coins = 0;
    std::shared_ptr<LevelCompletedStarAnimator> flight;
    std::shared_ptr<economy::InventoryItemAnimator> stars, coinFlight;
};

class LevelCompletedSequence {
public:
    LevelCompletedSequence(LevelAttempt& attempt, views::IViewPresentation& views,
                           economy::VisualInventory& visualInventory, WonItems won)
        : Attempt(attempt), views(views), visualInventory(visualInventory), won(std::move(won)) {}

    LevelAttempt& Attempt;
    HookList<LevelCompletedView&> FadingIn;          // while the view comes
    HookList<LevelCompletedView&> Claiming;          // while the star flies
    HookList<LevelCompletedView&> AfterStarAwarded;  // with the view still there
    HookList<> AfterViewClosed;
    Event<LevelCompletedView&> ViewShown, ViewClicked;

    Routine<> Run();
    void AutomaticTransitionToClaiming() { isClicked = true; }  // goes on without a tap

private:
    Routine<> FlyRewards(LevelCompletedView& view);

    views::IViewPresentation& views;
    economy::VisualInventory& visualInventory;
    WonItems won;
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

    void Give(int coins, bool givesStar);
    Routine<> ShowLevelCompleted(LevelAttempt& attempt);  // what was given last
    void Forget() { won = {}; }                           // that show won't come

private:
    views::IViewPresentation& views;
    economy::InventoryService& inventory;
    economy::VisualInventory& visualInventory;
    WonItems won;
};

}  // namespace levelplay
