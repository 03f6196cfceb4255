#pragma once

// What was told while the game starts, for who shall not hear of it before the start is over: then all of it comes in its
// order, and everything later at once.
//
//     const EventsAfterStart events{needs.analytics, needs.life};      // made during the start
//     On logged{events.EventLogged, [](const LoggedEvent& event) { … }};

#include "game/analytics/Analytics.h"
#include "game/composition/LifeCycle.h"

namespace analytics {

class EventsAfterStart {
public:
    EventsAfterStart(IAnalytics& analytics, composition::ApplicationLifeCycleEvents& life)
        : logged(analytics.EventLogged,
                 [this](const LoggedEvent& event) { hasStarted ? EventLogged.Raise(event) : untold.push_back(event); }),
          booted(life.BootCompleted, [this] {
              hasStarted = true;
              for (auto& event : std::exchange(untold, {})) EventLogged.Raise(event);
          }) {}

    Event<const LoggedEvent&> EventLogged;

private:
    bool hasStarted = false;
    std::vector<LoggedEvent> untold;
    On logged, booted;
};

}  // namespace analytics
