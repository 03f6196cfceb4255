#pragma once

// Lives gate level play: an attempt that was played and failed costs one. They come back with time, up to a maximum;
// unlimited lives are a time in which failing costs nothing. Some older names call them infinite.
//
//     if (lives.IsOutOfLives() && !lives.HasUnlimitedLives()) …         // show LivesViews.h in place of the level
//     inventory.Add("UnlimitedLives", 3600, "Gift");                    // an hour of them; "ExtraLives" fills them up
//
// The count is the item "Life" of the inventory.

#include "engine/base/Event.h"
#include "game/composition/SystemComposer.h"
#include "game/foundation/Configuration.h"

namespace composition {
class ApplicationLifeCycleEvents;
}
namespace foundation {
class ILocalStorage;
class ILocalStorageString;
}  // namespace foundation
namespace persistence {
class TimeTracker;
}
namespace platform {
class LocalNotifications;
}

namespace economy {

class InventoryService;
class RegenerationItemService;
class UnlimitedItemsService;
struct ItemChangeInfo;

class ILivesManager {
public:
    virtual ~ILivesManager() = default;
    virtual int GetLivesCount() const = 0;
    virtual bool IsOutOfLives() const = 0;
    virtual bool HasUnlimitedLives() const = 0;
    virtual int GetTimeLeftForInfiniteLives() const = 0;  // seconds
    virtual void UseLifeIfNotUnlimited(std::string analyticsTag) = 0;
};

struct CONFIG("LivesConfig") LivesConfig {
    KEY("LifeRegenerationTime") int LifeRegenerationTime = 1800;  // seconds for one life
    DESCRIPTION("Has no effect: goods show their own time")
    KEY("InfiniteLivesDurationInSeconds") int InfiniteLivesDurationInSeconds = 7200;
    DESCRIPTION("Has no effect: nothing comes up for unlimited lives")
    KEY("InfiniteLivesPopupInterval") int InfiniteLivesPopupInterval = 0;
    DESCRIPTION("Has no effect: nothing comes up for unlimited lives")
    KEY("LevelRequiredForInfiniteLivesPopup") int LevelRequiredForInfiniteLivesPopup = 0;
    DESCRIPTION("Has no effect: teams have a time of their own between two requests for lives")
    KEY("MinSecondsBetweenShowSendLivesAtStart") int MinSecondsBetweenShowSendLivesAtStart = 0;
    KEY("NotLoggedInMaxlives") int NotLoggedInMaxlives = 0;  // so many come back, at least 1; a new player has them
    KEY("LoggedInMaxlives") int LoggedInMaxlives = 0;        // for who has signed in, if it is more
};

struct LivesChangedInfo {
    int currentLives, maxLives, lifeRegenerationTime;
};

class LivesManager final : public ILivesManager {
public:
    LivesManager(InventoryService& inventory, UnlimitedItemsService& unlimited, RegenerationItemService& regeneration,
                 persistence::TimeTracker& timers, ConfigurationService& configuration,
                 composition::ApplicationLifeCycleEvents& life, ILocalStorage& storage);

    Event<const LivesChangedInfo&> LivesChanged;  // every change of the count, also one to the same number
    Event<> LifeWasRegenerated;
    Event<> UnlimitedLivesActivated, UnlimitedLivesExpired;
    Event<int> LivesRefilled;  // by the first login: so many

    int GetLivesCount() const override;
    bool IsOutOfLives() const override { return GetLivesCount() < 1; }
    void FillAllLives(std::optional<std::string> analyticsTag);
    void ConsumeOneLife(std::optional<std::string> analyticsTag);
    void UseLifeIfNotUnlimited(std::string analyticsTag) override;

    bool HasUnlimitedLives() const override { return GetTimeLeftForInfiniteLives() > 0; }
    int GetTimeLeftForInfiniteLives() const override;
    int GetRegenerationTimeLeft() const;  // 0: none is coming

    // The largest that any provider offers, at least 1; 0 until the game has started.
    int LifeRegenerationMaxCount() const { return maxLives; }
    void RegisterMaxLivesProvider(std::function<int()> getMaxLives);
    void MaxLivesMayHaveChanged();

    // An attempt that ended with the program costs its life, unless that would be back by now.
    void HandleUncompletedLevelAttempt(bool consumesNormalLives, int64_t startedAt);  // seconds since 1970
    // The first login on this device fills all lives.
    void HandleLogin();

private:
    void Start();
    void HandleChange(const ItemChangeInfo& change);
    int SecondsForOne() const;
    int LargestOffer() const;  // of lives that he can have

    InventoryService& inventory;
    UnlimitedItemsService& unlimited;
    RegenerationItemService& regeneration;
    const ConfigGetter<LivesConfig> config;
    const std::shared_ptr<ILocalStorageString> hasLoggedInBefore;
    std::vector<std::function<int()>> maxLivesProviders;
    int maxLives = 0;
    On booted, changed, expired, regenerated;
};

// Calls the player when all lives are back.
class LocalLivesNotification {
public:
    LocalLivesNotification(platform::LocalNotifications& notifications, LivesManager& lives);

private:
    On changed;
};

struct LivesSystem : composition::SystemComposer {
    struct Needs {
        InventoryService& inventory;
        UnlimitedItemsService& unlimited;
        RegenerationItemService& regeneration;
        persistence::TimeTracker& timers;
        ConfigurationService& configuration;
        composition::ApplicationLifeCycleEvents& life;
        ILocalStorage& storage;
        platform::LocalNotifications& notifications;
    } needs;
    PROVIDES LivesManager livesManager{needs.inventory,     needs.unlimited, needs.regeneration, needs.timers,
                                       needs.configuration, needs.life,      needs.storage};
    LocalLivesNotification notification{needs.notifications, livesManager};
};

}  // namespace economy
