#include "game/economy/TimedItems.h"

#include "game/composition/LifeCycle.h"
#include "game/economy/Inventory.h"
#include "game/persistence/TimeTracker.h"
#include "game/persistence/UserSettings.h"

namespace economy {

using persistence::Timer;

static void CheckThatItExists(const InventoryService& inventory, const std::string& item) {
    if (!inventory.DoesItemExist(item))
        throw std::invalid_argument(
            fmt::format("The item {} doesn't exist in the inventory definitions database", item));
}

// ---- Unlimited ----

constexpr std::string_view keyEnd = "_TimeStamp";

static std::string KeyOf(const std::string& item) { return item + std::string(keyEnd); }

UnlimitedItemsService::UnlimitedItemsService(InventoryService& inventory, persistence::TimeTracker& timers)
    : inventory(inventory), timers(timers) {
    expired = On(timers.TimerExpired, [this](const Timer& timer) {
        const std::string key = timer.GetIdentifier();
        if (!key.ends_with(keyEnd)) return;
        this->timers.RemoveTimer(key);
        UnlimitedItemExpired.Raise(key.substr(0, key.size() - keyEnd.size()));
    });
}

void UnlimitedItemsService::Add(const std::string& item, int seconds, std::string analyticsTag,
                                std::string purchaseSessionId, std::string purchaseTransactionId) {
    if (seconds < 0) throw std::invalid_argument(fmt::format("Should not Add Negative time : {}", seconds));
    CheckThatItExists(inventory, item);
    const int previous = GetTimeLeft(item);
    timers.AddTimer(KeyOf(item), static_cast<int>(std::min<int64_t>(int64_t{seconds} + previous, INT32_MAX)));
    UnlimitedItemAdded.Raise(
        {item, seconds, std::move(analyticsTag), std::move(purchaseSessionId), std::move(purchaseTransactionId)},
        previous);
}

int UnlimitedItemsService::GetTimeLeft(const std::string& item) const {
    const auto timer = timers.GetTimer(KeyOf(item));
    return timer ? timer->GetTimeLeftInSeconds() : 0;
}

// ---- Regenerating ----

RegenerationItemService::RegenerationItemService(InventoryService& inventory, persistence::TimeTracker& timers,
                                                 persistence::UserSettings& settings,
                                                 composition::ApplicationLifeCycleEvents& life)
    : inventory(inventory), timers(timers) {
    expired = On(timers.TimerExpired, [this](const Timer& timer) {
        const auto item = std::ranges::find(items, timer.GetIdentifier(), &RegenerationItem::timerKey);
        if (item != items.end()) Complete(*item, timer);
    });
    changed = On(inventory.InventoryChanged, [this](const ItemChangeInfo& change) {
        if (Find(change.Item)) Evaluate(At(change.Item));
    });
    booted = On(life.BootCompleted, [this] { EvaluateAll(); });
    synced = On(settings.SettingsSynced, [this] { EvaluateAll(); });
}

const RegenerationItemService::RegenerationItem* RegenerationItemService::Find(const std::string& item) const {
    const auto found = std::ranges::find(items, item, &RegenerationItem::itemToGenerate);
    return found == items.end() ? nullptr : &*found;
}

RegenerationItemService::RegenerationItem& RegenerationItemService::At(const std::string& item) {
    if (auto* found = Find(item)) return const_cast<RegenerationItem&>(*found);
    throw std::invalid_argument(fmt::format("no generation for the item {} found !", item));
}

void RegenerationItemService::Register(const std::string& item, int maxItems, int seconds) {
    CheckThatItExists(inventory, item);
    if (seconds < 1) throw std::invalid_argument("The generation time should always be positive!");
    if (maxItems <= 0) throw std::invalid_argument("The max items should always be positive!");
    if (Find(item)) throw std::logic_error("Item already registered!");
    items.push_back({item, "RegeneratingItemService_" + item, maxItems, seconds, seconds});
}

int RegenerationItemService::GetTimeLeft(const std::string& item) const {
    auto* found = Find(item);
    const auto timer = found ? timers.GetTimer(found->timerKey) : nullptr;
    return timer ? timer->GetTimeLeftInSeconds() : 0;
}

void RegenerationItemService::SetMaxItems(const std::string& item, int amount) {
    At(item).maxItems = amount;
    Evaluate(At(item));
}

void RegenerationItemService::OverrideDuration(const std::string& item, int seconds) {
    auto& found = At(item);
    if (timers.HasTimer(found.timerKey)) timers.AddTimer(found.timerKey, seconds);
}

void RegenerationItemService::EvaluateAll() {
    for (auto& item : items) Evaluate(item);
}

// A timer runs exactly while something is missing.
void RegenerationItemService::Evaluate(RegenerationItem& item) {
    const bool isFull = inventory.GetAmount(item.itemToGenerate) >= item.maxItems;
    const bool isRunning = timers.HasTimer(item.timerKey);
    if (isRunning && isFull) timers.RemoveTimer(item.timerKey);
    if (!isRunning && !isFull) timers.AddTimer(item.timerKey, item.remainingTimeForNextItem);
}

void RegenerationItemService::Complete(RegenerationItem& item, const Timer& timer) {
    const int missing = item.maxItems - inventory.GetAmount(item.itemToGenerate);
    const int over = std::max(timer.GetTimePassedInSeconds() - timer.GetDuration(), 0);
    const int earned = std::clamp(over / item.seconds + 1, 0, std::max(missing, 0));
    item.remainingTimeForNextItem = item.seconds - over % item.seconds;
    if (earned > 0) inventory.Add(item.itemToGenerate, earned, std::nullopt);
    timers.RemoveTimer(item.timerKey);
    Evaluate(item);
    item.remainingTimeForNextItem = item.seconds;
    if (earned > 0) RegenerationCompleted.Raise(item.itemToGenerate);
}

}  // namespace economy
