#include "game/cloud/CloudSynchronizer.h"

#include "engine/base/Clock.h"
#include "game/analytics/Analytics.h"
#include "game/backend/Backend.h"
#include "game/composition/LifeCycle.h"
#include "game/foundation/Logging.h"
#include "game/levelplay/PlayFlow.h"
#include "game/map/Map.h"
#include "game/platform/DeviceUtils.h"
#include "game/story/StoryEvents.h"

namespace cloud {

static const Category category = "CloudSynchronization";

CloudSynchronizer::CloudSynchronizer(backend::Backend& backend, const platform::InternetConnectionStatus& connection,
                                     analytics::IAnalytics& analytics, ILocalStorage& storage)
    : backend(backend),
      connection(connection),
      analytics(analytics),
      stored(storage, "CloudSynchronization", "SynchronizationState") {}

void CloudSynchronizer::Register(CloudSynchronizable one) {
    auto place = [](const CloudSynchronizable& any) { return std::pair(any.auth, -any.priority); };
    all.insert(std::ranges::upper_bound(all, place(one), {}, place), std::move(one));
}

bool CloudSynchronizer::TakesPart(const CloudSynchronizable& one) const {
    if (one.frequency == SynchronizationFrequency::NewSession && !owed.contains(one.name)) return false;
    if (one.auth == Auth::User && !usersTakePart) {
        Log::Info(category, "Skipping {} due to disabled user authenticated synchronizers", one.name);
        return false;
    }
    if (backend.IsAvailable(one.auth)) return true;
    Log::Info(category, "Skipping {} due to missing authentication", one.name);
    return false;
}

Routine<bool> CloudSynchronizer::Synchronize(bool isNewSession) {
    if (isNewSession) {
        isSessionNew = true;
        for (auto& one : all) owed.insert(one.name);
    }
    if (isInProgress || !connection.IsConnected()) co_return false;
    isInProgress = true;
    OnExit ended{[this] { isInProgress = false; }};
    const bool isFirstOfSession = std::exchange(isSessionNew, false);
    bool hasLineBroken = false;
    const On heard{backend.OnHeadersReceived, [&](const backend::ReplyStatus& status, const std::string&) {
                       hasLineBroken |= status.code == backend::ReturnCode::ClientConnectionError;
                   }};
    SynchronizationStarted.Raise();
    const auto present = all;
    for (auto& one : present) {
        if (!TakesPart(one)) continue;
        Log::Info(category, "Synchronizing {}", one.name);
        hasLineBroken = false;
        CloudDelivery take = co_await one.synchronize();
        if (!hasLineBroken) owed.erase(one.name);
        Log::Info(category, "{} had {}", one.name, take ? "result." : "no result.");
        if (!take) continue;
        if (one.auth == Auth::None)
            take();
        else
            undelivered.push_back({one.name, one.auth, std::move(take)});
    }
    SynchronizationCompleted.Raise();
    const bool hasEverSynced = stored.Load().HasEverSynced;
    if (isFirstOfSession) analytics.LogEvent(CloudSynchronizedEvent{.IsFirstSynchronization = hasEverSynced});
    if (!hasEverSynced) stored.Save({true});
    co_return true;
}

void CloudSynchronizer::Deliver() {
    for (auto& delivery : std::exchange(undelivered, {})) {
        Log::Info(category, "Delivering data to: {}", delivery.name);
        try {
            delivery.take();
        } catch (const std::exception& error) {  // the others shall still have theirs
            Log::Error(category, "{} can't take its data: {}", delivery.name, error.what());
        }
    }
}

void CloudSynchronizer::ToggleSynchronizationForUserAuthenticatedSynchronisers(bool enabled) {
    usersTakePart = enabled;
    if (!enabled) std::erase_if(undelivered, [](auto& delivery) { return delivery.auth == Auth::User; });
}

void CloudSynchronizer::Forget(const std::string& name) {
    std::erase_if(undelivered, [&](auto& delivery) { return delivery.name == name; });
}

// ---- When ----

static const Category controllerCategory = "CloudSynchronizer";

Routine<> CloudSynchronizationController::Initialize() {
    preChange = screens.PreChange.Register([this](const ChangeInfo& change) { return BeforeChange(change); });
    midChange = screens.MidChange.Register([this](const ChangeInfo& change) { return DistributeData(change); });
    taskEnded = On(story.TaskEnded, [this](auto&) { StartSynchronization(false); });
    foreground = On(life.ApplicationWillEnterForeground, [this] { StartSynchronization(true); });

    constexpr double longest = 10;
    const double start = engine::Clock::RealTime();
    firstPass.Start(Synchronize(true));
    while (!firstPass.IsTerminated()) {  // it goes on when the start has lost its patience
        if (engine::Clock::RealTime() - start >= longest) {
            analytics.LogEvent(BootSynchronizationTimedOutEvent{.MaxTimeout = longest});
            co_return;
        }
        co_await Frame{};
    }
}

void CloudSynchronizationController::StartSynchronization(bool isNewSession) {
    FiberCtrl::Pool.Run(Synchronize(isNewSession), true);
}

Routine<> CloudSynchronizationController::Synchronize(bool isNewSession) {
    Log::Info(controllerCategory, "Synchronization started");
    if (co_await synchronizer.Synchronize(isNewSession)) {
        Log::Info(controllerCategory, "Synchronization completed");
        synchronizer.Deliver();
    } else {
        Log::Info(controllerCategory, "Synchronization aborted, already in progress");
    }
}

Routine<> CloudSynchronizationController::BeforeChange(ChangeInfo change) {
    if (dynamic_cast<map::IMapController*>(change.NextOwner.get())) StartSynchronization(false);
    co_return;
}

Routine<> CloudSynchronizationController::DistributeData(ChangeInfo change) {
    Log::Info(controllerCategory, "Distributing synchronization data");
    auto* next = change.NextOwner.get();
    if (dynamic_cast<map::IMapController*>(next) || dynamic_cast<levelplay::CorePlayFlow*>(next))
        synchronizer.Deliver();
    co_return;
}

}  // namespace cloud
