#pragma once

// After a win: the player has what it gives as soon as it is decided, and then sees it. A tap leads on at once: the star and
// the coins fly over the map, to counters that stand still until then. Features show theirs beside it by AroundLevel.h.

#include "engine/scene/Curve.h"
#include "game/economy/Items.h"
#include "game/foundation/HookList.h"
#include "game/levelplay/PlayRecords.h"
#include "game/views/View.h"

namespace economy {
class InventoryItemAnimator;
class InventoryService;
class VisualInventory;
}  // namespace economy
namespace engine {
class ParticleSystem;
}
namespace foundation {
class FullScreenManager;
struct ChangeInfo;
}  // namespace foundation
namespace views {
class IViewPresentation;
}

namespace levelplay {

class LevelAttempt;

class COMPONENT() LevelCompletedView : public views::UIView {
public:
    FIELD() Handle<Object> starPivot;        // the star
    FIELD() Handle<ui::UILabel> starAmount;  // if it is more than one
    FIELD() Handle<Object> rays;
    FIELD() Handle<ui::UILabel> coinLabel;
    FIELD() Handle<ui::UIElement> steps;                       // where features show what the win has brought
    FIELD() Handle<engine::ParticleSystem> streakParticles;    // as the star comes, and up to the tap
    FIELD() Handle<engine::ParticleSystem> pulsateParticles;   // while it waits
    FIELD() Handle<engine::ParticleSystem> activateParticles;  // as it is taken
    FIELD() Curve popCurve;                                    // the star's size as it comes
    FIELD() Curve pulseCurve;                                  // and while it waits, in cycles
    BUTTON(DismissClicked) Event<> Clicked;

    void ShowCoins(int coins);
    void ShowStars(int amount);  // 0 where there is none to win
    void StarClicked();

protected:
    void Update() override;

private:
    bool isWaiting = true, isPulsating = false;
    float shownFor = 0;
};

// What a win has given, and its counters have yet to show.
struct WonItems {
    int stars = 0;  // none where the level comes again
    int coins = 0;
    std::vector<std::shared_ptr<economy::InventoryItemAnimator>> flights;
};

class LevelCompletedSequence {
public:
    LevelCompletedSequence(LevelAttempt& attempt, views::IViewPresentation& views, int stars, int coins)
        : Attempt(attempt), views(views), stars(stars), coins(coins) {}

    LevelAttempt& Attempt;
    HookList<LevelCompletedView&> FadingIn;          // while the view comes
    HookList<LevelCompletedView&> Claiming;          // after the tap
    HookList<LevelCompletedView&> AfterStarAwarded;  // and then, with the view still there
    HookList<> AfterViewClosed;
    Event<LevelCompletedView&> ViewShown, ViewClicked;

    Routine<> Run();
    void AutomaticTransitionToClaiming() { isClicked = true; }  // goes on without a tap
    bool GoesOn() const { return isClicked; }

private:
    views::IViewPresentation& views;
    const int stars, coins;
    bool isClicked = false;
};

class LevelCompletedSequenceFactory {
public:
    LevelCompletedSequenceFactory(FullScreenManager& screens, views::IViewPresentation& views,
                                  economy::InventoryService& inventory, economy::VisualInventory& visualInventory);

    // What a won level gives; a feature may raise it.
    std::function<economy::ItemAmount()> StarReward = [] {
        return economy::ItemAmount{economy::InventoryItem::Star, 1};
    };
    Event<LevelCompletedSequence&> LevelCompletedSequenceCreated;

    void Give(int coins, bool givesStar);
    // What a feature adds flies with them, to where the map shows it.
    void Give(const economy::ItemAmount& item, const std::string& source);
    Routine<> ShowLevelCompleted(LevelAttempt& attempt);  // what was given last
    void Forget() { won = {}; }                           // that show won't come
    bool IsFlying() const { return !flying.IsTerminated(); }

private:
    Routine<> FlyToCounters();

    const FullScreenManager& screens;
    views::IViewPresentation& views;
    economy::InventoryService& inventory;
    economy::VisualInventory& visualInventory;
    WonItems won, shown;  // of the present level; and those that fly on the next screen
    bool isOver = false;  // the show of the last win: what comes now is another matter, and flies by itself
    On arrived;
    Fiber flying;
};

}  // namespace levelplay
