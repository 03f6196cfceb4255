#pragma once

// What the screens of a season consist of. They lie in the season's own bundle; what a look does without is left out there.

#include "game/accounts/Portraits.h"
#include "game/features/season/pass/SeasonCards.h"
#include "game/ui/Label.h"
#include "game/views/Buttons.h"
#include "game/views/Progress.h"

namespace engine {
class ParticleSystem;
}

namespace features::season {

class COMPONENT() SeasonPassMainView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> seasonName;
    FIELD() Handle<views::TimerWithLabel> timer;
    FIELD() Handle<Object> activateSeasonPassButton, activatedSeasonPassLabel;
    FIELD() Handle<Object> doubleTokensTag;
    FIELD() Handle<ui::UILabel> doubleTokensLabel;
    FIELD() Handle<views::AnimatedProgressBar> progressBar;
    FIELD() Handle<ui::UILabel> stageNumber;  // what the bar leads to
    FIELD() Handle<ui::UISprite> stageBadge;
    FIELD() std::vector<std::string> badges;               // its looks, by SeasonPassStageBadge
    FIELD() std::vector<Handle<ui::UIFontStyle>> numbers;  // and those of the number on it
    FIELD() Handle<Object> comet;                          // flies from there to the gate
    FIELD() Handle<engine::ParticleSystem> burst;
    FIELD() Handle<Object> fireflies;       // not on a weak phone
    FIELD() Handle<Object> takeAll;         // where many gifts wait
    FIELD(0) Handle<ui::UISprite> picture;  // of the season, behind it
    FIELD() Handle<SeasonPassMainViewScrollList> scrollList;
    FIELD() Handle<Object> greatPrize;  // that comes next
    FIELD() Handle<ui::UISprite> prize;
    FIELD() Handle<ui::UILabel> prizeStage;
    FIELD() Handle<Object> prizeLock;             // out of reach
    FIELD() Handle<views::RewardTooltip> bubble;  // what a card holds
    // Of the amounts in it; the other one while he gets twice as much.
    FIELD() engine::Color defaultColor{1, 1, 1, 1}, specialColor{1, 0.93f, 0.35f, 1};
    FIELD() float start = 0.5f;                                              // seconds until what is new is played
    FIELD() engine::Curve trailAnimationCurve = engine::Curve::EaseInOut();  // of the comet
    FIELD() float trailAnimationDuration = 0.4f, progressBarAnimationDuration = 0.8f;  // the whole bar
    // Of the great prize, in parts of its place; its gift says which.
    FIELD() float spotlightSizeExtraSmall = 0.64f, spotlightSizeSmall = 0.76f, spotlightSizeMedium = 0.88f;
    FIELD() float spotlightSizeLarge = 1, spotlightSizeExtraLarge = 1.12f;
    BUTTON(InfoClicked) Event<> OnInfoClicked;
    BUTTON(BuyPassClicked) Event<> OnBuyPassClicked;
    BUTTON(DoubleTokensInfoClicked) Event<> OnDoubleTokensInfoClicked;
    BUTTON(CloseClicked) Event<> OnCloseClicked;
    BUTTON(TakeAllClicked) Event<> OnTakeAll;

    void ShowStage(const RewardTrack::Way& way);  // the bar, and the stage at its end
    void ShowBadge(Object& sprite, SeasonPassStageBadge badge) const;
    float SpotlightSize(SeasonPassSpotlightDisplayMode mode) const;
    void MakeRoomForTakeAll() const;
    Routine<> FillBar(RewardTrack::Way way) const;  // the longer, the farther it goes
    Routine<> HopBadge(float growth) const;         // of the stage at its end
    Routine<> ShowNextStage(RewardTrack::Way way);
    Routine<> FlyTo(Vec3 gate) const;  // from there, and opens the gate
    // False: the same tap has just closed what was said of this card.
    bool Explain(const SeasonPassCardVisual& card, const std::function<void(views::RewardTooltip&)>& fill) const;
};

// All pop-ups of the season.
class COMPONENT() SeasonPassPopUp : public views::UIView {
public:
    FIELD(0) Handle<ui::UILabel> seasonName, words, playerName, newNumberOfLives;
    FIELD(0) Handle<views::TimerWithLabel> timer;
    FIELD(0) Handle<accounts::UserImageWidget> portrait;  // in the season's frame
    FIELD(0) Handle<ui::UISprite> prize;                  // the great one
    FIELD(0) Handle<RewardGrid> rewards;
    FIELD(0) Handle<views::AnimatedButton> claim;
    FIELD(0) Handle<Object> confetti;  // not on a weak phone
    FIELD(0) Handle<engine::SkeletalAnimation> story;
    BUTTON(ContinueClicked) Event<> OnContinue;
    HANDLER void StoryClicked();  // a first tap shows all of it
    BUTTON(InfoClicked) Event<> OnInfo;
    BUTTON(CloseClicked) Event<> OnClose;
};

// What the ticket costs, alone, and for some time with some stages at once.
class COMPONENT() SeasonPassTickets : public Component {
public:
    FIELD() Handle<views::AnimatedButton> buyButton, extraStagesButton;
    FIELD() Handle<ui::UILabel> extraStagesLabel;
    FIELD() Handle<views::RewardTooltip> extraStagesHint;

    void ShowAlone();
};
class COMPONENT() SeasonPassBuyPassView : public SeasonPassPopUp {
public:
    FIELD() Handle<SeasonPassTickets> tickets;
    FIELD(0) Handle<ui::UILabel> numberOfGifts, coins;  // that the ticket opens
    FIELD(0) Handle<ui::UILabel> specialRewards;        // what shines above them
    FIELD(0) Handle<Object> shortSeason;                // says so
    BUTTON(BuyPassClicked) Event<> OnBuy;
    BUTTON(ExtraStagesClicked) Event<> OnBuyWithStages;
    HANDLER void ExtraStagesInfoClicked() { tickets->extraStagesHint->OnClicked({}); }
};

// What a level brings, or has brought. While it is more than usual, a tag comes, the usual number grows, and the tag leaves.
class COMPONENT() SeasonPassGameBoardWidget : public Component {
public:
    FIELD() Handle<ui::UILabel> points;
    FIELD() Handle<Object> icon, doubleTokensTag;
    FIELD() Handle<ui::UILabel> doubleTokensLabel;
    // In seconds, whatever pace the board has.
    FIELD() float waitTimeAfterLevelStart = 1, timeToIncrementNumber = 1, waitTimeBeforeAnimateOut = 1;
    FIELD() float iconScaleFactor = 1.25f;

    void Show(const std::string& before, int usual, int multiplier);
    void Multiply();  // once, as soon as the player has eyes for it

private:
    Routine<> Grow(std::string text);
    Routine<> PulseIcon() const;
    std::string multiplied;  // empty: it is as usual
    Fiber multiplying;
};

class COMPONENT() SeasonPassDoubleTokensLevelStartBadge : public Component {
public:
    FIELD() Handle<ui::UILabel> multiplierText;
    void Show(int multiplier) const { multiplierText->SetText(fmt::format("x{}", multiplier)); }
};

// A level that is won at the first try brings more than a later one.
class COMPONENT() SeasonPassQuitConsequencesDisplay : public Component {
public:
    FIELD() Handle<ui::UILabel> fromAmountLabel, toAmountLabel;
};

}  // namespace features::season
