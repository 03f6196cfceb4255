#pragma once

// The screen on which the player sees what he has got. It comes out, alone or out of a gift, waits for a tap and flies to
// its counters, which count up as it lands. RewardShow.h makes and fills it.
//
// A template with another BasicRewardView may have other counters: whatever carries a RewardReceiverAnimator, and an
// InventoryCollectTarget for each item that flies there. What has none goes to the default receiver; those that get
// nothing are not there.

#include "game/economy/RewardGrid.h"
#include "game/economy/Rewards.h"
#include "game/economy/VisualInventory.h"
#include "game/foundation/HookList.h"
#include "game/views/Chests.h"

namespace rewards {

using namespace economy;

class COMPONENT() REQUIRES(ui::UIElement) RewardReceiverAnimator : public engine::Component {
public:
    FIELD() float duration = 0.65f;          // of a flight
    FIELD() int maxVisualAnimatedItems = 8;  // pictures that one item sends, at most
    FIELD() Vec3 bend{0, 0, 0};              // the way leads past this place, from here
    FIELD() Handle<engine::Template> rewardEndEffect;
    FIELD() Handle<Object> receiverVisuals;  // dented by each hit
    // How far a thing has come on its way. As far it has turned, grown and shrunk, and its amount has faded, unless that has a
    // curve of its own. Its picture fades only by one.
    FIELD() engine::Curve speedAnimationCurve = engine::Curve::EaseInOut();
    FIELD() engine::Curve rewardMovementAnimationCurve, rewardScaleAnimationCurve, rewardLabelFadeAnimationCurve;
    FIELD() engine::Curve rewardSpriteFadeAnimationCurve;
    FIELD() engine::Curve receivedVisualHitWobbleCurve;  // into the dent, and out of it

    std::vector<std::string> GetTypesItReceives() const;
    Routine<> AnimateRewardsToReceiver(Handle<RewardItem> item);

protected:
    void Destroyed() override { dent.Terminate(); }

private:
    float SizeAt(float time, float way, float landed) const;
    void Hit(int layer);
    Fiber dent;
};

// A present or a chest of the game; features bring along others that look their own way.
class COMPONENT() BasicVisualGift : public engine::Component, public IVisualGift {
public:
    FIELD() Handle<views::ChestVisual> chestVisual;
    FIELD() bool isChest = false;  // a present has ribbons in the colour of its tier
    FIELD() std::string skinName;  // looks so whatever its tier; none: as that does
    FIELD() engine::Curve scaleCurve = engine::Curve::Smooth({{0, 0}, {0.6f, 1.12f}, {1, 1}});  // as it comes,
    FIELD() engine::Curve scaleOutCurve = engine::Curve::EaseInOut();                           // and goes
    HANDLER void Clicked() { Click.Raise(); }

    void Init(int tier) override;
    Routine<> Appear() override;
    Routine<> Disappear() override;
    Routine<> AnimateOpen() override;
    Object& GetSceneObject() override { return GetObject(); }
};

// What lies behind gets darker than behind other views, for only what he has got shall shine. So does the light round it come
// and go.
class COMPONENT() REQUIRES(ui::UISprite) RewardBackdrop : public views::UIViewAnimator {
public:
    FIELD() float opacity = 0.6f;
    Routine<> AnimateIn() override { return Fade(0, opacity); }
    Routine<> AnimateOut() override { return Fade(opacity, 0); }

private:
    Routine<> Fade(float from, float to);
};

class COMPONENT() BasicRewardView : public views::UIView {
public:
    FIELD() Handle<RewardBackdrop> shade;
    FIELD() Handle<RewardGrid> rewardGrid;
    FIELD() Handle<Object> rewardsPresenter;  // the gift stands here, and all comes out here
    FIELD() Handle<engine::Template> basicVisualGift;
    FIELD() Handle<engine::Template> chestVisualGift;
    FIELD() Handle<Object> titleObject;  // over a gift
    FIELD() Handle<ui::UILabel> title;
    FIELD() Handle<Object> tapToContinue;
    FIELD() Handle<ui::UIElement> itemContainers;  // the counters; they come from above
    FIELD() Handle<RewardReceiverAnimator> defaultRewardsReceiverAnimator;
    FIELD() bool keepItemsInGrid = false;  // what he gets stays in its row while its pictures fly

    // Seconds.
    FIELD() float delayUntilPresentOpening = 0.35f;
    FIELD() float delayBetweenPresentOpeningAndRewardsComingOut = 0.55f;
    FIELD() float durationRewardsComingOutOfPresent = 0.4f;
    FIELD() float delayBetweenRewardsComingOutOfPresent = 0.12f;
    FIELD() float delayBeforeRewardsFlyingToContainers = 0.1f;  // after the tap
    FIELD() float delayBetweenEachRewardFlyingToItsContainer = 0.15f;

    FIELD() engine::Curve rewardsMovementAnimationCurve = engine::Curve::EaseInOut();  // of things that come out
    FIELD() Vec3 bendComingOut{0, 160, 0};                                             // of their way, from its middle
    FIELD() engine::Curve iconFadeInAnimationCurve;                                    // none: in half that way
    FIELD() engine::Curve labelFadeInAnimationCurve;                                   // none: as the picture
    FIELD() Vec2 bounceScaleTarget{1.12f, 0.88f};                                      // their size as they land,
    FIELD() engine::Curve bounceAnimationCurve;  // and how near they are to it; none: there and back
    FIELD() float bounceAnimationDuration = 0.18f;
    FIELD() engine::Curve dissolveCurve;                                // of the title, as it comes; none: steadily
    FIELD() engine::Curve moveGiftsCurve = engine::Curve::EaseInOut();  // of the first one, as it makes room for more

    // What differs between the flows.
    struct Steps {
        bool tapToOpen = false;      // else a gift opens by itself
        bool tapToContinue = true;   // else all flies at once
        float pauseAtTheEnd = 0.2f;  // once it has landed
    };
    struct HasShownAll {};       // its result, unless others have closed it before
    HookList<> RewardsAnimated;  // all has landed; it stays open for who has something to add
    void Initialize(const InventoryService& inventory, VisualInventory& visualInventory, std::vector<ItemAmount> items,
                    std::shared_ptr<const DefaultGiftRewardData> gift, Steps steps);  // no gift: none

    HANDLER void Tap() { hasTapped = true; }
    HANDLER void ViewWillAppear() override { show.Start(Run()); }
    Routine<> AnimateOut() override;

protected:
    void Destroyed() override {
        show.Terminate();
        titleShow.Terminate();
        tapFading.Terminate();
    }

private:
    static Routine<> ShowTitle(Handle<Object> shown, engine::Curve curve);
    Routine<> Run();
    Routine<> PresentGift();
    Handle<IVisualGift> AddGift(Handle<IVisualGift> added, GiftRewardTier tier);
    Routine<> SetGiftsSideBySide();
    Routine<> WaitForTap(std::string what);
    Routine<> AnimateRewardsIn();
    Routine<> ComeOut(Handle<RewardItem> item, Vec3 place, float delay);
    Routine<> AnimateItemContainersIn();
    void ChangePlaces(const RewardReceiverAnimator& moved, Vec3 left) const;
    Routine<> AnimateGiveRewards();
    Routine<> Give(RewardGrid::RewardGridSlot slot, float delay);

    void FindReceivers();
    int PicturesOf(const ItemAmount& item, const RewardReceiverAnimator& receiver) const;
    Handle<RewardItem> CopyPicture(const RewardItem& item) const;

    const InventoryService* inventory = nullptr;
    VisualInventory* visualInventory = nullptr;
    std::vector<ItemAmount> items;
    std::shared_ptr<const DefaultGiftRewardData> gift;
    Steps steps;
    std::vector<Handle<IVisualGift>> visualGifts;
    std::map<std::string, Handle<RewardReceiverAnimator>> receivers;  // by item
    // The screen's own counters, on which these lie.
    std::vector<std::pair<Handle<RewardReceiverAnimator>, Handle<InventoryCollectTarget>>> covered;
    bool hasTapped = false;
    Fiber show, titleShow, tapFading;
};

}  // namespace rewards
