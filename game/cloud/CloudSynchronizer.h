#pragma once

// Much of what the game keeps is known to the service, too: settings, features, tests, the player's progress. All of it
// is brought up to date in one pass, one after the other and always in the same order; what has come is taken over later,
// while nobody sees the screen.
//
//     synchronizer.Register({.name = "Configuration",
//                            .auth = Auth::Device,
//                            .synchronize = [this] { return Synchronize(); }});
//
//     Routine<CloudDelivery> Synchronize() {
//         auto reply = co_await backend.Call(…);
//         if (!reply.WasSuccessful()) co_return nullptr;                                  // nothing to take over
//         co_return [this, data = std::move(reply.result)] { TakeOver(data); };
//     }
//
// CloudSynchronizationController says when passes run.

#include "game/analytics/Events.h"
#include "game/backend/Endpoint.h"
#include "game/foundation/Routine.h"
#include "game/persistence/Saved.h"

namespace composition {
class ApplicationLifeCycleEvents;
}
namespace foundation {
class FullScreenManager;
struct ChangeInfo;
}  // namespace foundation
namespace platform {
class InternetConnectionStatus;
}
namespace story {
struct StoryEvents;
}

namespace cloud {

using backend::Auth;

using CloudDelivery = std::function<void()>;

enum class SynchronizationFrequency {
    NewSession,  // at the start, and when the player comes back
    Resume,      // in every pass
};

struct CloudSynchronizable {
    std::string name;
    Auth auth = Auth::Device;  // left out while it is not available; those who need less come first
    SynchronizationFrequency frequency = SynchronizationFrequency::NewSession;
    int priority = 0;  // higher ones come first
    std::function<Routine<CloudDelivery>()> synchronize;
};

struct EVENT("cloudSynchronized", "CloudSynchronization") CloudSynchronizedEvent {
    bool IsFirstSynchronization = false;  // false for the first one and true for all after it, as statistics know it
};

class CloudSynchronizer {
public:
    CloudSynchronizer(backend::Backend& backend, const platform::InternetConnectionStatus& connection,
                      analytics::IAnalytics& analytics, ILocalStorage& storage);

    Event<> SynchronizationStarted, SynchronizationCompleted;

    void Register(CloudSynchronizable one);

    // False: another pass is under way, or there is no network. What a new session owes is owed until a pass has done it.
    Routine<bool> Synchronize(bool isNewSession);
    void Deliver();  // what has come since the last time

    // Whether those who need a user take part. What has come for them and was not delivered is dropped.
    void ToggleSynchronizationForUserAuthenticatedSynchronisers(bool enabled);
    bool IsSynchronizationEnabledForUserAuthenticatedSynchronisers() const { return usersTakePart; }
    void Forget(const std::string& name);  // what has come for this one and was not delivered

private:
    struct Storage {
        KEY("hasEverSynced") bool HasEverSynced = false;
    };
    struct Delivery {
        std::string name;
        Auth auth;
        CloudDelivery take;
    };
    bool TakesPart(const CloudSynchronizable& one) const;

    backend::Backend& backend;
    const platform::InternetConnectionStatus& connection;
    analytics::IAnalytics& analytics;
    persistence::DeviceRecord<Storage> stored;
    std::vector<CloudSynchronizable> all;  // in the order of a pass
    std::vector<Delivery> undelivered;
    std::set<std::string> owed;  // those of a new session that have not had their turn since
    bool isSessionNew = false;   // until a pass has been through
    bool isInProgress = false, usersTakePart = true;
};

// ---- When ----

// Sent when the initial synchronization takes more than the defined MaxTimeout
struct EVENT("bootSynchronizationTimedOut", "CloudSynchronization") BootSynchronizationTimedOutEvent {
    REQUIRED DESCRIPTION("Seconds we wait for the synchronization to complete.") double MaxTimeout = 0;
};

// A pass runs at the start, which waits for it a while; when the player comes back to the game or to the map; and after
// each task of the story. What has come is taken over while the screen is covered.
class CloudSynchronizationController {
public:
    CloudSynchronizationController(CloudSynchronizer& synchronizer, FullScreenManager& screens,
                                   composition::ApplicationLifeCycleEvents& life, story::StoryEvents& story,
                                   analytics::IAnalytics& analytics)
        : synchronizer(synchronizer), screens(screens), life(life), story(story), analytics(analytics) {}

    Routine<> Initialize();                        // once, within the start
    void StartSynchronization(bool isNewSession);  // nobody waits for it

private:
    Routine<> Synchronize(bool isNewSession);
    Routine<> BeforeChange(ChangeInfo change);
    Routine<> DistributeData(ChangeInfo change);

    CloudSynchronizer& synchronizer;
    FullScreenManager& screens;
    composition::ApplicationLifeCycleEvents& life;
    story::StoryEvents& story;
    analytics::IAnalytics& analytics;
    Fiber firstPass;
    On preChange, midChange, taskEnded, foreground;
};

}  // namespace cloud
