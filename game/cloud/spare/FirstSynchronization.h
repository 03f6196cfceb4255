#pragma once

// For what must know on the very first start whether somebody has played before elsewhere, such as a test among new players.
// The game itself waits at each start (CloudSynchronizationController).
//
//     On ready{first.Ready, [this] { SortIn(); }};
//     first.IsFirstBoot() ? first.StartSynchronization() : SortIn();

#include "engine/base/Clock.h"
#include "game/analytics/Analytics.h"
#include "game/cloud/CloudSynchronizer.h"
#include "game/foundation/LocalStorage.h"

namespace cloud {

class BootCloudSynchronizerWithTimer {
public:
    BootCloudSynchronizerWithTimer(CloudSynchronizer& synchronizer, analytics::IAnalytics& analytics,
                                   ILocalStorage& storage)
        : synchronizer(synchronizer), analytics(analytics), flag(storage.Unsigned("", "ThaiTestFirstTimeBoot")) {}

    Event<> Ready;  // a pass is through, or has taken too long; never on later starts
    bool IsFirstBoot() const { return flag->Load().empty(); }
    void StartSynchronization() {
        if (!IsFirstBoot()) return;
        completed = On(synchronizer.SynchronizationCompleted, [this] { Finish(); });
        waiting.Start(GiveUp());
    }

private:
    Routine<> GiveUp() {
        constexpr float longest = 10, step = 0.2f;
        for (const double start = engine::Clock::RealTime(); engine::Clock::RealTime() - start < longest;)
            co_await Wait{step};
        analytics.LogEvent(BootSynchronizationTimedOutEvent{.MaxTimeout = longest});
        Finish();
    }
    void Finish() {
        completed.End();
        waiting.Terminate();
        flag->Save("Flagged");
        Ready.Raise();
    }

    CloudSynchronizer& synchronizer;
    analytics::IAnalytics& analytics;
    const std::unique_ptr<ILocalStorageString> flag;
    On completed;
    Fiber waiting;
};

}  // namespace cloud
