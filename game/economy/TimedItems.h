#pragma once

// Items that go by the clock, also while the game is closed.
//
//     unlimited.Add("BoosterBomb_Unlimited", 1800, "Gift");                  // half an hour of free bombs
//     regeneration.Register("Life", 5, 1800);                                // one in half an hour, up to five

#include "engine/base/Event.h"
#include "game/foundation/Names.h"

namespace composition {
class ApplicationLifeCycleEvents;
}
namespace persistence {
class TimeTracker;
class Timer;
class UserSettings;
}  // namespace persistence

namespace economy {

class InventoryService;
struct ItemChangeInfo;

class UnlimitedItemsService {
public:
    UnlimitedItemsService(InventoryService& inventory, persistence::TimeTracker& timers);

    Event<const ItemChangeInfo&, int> UnlimitedItemAdded;  // and the seconds that were left before
    Event<const std::string&> UnlimitedItemExpired;

    void Add(const std::string& item, int seconds, std::string analyticsTag = {}, std::string purchaseSessionId = {},
             std::string purchaseTransactionId = {});
    bool Exists(const std::string& item) const { return GetTimeLeft(item) >= 1; }
    int GetTimeLeft(const std::string& item) const;  // seconds

private:
    InventoryService& inventory;
    persistence::TimeTracker& timers;
    On expired;
};

class RegenerationItemService {
public:
    RegenerationItemService(InventoryService& inventory, persistence::TimeTracker& timers,
                            persistence::UserSettings& settings, composition::ApplicationLifeCycleEvents& life);

    Event<const std::string&> RegenerationCompleted;

    void Register(const std::string& item, int maxItems, int seconds);
    int GetTimeLeft(const std::string& item) const;  // seconds to the next one; 0 if none is coming
    int GetMaxItems(const std::string& item) const {
        return const_cast<RegenerationItemService*>(this)->At(item).maxItems;
    }
    void SetMaxItems(const std::string& item, int amount);
    void OverrideDuration(const std::string& item, int seconds);  // of the one that is coming

private:
    struct RegenerationItem {
        std::string itemToGenerate, timerKey;
        int maxItems, seconds;
        int remainingTimeForNextItem;
    };
    RegenerationItem& At(const std::string& item);
    const RegenerationItem* Find(const std::string& item) const;
    void Evaluate(RegenerationItem& item);
    void EvaluateAll();
    void Complete(RegenerationItem& item, const persistence::Timer& timer);

    InventoryService& inventory;
    persistence::TimeTracker& timers;
    std::deque<RegenerationItem> items;
    On expired, changed, booted, synced;
};

}  // namespace economy
