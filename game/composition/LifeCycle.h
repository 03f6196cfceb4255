#pragma once

// The two moments on which features hang their work: the start has come to its end, and the player returns.
//
//     On boot{life.BootCompleted, [this] { assets.StartDownload(); }};
//     On foreground{life.ApplicationWillEnterForeground, [this] { assets.StartDownload(); }};

#include "engine/base/Event.h"
#include "game/foundation/Names.h"

namespace foundation {
class ILocalStorageString;
}

namespace composition {

// What the device tells of the game's activity.
class IActivityEvents {
public:
    virtual ~IActivityEvents() = default;
    virtual Event<>& Resumed() = 0;  // not after an activity that the game itself has opened
};

class ApplicationLifeCycleEvents {
public:
    // `bootSession` keeps from run to run whether the start came to its end.
    ApplicationLifeCycleEvents(ILocalStorageString& bootSession, Event<>& activityResumed);

    Event<> BootCompleted;                   // once
    Event<> ApplicationWillEnterForeground;  // never before that

    void BootWasCompleted();

    // False on the first run, and after one that was killed or crashed while it started.
    bool DidCompleteBootstrappingPreviousSession() const { return lastSessionCompletedBoot; }

private:
    void Save(bool currentSessionCompletedBoot);

    ILocalStorageString& bootSession;
    bool lastSessionCompletedBoot = false, hasBooted = false;
    On resumed;
};
using IApplicationLifeCycleEvents = ApplicationLifeCycleEvents;
using ILifeCycle = ApplicationLifeCycleEvents;

}  // namespace composition
