#include "game/economy/Lives.h"

#include "engine/base/Files.h"
#include "game/composition/LifeCycle.h"
#include "game/economy/Inventory.h"
#include "game/economy/TimedItems.h"
#include "game/foundation/LocalStorage.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"
#include "game/persistence/TimeTracker.h"
#include "game/platform/Notifications.h"

namespace economy {

static const Category category = "Lives";

LivesManager::LivesManager(InventoryService& inventory, UnlimitedItemsService& unlimited,
                           RegenerationItemService& regeneration, persistence::TimeTracker& timers,
                           ConfigurationService& configuration, composition::ApplicationLifeCycleEvents& life,
                           ILocalStorage& storage)
    : inventory(inventory),
      unlimited(unlimited),
      regeneration(regeneration),
      config(configuration.GetConfiguration<LivesConfig>()),
      hasLoggedInBefore(storage.Signed("", "livesManagerHasConnectedFacebookPrev")) {
    if (auto old = timers.GetTimer("InfiniteLivesTimeStamp")) {  // earlier versions named it so
        timers.AddTimer("UnlimitedLives_TimeStamp", old->GetTimeLeftInSeconds());
        timers.RemoveTimer(old->GetIdentifier());
    }
    maxLivesProviders.push_back([this] { return config->NotLoggedInMaxlives; });
    booted = On(life.BootCompleted, [this] { Start(); });
    changed = On(inventory.InventoryChanged, [this](const ItemChangeInfo& change) { HandleChange(change); });
    expired = On(unlimited.UnlimitedItemExpired, [this](const std::string& item) {
        if (item == InventoryItem::UnlimitedLives) UnlimitedLivesExpired.Raise();
    });
    regenerated = On(regeneration.RegenerationCompleted, [this](const std::string& item) {
        if (item == InventoryItem::Life) LifeWasRegenerated.Raise();
    });
}

void LivesManager::Start() {
    maxLives = LargestOffer();
    regeneration.Register(InventoryItem::Life, maxLives, SecondsForOne());
    regeneration.SetMaxItems(InventoryItem::Life, maxLives);  // one may be missing already
    // The record of an earlier run was lost.
    if (!inventory.AllAmounts().contains(InventoryItem::Life)) FillAllLives(std::nullopt);
}

// A wrong value from the server must not end every start of the game.
int LivesManager::SecondsForOne() const {
    const int seconds = config->LifeRegenerationTime;
    if (seconds >= 1) return seconds;
    Log::Error(category, "LifeRegenerationTime is {}; the usual one is used", seconds);
    return LivesConfig().LifeRegenerationTime;
}

void LivesManager::HandleChange(const ItemChangeInfo& change) {
    const bool isGrant = change.ChangeByAmount > 0;
    if (change.Item == InventoryItem::ExtraLives && isGrant) {
        FillAllLives(std::nullopt);
        inventory.Consume(change.Item, change.ChangeByAmount, change.ProductOrCause);
    } else if (change.Item == InventoryItem::UnlimitedLives && isGrant) {
        unlimited.Add(change.Item, change.ChangeByAmount, change.ProductOrCause.value_or(""),
                      change.PurchaseSessionId.value_or(""), change.TransactionId.value_or(""));
        UnlimitedLivesActivated.Raise();
        FillAllLives("unlimited lives");
        inventory.Consume(change.Item, change.ChangeByAmount, change.ProductOrCause);
    } else if (change.Item == InventoryItem::Life) {
        LivesChanged.Raise({GetLivesCount(), maxLives, SecondsForOne()});
    }
}

void LivesManager::FillAllLives(std::optional<std::string> analyticsTag) {
    if (GetLivesCount() < maxLives) inventory.Set(InventoryItem::Life, maxLives, std::move(analyticsTag));
}

void LivesManager::ConsumeOneLife(std::optional<std::string> analyticsTag) {
    inventory.Consume(InventoryItem::Life, 1, std::move(analyticsTag));
}

void LivesManager::UseLifeIfNotUnlimited(std::string analyticsTag) {
    if (!HasUnlimitedLives()) ConsumeOneLife(std::move(analyticsTag));
}

void LivesManager::RegisterMaxLivesProvider(std::function<int()> getMaxLives) {
    maxLivesProviders.push_back(std::move(getMaxLives));
    MaxLivesMayHaveChanged();
}

void LivesManager::MaxLivesMayHaveChanged() {
    if (maxLives == 0) return;  // the start asks them all
    maxLives = LargestOffer();
    regeneration.SetMaxItems(InventoryItem::Life, maxLives);
}

int LivesManager::LargestOffer() const {
    int largest = 1;
    for (auto& getMaxLives : maxLivesProviders) largest = std::max(largest, getMaxLives());
    return largest;
}

void LivesManager::HandleUncompletedLevelAttempt(bool consumesNormalLives, int64_t startedAt) {
    const int seconds = SecondsForOne();
    const int64_t passed = persistence::GetNow() - startedAt;
    if (!consumesNormalLives || HasUnlimitedLives() || passed >= seconds) return;
    ConsumeOneLife("uncompletedLevelAttempt");
    if (const int left = static_cast<int>(seconds - passed); left < GetRegenerationTimeLeft())
        regeneration.OverrideDuration(InventoryItem::Life, left);
}

void LivesManager::HandleLogin() {
    if (engine::ToLower(hasLoggedInBefore->Load()) == "true") return;
    const int before = GetLivesCount();
    FillAllLives(std::nullopt);
    hasLoggedInBefore->Save("True");
    LivesRefilled.Raise(GetLivesCount() - before);
}

LocalLivesNotification::LocalLivesNotification(platform::LocalNotifications& notifications, LivesManager& lives) {
    changed = On(lives.LivesChanged, [&notifications](const LivesChangedInfo& info) {
        constexpr const char* id = "lives_regenerated";
        if (info.maxLives == 0) return;  // his progress comes before the start: what was planned holds
        const int missing = info.maxLives - info.currentLives;
        if (missing <= 0) return notifications.CancelNotification(id);
        notifications.ScheduleNotification(
            {.Id = id,
             .UtcWhen = DateTime::UtcNow().AddSeconds(info.lifeRegenerationTime * missing),
             .Body = L::Get("Lives have re-generated"),
             .IsSmall = true});
    });
}

int LivesManager::GetLivesCount() const { return inventory.Lives(); }
int LivesManager::GetTimeLeftForInfiniteLives() const { return unlimited.GetTimeLeft(InventoryItem::UnlimitedLives); }
int LivesManager::GetRegenerationTimeLeft() const { return regeneration.GetTimeLeft(InventoryItem::Life); }

}  // namespace economy
