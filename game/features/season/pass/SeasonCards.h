#pragma once

// The gifts of a season as cards, in a column for each stage. Each kind of gift has its own template, and its class says for
// which gifts; of several that fit, the one that stands first in Settings/SeasonPassCardTypesPriorityOrder is taken:
//
//     card SeasonPassItemCard +SeasonPassItemCardPooledObject
//
// The parts of a card decide by themselves when they show:
//
//     sprite taken 50,62,-4 64x64 sprite=Checkmark +SeasonPassCardCheckMarkVisual

#include "engine/skeleton/SkeletalAnimation.h"
#include "game/economy/RewardGrid.h"
#include "game/feature/Prizes.h"
#include "game/features/season/pass/SeasonData.h"
#include "game/foundation/ObjectPool.h"
#include "game/ui/Button.h"
#include "game/ui/Label.h"
#include "game/ui/ListPanels.h"
#include "game/views/Chests.h"
#include "game/views/TimerLabel.h"

namespace features::season {

using namespace economy;
using engine::Component;
using engine::Object;
using Group = SeasonPassRewardsGroupConfig;

// A gift as the player sees it. What he has reached since he looked last is shown to him first.
struct CardState {
    Side side = Side::Free;
    int stage = 0;                 // the number of its stage
    Group group;                   // as the season has it
    std::vector<ItemAmount> gift;  // what he would get now
    bool isReached = false, isTaken = false, canClaim = false, isLocked = false;
    bool isOver = false;        // it was there for some time only, and he knows it
    bool hasJustEnded = false;  // he has yet to see that
    int secondsLeft = 0;        // 0: its time has not begun

    bool IsDoubled() const;  // he gets twice as much
};

// What is different on the cards of some items. A season names its own where its list stands:
//
//     list steps … +SeasonPassMainViewScrollList … appearances=Settings/SeasonPassRewardCardAppearanceData
class ASSET() SeasonPassRewardCardAppearanceData : public engine::DataAsset {
public:
    struct SeasonPassRewardCardAppearance {
        FIELD() std::string inventoryItem;
        FIELD() bool useUnformattedItemCount = false;  // "3" in place of "x3"
        // Its frames; empty: the usual one.
        FIELD() std::string customPremiumCardSprite, customFreeCardSprite;
    };
    FIELD() std::vector<SeasonPassRewardCardAppearance> rewardCardAppearances;
};

struct CardServices {
    const InventoryService& inventory;
    const Prizes& prizes;
    bool isWeak = false;  // this phone: nothing glows there, and nothing moves by itself
    Handle<SeasonPassRewardCardAppearanceData> appearances = {};
};
// What there is to know of it; empty if the card says all.
std::string WordsFor(const CardState& card, const CardServices& services);
std::string WordsForExpired(const Group& group);
std::string KindOfWords(const Group& group, const CardServices& services);  // for statistics; empty: there are none
// The first stage is a present. What he wins are the first, the second and so on after it.
std::string NameOfStage(int stage);
// A great prize lives and moves in place of its picture. While the game can't show it yet, it is asked for so many times more,
// and comes when it has been fetched; below 0 it stays a picture.
void ShowPrizeIn(ui::UISprite& picture, const Prizes& prizes, const std::string& id,
                 PrizeMoves moves = PrizeMoves::Idle, int retries = -1);

// ---- The kinds of cards ----

class SeasonPassPooledObjectBase : public Component {
public:
    virtual bool Fits(const Group& group, const CardServices&) const = 0;
};

class COMPONENT() SeasonPassEmptyCardPooledObject : public SeasonPassPooledObjectBase {
    bool Fits(const Group& group, const CardServices&) const override { return group.RewardItems.empty(); }
};
class COMPONENT() SeasonPassItemCardPooledObject : public SeasonPassPooledObjectBase {
    bool Fits(const Group& group, const CardServices&) const override { return group.RewardItems.size() == 1; }
};
class COMPONENT() SeasonPassChestCardPooledObject : public SeasonPassPooledObjectBase {
    bool Fits(const Group& group, const CardServices&) const override { return group.RewardItems.size() > 1; }
};
class COMPONENT() SeasonPassPremiumUnlockCardPooledObject : public SeasonPassPooledObjectBase {
    bool Fits(const Group& group, const CardServices&) const override { return group.IsPreview(); }
};
class COMPONENT() SeasonPassGameItemGraphicCardPooledObject : public SeasonPassPooledObjectBase {
    bool Fits(const Group& group, const CardServices&) const override {
        return !group.RewardItems.empty() && !group.RewardItems.front().SpecialItemId.empty();
    }
};
class COMPONENT() SeasonPassTimeLimitedCardPooledObject : public SeasonPassPooledObjectBase {
    bool Fits(const Group& group, const CardServices&) const override { return group.IsTimeLimited(); }
};
class COMPONENT() SeasonPassTimeLimitedChestCardPooledObject : public SeasonPassPooledObjectBase {
    bool Fits(const Group& group, const CardServices&) const override {
        return group.IsTimeLimited() && group.RewardItems.size() > 1;
    }
};
class COMPONENT() SeasonPassTimeDoubleUpCardPooledObject : public SeasonPassPooledObjectBase {
    bool Fits(const Group& group, const CardServices&) const override { return group.IsDoubleUp(); }
};
class COMPONENT() SeasonPassTimeDoubleUpChestCardPooledObject : public SeasonPassPooledObjectBase {
    bool Fits(const Group& group, const CardServices&) const override {
        return group.IsDoubleUp() && group.RewardItems.size() > 1;
    }
};

class ASSET() SeasonPassCardTypesPriorityOrder : public engine::DataAsset {
public:
    FIELD() std::vector<Handle<engine::Template>> cardPooledObjects;
};

// ---- The parts of a card ----

class SeasonPassCardComponentVisualBase : public Component {
public:
    virtual void Show(const CardState& card, const CardServices& services) = 0;
};
using CardPart = SeasonPassCardComponentVisualBase;

// Grows paler once its card is over, or taken.
class SeasonPassCardFadingVisual : public CardPart {
public:
    FIELD() float transparencyAnimDuration = 0.6f, transparencyAnimValue = 0.55f;
    FIELD() engine::Curve transparencyAnimCurve = engine::Curve::Linear();
    FIELD() float animationDelay = 0;
    virtual void SetAlpha(float alpha);
    Routine<> Fade();

protected:
    float AlphaOf(const CardState& card) const;
};

class COMPONENT() SeasonPassCardFrameVisual : public SeasonPassCardFadingVisual {  // has a look of its own then
public:
    void Show(const CardState& card, const CardServices& services) override;
};
class COMPONENT() SeasonPassCardItemDisplayVisual : public SeasonPassCardFadingVisual {
public:
    void Show(const CardState& card, const CardServices& services) override;
};
class COMPONENT() SeasonPassCardGameItemGraphicVisual : public CardPart {
public:
    void Show(const CardState& card, const CardServices& services) override;
};
class COMPONENT() SeasonPassCardQuantityLabelVisual : public SeasonPassCardFadingVisual {
public:
    SeasonPassCardQuantityLabelVisual() { transparencyAnimValue = 0.85f; }             // it stays legible
    FIELD() engine::Color defaultColor{1, 1, 1, 1}, specialColor{1, 0.93f, 0.35f, 1};  // while it is doubled
    void Show(const CardState& card, const CardServices& services) override;
};
class COMPONENT() SeasonPassCardChestVisual : public SeasonPassCardFadingVisual {
public:
    void Show(const CardState& card, const CardServices&) override;
    void SetAlpha(float alpha) override;
};
class COMPONENT() SeasonPassCardShimmerVisual : public CardPart {  // of a chest, until it is taken
public:
    void Show(const CardState& card, const CardServices& services) override;
};
class COMPONENT() SeasonPassCardCheckMarkVisual : public CardPart {
public:
    void Show(const CardState& card, const CardServices&) override { GetObject().SetActive(card.isTaken); }
};
class COMPONENT() SeasonPassCardClaimableEffectVisual : public CardPart {
public:
    void Show(const CardState& card, const CardServices& services) override {
        GetObject().SetActive(card.canClaim && !services.isWeak);
    }
};
class COMPONENT() SeasonPassCardClaimButtonVisual : public CardPart {
public:
    void Show(const CardState& card, const CardServices&) override { GetObject().SetActive(card.canClaim); }
};
class COMPONENT() SeasonPassCardLockVisual : public CardPart {
public:
    FIELD() std::string animationName = "Unlock";
    void Show(const CardState& card, const CardServices&) override { GetObject().SetActive(card.isLocked); }
    Routine<> Unlock();  // it springs open and falls
    void Refuse();
};
class COMPONENT() SeasonPassCardRibbonVisual : public CardPart {  // it does not wait for ever
public:
    FIELD() Handle<Object> twice, lastCall;
    void Show(const CardState& card, const CardServices&) override {
        GetObject().SetActive(card.group.IsTimeLimited() && !card.isOver && !card.isReached);
        twice->SetActive(card.group.IsDoubleUp());
        lastCall->SetActive(card.group.IsLastCall());
    }
};
class COMPONENT() SeasonPassCardTimerVisual : public CardPart {
public:
    void Show(const CardState& card, const CardServices&) override;
};

class COMPONENT() SeasonPassCardVisual : public Component {
public:
    Event<> Claimed;  // the player takes it
    Event<> Tapped;   // he wants to know what it is
    Event<> TimerTapped;

    void Show(const CardState& card, const CardServices& services);
    Routine<> DropRibbon() const;  // he was in time
    Routine<> Expire() const;      // its time has run out: clock and ribbon leave, and what he gets no more fades
    template <class Part> Part* Find() const { return GetObject().FindBelow<Part>(engine::Inactive::Include); }

    HANDLER void ClaimClicked() { Claimed.Raise(); }
    HANDLER void CardClicked() { Tapped.Raise(); }
    HANDLER void TimerClicked() { TimerTapped.Raise(); }
};

// ---- The columns ----

class COMPONENT() SeasonPassMainViewRewardColumnVisual : public Component {
public:
    FIELD() Handle<Object> premiumCardPivot, freeCardPivot;
    FIELD() Handle<ui::UILabel> stageLabel;
    FIELD() Handle<ui::UISprite> stageIcon;
    FIELD() Handle<Object> stageGiftIcon;                   // on the first one, in place of a number
    FIELD() std::vector<std::string> badges;                // its looks, by SeasonPassStageBadge
    FIELD() std::vector<Handle<ui::UIFontStyle>> numbers;   // and those of the number on it
    FIELD() Handle<Object> darkStage;                       // before it: only great ones shine from afar
    FIELD() Handle<Object> scrim;                           // still to be reached
    FIELD() Handle<engine::SkeletalAnimation> lockDivider;  // stands before the first of these
    FIELD() std::string lockAnimationName = "Lock", unlockAnimationName = "Unlock";

    void ShowBadge(SeasonPassStageBadge badge);
    Object& Pivot(Side side) const { return side == Side::Free ? *freeCardPivot : *premiumCardPivot; }
    Routine<> AnimateLockDivider(bool isLocking);
};

// The columns exist only while they are in sight: a season has eighty cards.
class COMPONENT() SeasonPassMainViewScrollList : public Component {
public:
    FIELD() Handle<engine::Template> categoryColumn, rewardColumn;
    FIELD() Handle<SeasonPassCardTypesPriorityOrder> cardTypes;
    FIELD(0) Handle<SeasonPassRewardCardAppearanceData> appearances;
    FIELD() float rewardScrollDuration = 0.6f;
    FIELD() engine::Curve rewardScrollCurve = engine::Curve::EaseInOut();
    FIELD() bool useDynamicScrollDuration = false;  // shorter to what is near, and none to the first stages

    struct Content {
        std::vector<SeasonPassStageBadge> stages;
        std::function<CardState(Side side, int stage)> card;
        std::function<bool(int stage)> isReached;
        CardServices services;
    };
    void Initialize(Content content);
    void Refresh(bool hidesGate = false);  // all that is in sight; the gate may be about to close before his eyes
    // What has just come there.
    Routine<> PopInButtons(const std::vector<int>& stages, Side side) const;
    Routine<> PopInClocks(int stage) const;
    SeasonPassStageBadge BadgeOf(int stage) const {  // also of one that the service has added since
        return stage <= CountStages() ? content->stages[static_cast<size_t>(stage - 1)] : SeasonPassStageBadge::BRONZE;
    }
    void SetScrollToStage(int stage);
    Routine<> AnimateScrollToStage(int stage, std::optional<float> seconds = {});
    SeasonPassMainViewRewardColumnVisual* Column(int stage) const;  // none while it is out of sight
    SeasonPassCardVisual* Card(Side side, int stage) const;
    std::vector<int> InSight() const;

    Event<Side, int> Claimed, Tapped, TimerTapped;

private:
    friend class SeasonPassColumnPlace;
    struct Shown;
    ui::UIListPanelBase& Panel() const { return *GetObject().Get<ui::UIListPanelBase>(); }
    void Appear(int stage, Object& place);
    void Disappear(int stage) { shown.erase(stage); }
    void Fill(Shown& column);
    template <class Part> Routine<> PopIn(const std::vector<int>& stages, const std::vector<Side>& sides) const;
    float ScrollDurationTo(int stage) const;
    int CountStages() const { return static_cast<int>(content->stages.size()); }
    foundation::SceneObjectPool& PoolOf(const Handle<engine::Template>& look);

    struct ShownCard {
        foundation::ScopedPoolInstance instance;
        On claimed, tapped, timerTapped;
    };
    struct Shown {
        int stage;
        foundation::ScopedPoolInstance column;
        std::vector<ShownCard> cards;  // premium, free
    };
    std::optional<Content> content;
    std::map<const engine::Template*, std::unique_ptr<foundation::SceneObjectPool>> pools;
    std::map<int, Shown> shown;
    bool isGateHidden = false;
    int focused = 0;  // the stage that it was scrolled to
};

// Stands in the list for a column.
class COMPONENT() SeasonPassColumnPlace : public Component, public ui::IScrollVisibility {
public:
    void Initialize(SeasonPassMainViewScrollList& owner, int number) { list = owner, stage = number; }
    bool ElementIsVisible() const override { return isVisible; }
    void SetElementIsVisible(bool visible) override;

private:
    Handle<SeasonPassMainViewScrollList> list;
    int stage = 0;
    bool isVisible = false;
};

}  // namespace features::season
