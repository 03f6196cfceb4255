#pragma once

// The screen of the merge board: what people ask for above it, what the player has touched below. It knows the rules and
// shows them; energy, coins and the shop behind its buttons belong to whoever opens it.

#include "game/mergeboard/visual/FloatingMessage.h"
#include "game/mergeboard/visual/VisualMergeBoard.h"
#include "game/views/Buttons.h"
#include "game/views/MultiLabel.h"

namespace ui {
class UIAtlas;
}
namespace mergeboard {

// One person with up to two wishes.
class COMPONENT() ObjectiveView : public engine::Component {
public:
    struct Goal {
        FIELD() Handle<ui::UISprite> frame;
        FIELD() Handle<ui::UISprite> icon;
        FIELD() Handle<ui::UILabel> progress;
        FIELD() Handle<Object> tick;
    };
    FIELD() Handle<Object> card;          // slides in and out
    FIELD() Handle<Object> fadeOutPivot;  // where it is then, out of sight
    FIELD() Handle<ui::UISprite> face;
    FIELD() std::vector<Goal> goals;
    FIELD() Handle<ui::UILabel> energy;
    FIELD() Handle<ui::UILabel> coins;
    FIELD() Handle<ui::UILabel> film;
    FIELD() Handle<ui::UISprite> piece;
    FIELD() Handle<ui::UISprite> also;  // what somebody else gives for it
    FIELD() Handle<ui::UILabel> alsoAmount;
    FIELD() Handle<Object> rewards;
    FIELD() Handle<Object> serve;                 // the button, once all is there
    FIELD() float fadeDurationInSeconds = 0.35f;  // of its way in, or out
    FIELD() engine::Curve fadeInEase;
    FIELD() engine::Curve fadeOutEase;
    FIELD() std::string entersSound = "ViewOpen";  // not of those that are there as the screen opens
    FIELD() std::string leavesSound = "ViewClose";

    const ObjectiveDefinition* Objective = nullptr;
    bool IsLeaving = false;  // he has been served, and his place is not free yet

    struct Also {
        std::string Icon;
        Handle<ui::UIAtlas> Atlas;
        int Amount = 0;
    };
    // True if he has just come, and can be served at once.
    bool Show(const MergeGame& game, const ObjectiveDefinition* objective, Vec2 place, Also given);
    bool Refresh(const MergeGame& game);  // true if it can be served since now
    Routine<> SlideOut();
    Vec3 GoalPosition(const std::string& piece) const;

private:
    Routine<> SlideIn();
    bool canBeCompleted = false, isArranged = false;
    Fiber slide;
};

// The selected piece: its name, what it is good for, and one thing to do with it.
class COMPONENT() PieceInfoView : public engine::Component {
public:
    FIELD() Handle<ui::UISprite> icon;
    FIELD() Handle<ui::UISprite> cover;  // a web or a bubble over it
    FIELD() Handle<Object> star;         // the last of its chain
    FIELD() Handle<ui::UILabel> wait;    // until it is ready again, or its bubble flies away
    FIELD() Handle<Object> clock;        // of its rest, as on the piece
    FIELD() Handle<ui::UIFilledSprite> clockPart;
    FIELD() Handle<views::UIMultiLabel> text;
    FIELD() Handle<views::AnimatedButton> sell;  // or take it back
    FIELD() Handle<views::AnimatedButton> pay;   // for what can be had sooner
    FIELD() Handle<Object> film;                 // the same for who watches one
    FIELD() Handle<Object> info;                 // opens its chain
    FIELD() Handle<Object> pictures;             // what it gives or wants: copies of the first child

    std::function<bool(const Piece&)> MayHaveFilm;

    void Show(const MergeGame& game);
    const std::string& PieceId() const { return shown; }
    const std::string& PictureId(int place) const { return pictured.at(static_cast<size_t>(place)).Piece; }

private:
    void ShowPictures(const PieceSet& pieces, std::vector<PieceToConsume> shown);
    std::string shown;
    std::vector<PieceToConsume> pictured;
};

// Where something is in the world. It is asked again and again: the window may change its size meanwhile.
using Place = std::function<Vec3()>;
Place PlaceOf(Handle<VisualMergeBoard> board, Coord at);
Place PlaceOf(Handle<Object> object);

// Somebody would have to wait longer without it.
bool IsWaitedFor(const MergeGame& game, const Piece& piece);

class COMPONENT() MergeGameView : public views::UIView {
public:
    FIELD() Handle<VisualMergeBoard> board;
    FIELD() std::vector<Handle<ObjectiveView>> objectives;
    FIELD() Handle<PieceInfoView> info;
    FIELD() Handle<ui::UILabel> mostEnergy;
    FIELD() Handle<views::AnimatedProgressBar> energyBar;
    FIELD() Handle<ui::UILabel> energyTimer;
    FIELD() Handle<ui::UILabel> timeLeft;  // until everybody goes home
    FIELD() Handle<FloatingMessage> noSpaceMessage;
    FIELD() Handle<FloatingMessage> cantSpawnMessage;
    // After so many messages in a row none comes for a while; a pause of this length begins a new row.
    FIELD() int messagesAmountToTriggerCooldown = 1;
    FIELD() float cooldownTimeInSecs = 1;
    FIELD() float messagesCountResetToZeroTimeInSecs = 0;
    FIELD() Handle<Object> shopButton;
    FIELD() Handle<Object> news;                        // at the way back: something waits there
    FIELD() std::vector<Handle<ui::UIButton>> resting;  // during a lesson that waits for one thing
    FIELD() Handle<Object> lesson;                      // a sentence, and a finger that shows the way
    FIELD() Handle<ui::UILabel> lessonText;
    FIELD() Handle<Object> finger;
    // How the finger comes and leaves.
    FIELD() float popInAnimationDurationInSecs = 0.25f;
    FIELD() float shrinkOutAnimationDurationInSecs = 0.25f;
    FIELD() engine::Curve popInAnimationCurve = engine::Curve::EaseInOut();
    FIELD() engine::Curve shrinkOutAnimationCurve = engine::Curve::EaseInOut();  // 1 once it has gone
    // It waits, then shows how to drag something, in so many seconds; the curve has its way by the part of them.
    FIELD() float delayBeforeShowingFinger = 0.75f;
    FIELD() float movementDuration = 1.6f;
    FIELD() engine::Curve movementCurve = engine::Curve::EaseInOut(0.25f, 0, 0.75f, 1);
    FIELD() float tapDuration = 0.9f;
    // The hint at the first button of its kind that offers a film: when it comes, and for how long.
    FIELD() float delay = 0.5f;
    FIELD() float hintDuration = 3;
    // Sounds: of what is paid for (a web goes, a bubble bursts, a rest ends), of the board, and of the stall.
    FIELD() std::string coverRemovalPurchaseSoundId = "Leaves";
    FIELD() std::string bubbledItemPurchaseSoundId = "Bubble";
    FIELD() std::string waitingSkipPurchaseSoundId = "GoalDone";
    FIELD() std::string objectiveCanBeCompletedSoundId = "Goal";
    FIELD() std::string pieceSoldSoundId = "Coin";
    FIELD() std::string energyIncreasedSoundId = "Clink";
    FIELD() std::string completedObjectiveWithSingleGoalSoundId = "GoalDone";
    FIELD() std::string completedObjectiveWithMultipleGoalsSoundId = "Task";
    FIELD() std::string purchasedSingleItemSoundId = "Gathered";
    FIELD() std::string purchasedBundleSoundId = "Present";

    BUTTON(BuyEnergy) Event<> BuyEnergyClicked;
    BUTTON(OpenShop) Event<> ShopClicked;
    Event<const std::string&> ChainAsked;                                     // its piece
    Event<const PiecePtr&> PayAsked;                                          // for what this one has to offer
    Event<const PiecePtr&> FilmAsked;                                         // for the same
    Event<const PiecePtr&> SellAsked;                                         // he may need it: is he sure?
    Event<const ObjectiveDefinition&, const ObjectiveView&> ObjectiveServed;  // its rewards are there
    Event<> LostFocus;
    std::function<ObjectiveView::Also(const ObjectiveDefinition&)> AlsoGiven;  // beside the order's own rewards

    void Initialize(MergeGame& game);
    void End();
    MergeGame* Game() const { return game; }
    Routine<> AnimateOut() override {  // nothing lies behind it: it is there until the next screen has covered it
        while (game) co_await Frame{};
    }
    void Refresh();
    void ArrangeObjectives();
    void ShowMessage(const FloatingMessage& kind, const std::string& text, Vec3 from);
    void ShowLesson(const std::string& text, Place from, Place to = {});  // none: it is tapped
    void RestButtons(bool rest);
    void HideLesson();
    void GiveBought(const PiecePtr& piece);  // it has been paid
    void ShowBought(const PiecePtr& piece);  // the latest, once more: a film has covered it

    HANDLER void ServeClicked(ui::UIEvent event);
    HANDLER void SellClicked();
    HANDLER void PayClicked();
    HANDLER void FilmClicked();
    void Sell();
    HANDLER void InfoClicked() {
        if (!info->PieceId().empty()) ChainAsked.Raise(info->PieceId());
    }
    HANDLER void PictureClicked(ui::UIEvent event) { ChainAsked.Raise(info->PictureId(event.sender->SiblingIndex())); }

protected:
    void Update() override;
    void Destroyed() override { End(); }
    void FocusChanged(bool hasFocus) override {
        if (!hasFocus) LostFocus.Raise();
    }

private:
    void Handled(const MergeInputResult& result);
    void StartServing(Handle<ObjectiveView> slot);
    Routine<> Serve(Handle<ObjectiveView> slot);
    Routine<> SeeOff(Handle<ObjectiveView> slot);
    std::vector<float> HeightsOfNeeded() const;
    float HeightOfLesson(float from, float to) const;
    Routine<> ScaleLesson(float to, float duration);
    Routine<> MoveFinger(Place start, Place end);
    Routine<> HideFinger();

    MergeGame* game = nullptr;
    std::vector<On> subscriptions;
    Fiber serving, pointing, explaining;
    Handle<ObjectiveView> servedNext;  // tapped meanwhile
    std::list<Fiber> floating;         // messages, the oldest first
    FiberRunner leaving;
    float untilRefresh = 0;
    int messagesInARow = 0;
    double lastMessage = 0;
    double buttonChanged = 0;  // when another one took its place beside the piece
    std::string soundOfBought;
};

// All pieces of a chain, those that the player has met in colour, who makes them, and what he has to be given for it.
class COMPONENT() MergeSetView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> name;
    FIELD() Handle<Object> slots;  // copies of its first child
    FIELD() Handle<Object> sources;
    FIELD() Handle<Object> sourcesTitle;
    FIELD() Handle<ui::UILabel> sourceText;
    void Show(const MergeGame& game, const std::string& piece);
    HANDLER void MakerClicked(ui::UIEvent event);  // shows the chain that this one belongs to

private:
    const MergeGame* shownOf = nullptr;
    std::vector<const PieceDefinition*> makers;
};

}  // namespace mergeboard
