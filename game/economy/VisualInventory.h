#pragma once

// The inventory as the player sees it. A reward is his at once, but the counters wait until it has flown to them:
//
//     auto reward = transactions.CreateTransaction();          // the counters stand still from now on
//     reward->Add({"Coin", 50}, "LevelReward");                // he has them
//     co_await reward->Animate([&](auto&) { return chest.Position(); });    // five coins fly, the counter follows
//
// What is given while nobody can show it is left out of the counters until somebody does (`ShowLater`, `NotSeen`).
//
// Counters are InventoryLabels in the templates of views; a kind `counter` has one. Things fly to the counter of the
// topmost view that shows the item.

#include "game/economy/FlyingItems.h"
#include "game/economy/InventoryCounters.h"

namespace economy {

class VisualInventory {
public:
    VisualInventory(InventoryService& inventory, RewardArea& rewardArea);

    Event<const std::string&> VisualInventoryChanged;                      // its amount may have changed
    Event<const std::string&, int, int> AnimationStarted, AnimationEnded;  // item, first and last amount
    Event<const std::string&> ItemLanded;  // one of those that fly has come to its counter
    // Asks how many of an item he has, but will only see later: whoever is going to show some adds them.
    Event<const std::string&, int&> NotSeen;
    int AmountNotSeen(const std::string& item) const;
    RewardArea& RewardAreaModel;

    int GetVisualAmount(const std::string& item) const { return std::max(0, ExactAmount(item)); }
    void SetVisualAmount(const std::string& item, int amount);  // shown while the counters stand still
    void MoveVisualAmount(const std::string& item, int by) { SetVisualAmount(item, ExactAmount(item) + by); }

    std::shared_ptr<InventoryItemAnimator> CreateAnimator(InventoryItemAnimator::Options options = {});
    Routine<> Animate(std::vector<ItemAmount> items, StartPoint itemPositions);
    Routine<> AnimateDeltaValues(std::vector<ItemAmount> items, StartPoint itemPositions);

    // The counters stand still from the first pause to the last unpause.
    void PauseUpdates() { Hold(pauses); }
    void UnpauseUpdates() { Release(pauses); }
    void ResetUpdates();
    // He has these, and will see them come: until the last copy of this is gone, the counters stand still without them.
    std::shared_ptr<void> HoldBack(const std::vector<ItemAmount>& items);
    bool IsFrozen() const { return pauses > 0 || animations > 0; }

private:
    friend class InventoryItemAnimator;
    void Hold(int& count);
    void Release(int& count);
    void TakeSnapshot();
    void TellOfDifferences();
    // Below 0 once he has spent some of what he has not seen yet.
    int ExactAmount(const std::string& item) const;
    int AmountSeen(const std::string& item) const;  // with what is flying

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
    virtual void ShowLater() {}  // nobody can show it yet: the counters go on, without it
    virtual void BeginShow() {}  // they stand still, as they were before it came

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
    ~VisualInventoryTransaction() override {
        if (notSeen) BeginShow();  // there will be none
        Resume();
    }
    Routine<> Animate(StartPoint itemPositions) override;
    void ShowLater() override;
    void BeginShow() override;

private:
    void Resume() {
        if (std::exchange(isPaused, false)) visual.UnpauseUpdates();
    }
    VisualInventory& visual;
    bool isPaused = true;
    std::optional<On> notSeen;  // he has it, but there was no show
};

class VisualInventoryDeltaValuesTransaction final : public InventoryItemTransaction {  // shows what was granted before
public:
    explicit VisualInventoryDeltaValuesTransaction(VisualInventory& visual) : visual(visual) {}
    Routine<> Animate(StartPoint itemPositions) override;
    void BeginShow() override { withoutIt = visual.HoldBack(GetItems()); }

private:
    VisualInventory& visual;
    std::shared_ptr<void> withoutIt;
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

}  // namespace economy
