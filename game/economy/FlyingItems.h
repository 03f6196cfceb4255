#pragma once

// How items fly between a place and their counter, which follows them. A reward does so by itself (VisualInventory.h); who
// shows something else makes an InventoryItemAnimator.

#include "engine/scene/Object.h"
#include "game/economy/Items.h"
#include "game/foundation/Routine.h"

namespace economy {

class InventoryItemMetaData;
class InventoryService;
class VisualInventory;
struct ItemChangeInfo;

using StartPoint = std::function<Vec3(const std::string& item)>;  // in the world

class IFlyingItemsAnimator {
public:
    virtual ~IFlyingItemsAnimator() = default;
    Event<Object&> ItemCreated, ItemDestroyed;
    float Progress = 0;               // the part of them that has landed
    std::vector<float> ItemProgress;  // how far the time of each has gone, from 0 to 1
    virtual Routine<> AnimateFlyingItems(std::string item, int layer, Vec3 source, Vec3 destination,
                                         int visibleItems) = 0;
    virtual void InterruptAnimation() {}
};

// Up to five pictures of the item, one after the other; the first leaves after a delay.
class FlyingItemsAnimator : public IFlyingItemsAnimator {
public:
    explicit FlyingItemsAnimator(const InventoryItemMetaData& metaData, float delay = 0)
        : metaData(metaData), delay(delay) {}
    Routine<> AnimateFlyingItems(std::string item, int layer, Vec3 source, Vec3 destination, int visibleItems) override;

private:
    static constexpr int MAX_ITEMS = 5;
    virtual Routine<> Move(Handle<Object> picture, Vec3 source, Vec3 destination);  // all the way
    Routine<> Fly(int layer, Vec3 source, Vec3 destination, float wait, float progress);
    const InventoryItemMetaData& metaData;
    const float delay;
};

// A filter for who shows only what has been paid.
bool IsPaidInCoins(const std::string& item, int changeByAmount);

// Shows changes one after the other. Made by VisualInventory::CreateAnimator; it gathers what changes, and Animate runs
// that once. While it lives the counters stand still.
class InventoryItemAnimator final : public std::enable_shared_from_this<InventoryItemAnimator> {
public:
    using AmountChanged = std::function<void(int)>;
    // What a button does in place of flying pictures: the amount changes once it calls.
    using ButtonImpact = std::function<Routine<>(std::function<void()> halfWay)>;
    struct Options {
        std::shared_ptr<IFlyingItemsAnimator> flyingItemsAnimator;                // none: pictures of the item
        std::function<bool(const std::string& item, int changeByAmount)> filter;  // none: all changes
        bool reportInstantly = true;                                              // the counters stand still at once
        bool initialize = true;                                                   // gathers changes of the inventory
    };
    InventoryItemAnimator(VisualInventory& visual, InventoryService& inventory, Options options);
    ~InventoryItemAnimator() { ReportEnd(); }

    Event<Object&> ItemCreated, ItemDestroyed;  // flying pictures
    bool ShouldDisableInput = true, ReverseAnimation = false;
    float AmountChangeThreshold = 0.99f;  // rounds up; 0.5 rounds to the nearest

    void AddItemChangeAnimation(const ItemChangeInfo& change, AmountChanged amountChanged);
    void AddAnimatingItem(const std::string& item, int changeByAmount);  // a change that has happened
    void AddAnimatingItem(const std::string& item, int startAmount, int endAmount);
    void AddAnimatingItem(const std::string& item, int startAmount, int endAmount, ButtonImpact impact);
    void AddAnimatingItemTransaction(const std::string& item, int changeByAmount);  // from what the counter shows
    void RemoveAnimationsOfType(const std::string& item);
    void ClearAnimations() { animations.clear(); }
    void InterruptAnimation();

    Routine<> Animate(StartPoint startPoint, bool reportStartAnimation = true);
    // One by itself, which the caller runs.
    Routine<> AnimateInventoryItem(Vec3 from, std::string item, int startAmount, int endAmount,
                                   AmountChanged amountChanged);

private:
    struct Flight {
        std::string item;
        int startAmount, endAmount;
        AmountChanged amountChanged;
        ButtonImpact impact = {};  // none: pictures fly
    };
    void ReportStart();
    void ReportEnd();
    Routine<> Run(Flight flight);
    Routine<> Fly(Flight flight, std::string to, int visibleItems);
    AmountChanged ShowAmountOf(std::string item, int startAmount, int endAmount);

    VisualInventory& visual;
    InventoryService& inventory;
    const Options options;
    std::vector<Flight> animations;
    StartPoint startPoint;
    bool wasStarted = false;
    On changed;
};

}  // namespace economy
