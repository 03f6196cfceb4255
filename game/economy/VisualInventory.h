#pragma once

// The inventory as the player sees it. A reward is his at once, but the counters wait until it has flown to them:
//
//     auto reward = transactions.CreateTransaction();          // the counters stand still from now on
//     reward->Add({"Coin", 50}, "LevelReward");                // he has them
//     co_await reward->Animate([&](auto&) { return chest.Position(); });    // five coins fly, the counter follows
//
// Counters are InventoryLabels in the templates of views; a kind `counter` has one. Things fly to the counter of the
// topmost view that shows the item.

#include "engine/scene/Object.h"
#include "game/composition/ComponentLifecycle.h"
#include "game/composition/SystemComposer.h"
#include "game/economy/Items.h"
#include "game/foundation/Routine.h"
#include "game/ui/Names.h"

namespace views {
class UIController;
}

namespace economy {

class InventoryItemMetaData;
class InventoryService;
class VisualInventory;
struct ItemChangeInfo;

// ---- Counters ----

class COMPONENT() InventoryLabel : public engine::Component {
public:
    FIELD() Handle<ui::UILabel> label;  // none: the first one below
    FIELD() std::string inventoryType;
    std::function<void()> AmountChanged;
    int BaseValue = 0;  // counts from here

    void StartListen(VisualInventory& inventory);
    void StopListen() {
        changed.End();
        landed.End();
    }
    void SetBaseValueToCurrent();

private:
    void UpdateLabel();
    Routine<> Pulse();  // the child "icon"
    VisualInventory* visualInventory = nullptr;
    On changed, landed;
    Fiber pulse;
};

// Where items fly to.
class COMPONENT() InventoryCollectTarget : public engine::Component {
public:
    FIELD() std::string typeToCollect;  // none: the item of the label beside it
    const std::string& TypeToCollect() const;
};

class RewardArea {
public:
    explicit RewardArea(views::UIController& views);
    // On the highest layer; of several there, in the view that came first.
    InventoryCollectTarget* GetTargetPosition(const std::string& item) const;
    void RegisterTarget(Object& view) { targets.emplace_back(&view); }
    void UnregisterTarget(Object& view) { std::erase(targets, Handle<Object>(&view)); }

private:
    std::vector<Handle<Object>> targets;
    On created, destroyed;
};

// ---- Flights ----

using StartPoint = std::function<Vec3(const std::string& item)>;  // in the world

class IFlyingItemsAnimator {
public:
    virtual ~IFlyingItemsAnimator() = default;
    Event<Object&> ItemCreated, ItemDestroyed;
    float Progress = 0;  // the part of them that has landed
    virtual Routine<> AnimateFlyingItems(std::string item, int layer, Vec3 source, Vec3 destination,
                                         int visibleItems) = 0;
    virtual void InterruptAnimation() {}
};

// Up to five pictures of the item, one after the other.
class FlyingItemsAnimator final : public IFlyingItemsAnimator {
public:
    explicit FlyingItemsAnimator(const InventoryItemMetaData& metaData, float size = 80)
        : metaData(metaData), size(size) {}
    Routine<> AnimateFlyingItems(std::string item, int layer, Vec3 source, Vec3 destination, int visibleItems) override;

private:
    static constexpr int MAX_ITEMS = 5;
    Routine<> Fly(int layer, Vec3 source, Vec3 destination, float delay, float progress);
    const InventoryItemMetaData& metaData;
    const float size;
};

// Shows changes one after the other. Made by VisualInventory::CreateAnimator; it gathers what changes, and Animate runs
// that once. While it lives the counters stand still.
class InventoryItemAnimator final : public std::enable_shared_from_this<InventoryItemAnimator> {
public:
    using AmountChanged = std::function<void(int)>;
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
    void AddAnimatingItemTransaction(const std::string& item, int changeByAmount);  // from what the counter shows
    void RemoveAnimationsOfType(const std::string& item);
    void ClearAnimations() { animations.clear(); }
    void InterruptAnimation();

    Routine<> Animate(StartPoint startPoint, bool reportStartAnimation = true);

private:
    struct Flight {
        std::string item;
        int startAmount, endAmount;
        AmountChanged amountChanged;
    };
    void ReportStart();
    void ReportEnd();
    Routine<> Run(Flight flight);
    AmountChanged ShowAmountOf(std::string item, int startAmount, int endAmount);

    VisualInventory& visual;
    InventoryService& inventory;
    const Options options;
    std::vector<Flight> animations;
    StartPoint startPoint;
    bool wasStarted = false;
    On changed;
};

class VisualInventory {
public:
    VisualInventory(InventoryService& inventory, RewardArea& rewardArea);

    Event<const std::string&> VisualInventoryChanged;                      // its amount may have changed
    Event<const std::string&, int, int> AnimationStarted, AnimationEnded;  // item, first and last amount
    Event<const std::string&> ItemLanded;  // one of those that fly has come to its counter
    RewardArea& RewardAreaModel;

    int GetVisualAmount(const std::string& item) const;
    void SetVisualAmount(const std::string& item, int amount);  // shown while the counters stand still

    std::shared_ptr<InventoryItemAnimator> CreateAnimator(InventoryItemAnimator::Options options = {});
    Routine<> Animate(std::vector<ItemAmount> items, StartPoint itemPositions);
    Routine<> AnimateDeltaValues(std::vector<ItemAmount> items, StartPoint itemPositions);

    // The counters stand still from the first pause to the last unpause.
    void PauseUpdates() { Hold(pauses); }
    void UnpauseUpdates() { Release(pauses); }
    void ResetUpdates();

private:
    friend class InventoryItemAnimator;
    bool IsFrozen() const { return pauses > 0 || animations > 0; }
    void Hold(int& count);
    void Release(int& count);
    void TakeSnapshot();
    void TellOfDifferences();

    InventoryService& inventory;
    std::map<std::string, int> snapshot;
    std::map<std::string, int> onTheWay;  // what animations have yet to bring
    int pauses = 0, animations = 0;
    On changed;
};

// ---- Transactions ----

// What is given in one go. The kinds differ in whether they grant it and whether they show it.
class InventoryItemTransaction {  // neither
public:
    virtual ~InventoryItemTransaction() = default;
    void Add(const ItemAmount& item, const std::string& analyticsTag) { Add(std::vector{item}, analyticsTag); }
    void Add(const std::vector<ItemAmount>& rewardItems, const std::string& analyticsTag);
    std::vector<ItemAmount> GetItems() const { return ItemAmount::GetMergedItems(items); }
    void ClearItems() { items.clear(); }
    virtual Routine<> Animate(StartPoint) { co_return; }
    // Nobody shows it yet: the counters go on, with it in them, and go back by it once it is shown.
    virtual void ShowLater() {}
    virtual bool IsCounted() const { return false; }

protected:
    // Gives what it became: double stars are lives once all levels are won.
    virtual ItemAmount Grant(const ItemAmount& item, const std::string& /*analyticsTag*/) { return item; }

private:
    std::vector<ItemAmount> items;
};

class InventoryTransaction : public InventoryItemTransaction {  // grants
public:
    explicit InventoryTransaction(InventoryService& inventory) : inventory(inventory) {}

protected:
    ItemAmount Grant(const ItemAmount& item, const std::string& analyticsTag) override;
    InventoryService& inventory;
};

class VisualInventoryTransaction final : public InventoryTransaction {  // grants, and shows
public:
    VisualInventoryTransaction(InventoryService& inventory, VisualInventory& visual)
        : InventoryTransaction(inventory), visual(visual) {
        visual.PauseUpdates();
    }
    ~VisualInventoryTransaction() override { Resume(); }
    Routine<> Animate(StartPoint itemPositions) override;
    void ShowLater() override { Resume(); }
    bool IsCounted() const override { return !isPaused; }

private:
    void Resume() {
        if (std::exchange(isPaused, false)) visual.UnpauseUpdates();
    }
    VisualInventory& visual;
    bool isPaused = true;
};

class VisualInventoryDeltaValuesTransaction final : public InventoryItemTransaction {  // shows what was granted before
public:
    explicit VisualInventoryDeltaValuesTransaction(VisualInventory& visual) : visual(visual) {}
    Routine<> Animate(StartPoint itemPositions) override;
    bool IsCounted() const override { return true; }

private:
    VisualInventory& visual;
};

class IInventoryTransactionFactory {
public:
    virtual ~IInventoryTransactionFactory() = default;
    virtual std::shared_ptr<InventoryItemTransaction> CreateTransaction() = 0;
};
class VisualInventoryTransactionFactory final : public IInventoryTransactionFactory {
public:
    VisualInventoryTransactionFactory(InventoryService& inventory, VisualInventory& visual)
        : inventory(inventory), visual(visual) {}
    std::shared_ptr<InventoryItemTransaction> CreateTransaction() override {
        return std::make_shared<VisualInventoryTransaction>(inventory, visual);
    }

private:
    InventoryService& inventory;
    VisualInventory& visual;
};
class VisualInventoryDeltaValuesTransactionFactory final : public IInventoryTransactionFactory {
public:
    explicit VisualInventoryDeltaValuesTransactionFactory(VisualInventory& visual) : visual(visual) {}
    std::shared_ptr<InventoryItemTransaction> CreateTransaction() override {
        return std::make_shared<VisualInventoryDeltaValuesTransaction>(visual);
    }

private:
    VisualInventory& visual;
};

struct VisualInventorySystem : composition::SystemComposer {
    struct Needs {
        InventoryService& inventory;
        views::UIController& views;
    } needs;
    RewardArea rewardArea{needs.views};
    PROVIDES VisualInventory visualInventory{needs.inventory, rewardArea};
    composition::OnComponent<InventoryLabel> labels{composition::Timing::Created,
                                                    [this](auto& label) { label.StartListen(visualInventory); }};
};

}  // namespace economy
