#pragma once

// How a reward is shown. A feature grants items in a transaction, writes on a record how that shall look, and runs the
// flow that the composition's factory makes of it:
//
//     auto reward = transactions.CreateTransaction();
//     reward->Add({{"Coin", 50}}, "DailyGift");                       // they are the player's from now on
//     auto gift = std::make_shared<DefaultGiftRewardData>();
//     gift->Transaction = reward;
//     co_await flows.CreateRewardFlow(gift);                          // the gift opens, the coins fly to their counter
//
// RewardGiver (game/feature) does these five lines in one. A flow grants nothing: whoever closes the game meanwhile
// misses a show, not a coin.

#include "engine/base/Math.h"
#include "engine/scene/Object.h"
#include "game/foundation/Routine.h"

namespace economy {

class InventoryItemTransaction;

class IRewardData {
public:
    virtual ~IRewardData() = default;
    std::shared_ptr<InventoryItemTransaction> Transaction;
};

// The items come out, wait for a tap and fly to their counters.
class DefaultRewardData : public IRewardData {
public:
    bool BlockOtherViews = false;
    std::string Context;  // who gives it, such as "BattleRoyaleStageReward"; told when the flow has ended
};

enum class GiftRewardTier { Regular = -1, Silver = 0, Gold = 1, Bronze = 2, Diamond = 3 };

// A parcel or a chest that a feature brings along. Whoever shows it takes its object, calls Init and runs the routines.
class IVisualGift {
public:
    virtual ~IVisualGift() = default;
    Event<> Click;
    virtual void Init(int tier) = 0;  // hidden from now on, until it appears
    virtual Routine<> Appear() = 0;
    virtual Routine<> Disappear() = 0;
    virtual Routine<> AnimateOpen() = 0;
    virtual engine::Object& GetSceneObject() = 0;
};

// The same out of a gift that opens first.
class DefaultGiftRewardData : public DefaultRewardData {
public:
    GiftRewardTier RewardTier = GiftRewardTier::Bronze;
    std::vector<GiftRewardTier> MoreGifts;  // stand beside it, and open with it
    bool TapToOpen = true;
    std::string RewardText;
    bool BlockOtherViews = true;  // of the gift's view; the other one is for those who know only the plain record
    bool AreLabelsHidden = false;
    bool HasChestVisuals = false;
    std::string ItemSpecificText;
    Handle<IVisualGift> CustomVisualGift;
};

// Each item pops up where it was earned. No view, no tap.
class QuickRewardData : public IRewardData {
public:
    Vec3 WorldPos{0, 0, 0};
    int Layer = 0;  // below 1: that of the topmost view
};

using IRewardFlow = IFiberRunnable;

class IRewardFlowFactory {
public:
    virtual ~IRewardFlowFactory() = default;
    virtual std::shared_ptr<IRewardFlow> CreateRewardFlow(std::shared_ptr<IRewardData> rewardData) = 0;
};

}  // namespace economy
