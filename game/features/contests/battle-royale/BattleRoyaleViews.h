#pragma once

// The screens of a race. They show what they are given, and tell what was tapped; who shows them decides what follows.

#include "engine/scene/Curve.h"
#include "game/accounts/Portraits.h"
#include "game/features/contests/battle-royale/BattleRoyaleData.h"
#include "game/views/View.h"

namespace ui {
class UIFillModifier;
}
namespace views {
class AnimatedButton;
class HideableTooltip;
class TimerWithLabel;
}  // namespace views

namespace features::battle_royale {

class BattleRoyaleProgressWidget;

using accounts::UserImageWidget;

// What most of them have.
class COMPONENT() BattleRoyaleView : public views::UIView {
public:
    FIELD(0) Handle<views::TimerWithLabel> timer;
    FIELD(0) Handle<Object> go;  // leads on: to a level, or to a race that costs coins
    // Of who pops in: how long it takes, and his size; none: a little too large on the way.
    FIELD() float tooltipTime = 0.25f;
    FIELD() engine::Curve tooltipCurve;
    BUTTON(InfoClicked) Event<> InfoPressed;
    BUTTON(GoClicked) Event<> GoPressed;

protected:
    void Play(Routine<> show) { shows.Start(std::move(show)); }  // ends with the view
    Routine<> PopIn(Handle<Object> who) const;                   // where he stands
    void Destroyed() override { shows.Terminate(); }

private:
    Fiber shows;
};

class COMPONENT() BattleRoyaleIntroView : public BattleRoyaleView {
public:
    FIELD() Handle<ui::UILabel> words;
    FIELD() Handle<ui::UILabel> grandPrize;
    FIELD() Handle<UserImageWidget> player;
    void Refresh(int levels, int prize, int secondsLeft, const accounts::Avatar& avatar);
};

class COMPONENT() BattleRoyaleFindingPlayersView : public BattleRoyaleView {
public:
    FIELD() Handle<ui::UILabel> numberOfPlayers;
    FIELD() Handle<ui::UIFillModifier> progressBar;
    FIELD() Handle<Object> portraits;  // the player's is the first
    FIELD() float animationDelay = 0.5f;
    FIELD() float animationDuration = 2.6f;
    FIELD() engine::Curve animationCurve = engine::Curve({{0, 0, 0, 2}, {1, 1, 0, 0}});
    FIELD() Handle<Object> dismiss;  // once all are there
    int CountOthers() const { return static_cast<int>(Portraits().size()) - 1; }
    void Refresh(int maxPlayers, const accounts::Avatar& player, const std::vector<accounts::Avatar>& others);

private:
    std::vector<UserImageWidget*> Portraits() const {
        return portraits->FindAllBelow<UserImageWidget>(engine::Inactive::Include);
    }
    Routine<> Find(int maxPlayers);
};

// How it goes: three pictures, each with a bubble that pops in.
class COMPONENT() BattleRoyaleInfoView : public BattleRoyaleView {
public:
    FIELD() std::vector<Handle<UserImageWidget>> playerAvatars;
    FIELD() std::vector<Handle<views::HideableTooltip>> tooltips;
    FIELD() Handle<Object> continueOverlay;  // a first tap shows what is still to come,
    FIELD() Handle<Object> dismissOverlay;   // the next one closes
    FIELD() float tooltipShowDelay = 0.6f;
    void Refresh(const accounts::Avatar& player);
    HANDLER void ContinueClicked();

private:
    Routine<> ShowTooltips();
};

// A race that runs: where all stand, who jumps on, who falls in.
class COMPONENT() BattleRoyaleMainView : public BattleRoyaleView {
public:
    FIELD() Handle<BattleRoyaleProgressWidget> progressWidget;
};
class COMPONENT() BattleRoyaleProgressView : public BattleRoyaleView {
public:
    FIELD() Handle<BattleRoyaleProgressWidget> progressWidget;
    FIELD() Handle<Object> tapToContinue;
    FIELD() Handle<ui::UILabel> title;
};
class COMPONENT() BattleRoyaleSprintFailedEndOfLevelView : public BattleRoyaleProgressView {};

// What costs coins: to go on at once after a miss, or to race again after a win.
class COMPONENT() BattleRoyalePurchaseView : public BattleRoyaleView {
public:
    FIELD() Handle<UserImageWidget> player;
    void Refresh(int secondsLeft, int price, const accounts::Avatar& avatar);
    void ShowPrice(int price) const;
};
class COMPONENT() BattleRoyaleCooldownView : public BattleRoyalePurchaseView {
public:
    FIELD() Handle<ui::UILabel> words;
    FIELD() Handle<views::AnimatedButton> later;  // in place of the button with the price
    void ShowPurchase(bool isOffered) const;
    void SayThatItWasTheLast() const;  // the time counts down to the event's end
};
class COMPONENT() BattleRoyaleReplaySprintView : public BattleRoyalePurchaseView {};

class COMPONENT() BattleRoyaleRewardView : public BattleRoyaleView {
public:
    FIELD() std::string sharingPrizeText = "You are sharing reward with {0} other players";
    FIELD() std::string grandPrizeText = "You are the only one that reached the Grand Prize!";
    FIELD() Handle<ui::UILabel> infoLabel;
    FIELD() Handle<ui::UILabel> prizeLabel;
    FIELD() Handle<UserImageWidget> player;
    FIELD() std::vector<Handle<UserImageWidget>> opponents;
    FIELD() float tooltipShowDelay = 0.2f;
    FIELD() Handle<Object> coin;  // from here they fly to their counter
    FIELD() float coinsAnimationDuration = 1.6f;
    void Refresh(int others, int prize, const accounts::Avatar& avatar, const std::vector<accounts::Avatar>& finishers);
    Routine<> CountDownPrize();

private:
    Routine<> ShowOpponents(int count);
    int finalPrize = 0;
};

// A clock whose hands go on while one looks at it.
class COMPONENT() TimerIcon : public engine::Component {
public:
    FIELD() Handle<Object> hourHand;
    FIELD() Handle<Object> minuteHand;
    FIELD() engine::Curve handAnimationCurve;  // of each step

protected:
    void Enabled() override { shownFor = 0; }
    void Update() override;

private:
    float shownFor = 0;
};

// On the map: the time that is left, and the levels won while a race runs; a tick once it is won.
class COMPONENT() BattleRoyaleMapButton : public engine::Component {
public:
    FIELD() Handle<views::TimerWithLabel> timer;
    FIELD() Handle<Object> successLabel;
    FIELD() Handle<Object> progressIndicator;
    FIELD() Handle<ui::UILabel> progressLabel;
    void Refresh(BattleRoyaleProgressionState state, int progress, int maxProgress) const;
};

}  // namespace features::battle_royale
