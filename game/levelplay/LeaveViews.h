#pragma once

// The questions at the end of play: more moves? really leave?

#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Curve.h"
#include "engine/skeleton/SkeletalAnimation.h"
#include "game/economy/LivesViews.h"
#include "game/economy/VisualInventory.h"
#include "game/levelplay/QuitConsequences.h"
#include "game/match3/visual/CollectGoals.h"
#include "game/views/Presentation.h"

namespace levelplay {

class MovesFromFails;
class PlayLevelImplementation;

// A heart that breaks when a life is lost. In the first levels it takes fright before.
class COMPONENT() HeartButtonImpactAnimator : public engine::Component {
public:
    FIELD() Handle<engine::SkeletalAnimation> heart;
    FIELD() Handle<ui::UILabel> amount;
    FIELD() int lastLevel = 0;  // who has come further is not held up; 0: everybody sees it
    FIELD() int lastLevelOfFright = 0;
    FIELD() float animationDuration = 0.5f;  // of the fright; its curves run from 0 to 1
    FIELD() Curve movementXCurve;
    FIELD() Curve movementYCurve;
    FIELD() Curve movementZCurve;
    FIELD() Curve scaleCurve;
    FIELD() Curve rotationXCurve;
    FIELD() Curve rotationYCurve;
    FIELD() Curve rotationZCurve;
    FIELD() Handle<engine::ParticleSystem> particleEffectAtStart, particleEffectAtEnd;
    FIELD() float endDelay = 0;  // seconds in which the latter is seen

    void SetLives(int lives);
    Routine<> Animate(int levelNumber);  // to one life less

private:
    Routine<> TakeFright();
    int shownLives = -1;
};

class COMPONENT() OutOfMovesView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> movesLabel;
    FIELD() Handle<ui::UILabel> continueLabel;
    FIELD() Handle<Object> continuePivot;  // where the price flies
    FIELD() Handle<match3::ObjectiveGrid> objectiveGrid;
    FIELD() Handle<match3::ObjectiveGrid> aboveLosses;  // the same, where features take something away
    FIELD() Handle<HeartButtonImpactAnimator> lives;
    FIELD() Handle<QuitConsequencesContainer> losses;
    FIELD() Handle<Object> giveUp;
    FIELD() Handle<Object> wayOut;  // marks the other one, where he would lose something and can't give up here
    Event<> ContinueClicked, CloseClicked;

protected:
    // It comes up where he was tapping the board: only who has paused for a moment means what he taps here.
    HANDLER void OnContinueClicked() {
        if (hasPaused) ContinueClicked.Raise();
    }
    HANDLER void OnCloseClicked() {
        if (hasPaused) CloseClicked.Raise();
    }
    void Update() override;

private:
    float pause = 0;  // seconds since the latest touch
    bool hasPaused = false;
};

class COMPONENT() AbandonLevelView : public views::UIView {
public:
    FIELD() Handle<match3::ObjectiveGrid> objectiveGrid;
    FIELD() Handle<HeartButtonImpactAnimator> lives;
    FIELD() Handle<QuitConsequencesContainer> losses;
    FIELD() Handle<ui::UILabel> warning;  // that it costs a life
    BUTTON(OnContinueClicked) Event<> ContinueClicked;
    BUTTON(OnQuitClicked) Event<> QuitClicked;
};

class LeaveLevelViews {
public:
    LeaveLevelViews(views::IViewPresentation& views, economy::ILivesManager& lives,
                    economy::FreeLivesFlowRegistry& freeLives, economy::InventoryService& inventory,
                    economy::VisualInventory& visualInventory, economy::IShop& shop, economy::IShopCatalog& catalog,
                    MovesFromFails& movesFromFails)
        : views(views),
          lives(lives),
          freeLives(freeLives),
          inventory(inventory),
          visualInventory(visualInventory),
          shop(shop),
          catalog(catalog),
          movesFromFails(movesFromFails) {}

    struct Reaction {  // of who has seen what he would lose besides a life
        bool playsOn = false;
        int levelNumber = 0;
        std::string feature, loss;  // "WinStreak", and what was to be read there
    };
    Event<const Reaction&> ReactedToLoss;  // for each loss

    // How else an offer of more moves may end: a video has been watched, something else was bought.
    Event<KeepPlayingResult> AdditionalReasonTriggered;
    Event<int> MovesBought;  // his from now on, also if the game is closed before he has used them

    Routine<KeepPlayingResult> OfferMoreMoves(PlayLevelImplementation& game);
    Routine<bool> AskToAbandonLevel(PlayLevelImplementation& game);  // true: the player stays
    Routine<> ShowOutOfLives() { return economy::ShowLivesView(views, lives, freeLives); }

private:
    struct Offer {
        int moves;  // as its button says
        KeepPlayingResult result;
        bool isBuying = false, isClosed = false;
        std::shared_ptr<economy::InventoryItemAnimator> price;  // has been paid, and is still shown
    };
    Routine<> BuyContinue(Offer& offer, const economy::CatalogItem* item);
    void TellOfLosses(const QuitConsequencesContainer& losses, const PlayLevelImplementation& game, bool playsOn) const;
    // There is a heart, and it may break, only where leaving costs one.
    void ShowHeart(HeartButtonImpactAnimator& heart, const PlayLevelImplementation& game) const;
    Routine<> BreakHeart(Handle<HeartButtonImpactAnimator> heart, PlayLevelImplementation& game) const;

    views::IViewPresentation& views;
    economy::ILivesManager& lives;
    economy::FreeLivesFlowRegistry& freeLives;
    economy::InventoryService& inventory;
    economy::VisualInventory& visualInventory;
    economy::IShop& shop;
    economy::IShopCatalog& catalog;
    MovesFromFails& movesFromFails;
};

Routine<> ShowLevelCantBePlayed(views::IViewPresentation& views);
std::shared_ptr<views::UIViewState> ShowAllLevelsCompleted(views::IViewPresentation& views);  // more will come

}  // namespace levelplay
