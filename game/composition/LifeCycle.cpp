#include "game/composition/LifeCycle.h"

#include "engine/base/Json.h"

namespace composition {

ApplicationLifeCycleEvents::ApplicationLifeCycleEvents(ILocalStorageString& bootSession, Event<>& activityResumed)
    : bootSession(bootSession), resumed(activityResumed, [this] {
          if (hasBooted) ApplicationWillEnterForeground.Raise();
      }) {
    try {
        const std::string text = bootSession.Load();
        if (!text.empty()) lastSessionCompletedBoot = Json::Parse(text)["CurrentSessionCompletedBoot"].Bool();
    } catch (const JsonError&) {
        // What can't be read counts as no run before.
    }
    Save(false);
}

void ApplicationLifeCycleEvents::BootWasCompleted() {
    if (std::exchange(hasBooted, true)) return;
    Save(true);  // before anything that a handler may do
    BootCompleted.Raise();
}

void ApplicationLifeCycleEvents::Save(bool currentSessionCompletedBoot) {
    bootSession.Save(Json(Json::Object{{"LastSessionCompletedBoot", lastSessionCompletedBoot},
                                       {"CurrentSessionCompletedBoot", currentSessionCompletedBoot}})
                         .Write());
}

}  // namespace composition
