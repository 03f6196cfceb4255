#include "game/composition/LifeCycle.h"

#include "engine/base/Json.h"
#include "game/foundation/LocalStorage.h"
#include "game/foundation/Logging.h"

namespace composition {

ApplicationLifeCycleEvents::ApplicationLifeCycleEvents(ILocalStorageString& bootSession, Event<>& activityResumed)
    : bootSession(bootSession), resumed(activityResumed, [this] {
          if (hasBooted) ApplicationWillEnterForeground.Raise();
      }) {
    try {
        const std::string text = bootSession.Load();
        if (!text.empty()) lastSessionCompletedBoot = Json::Parse(text)["CurrentSessionCompletedBoot"].Bool();
    } catch (const JsonError& error) {
        Log::Warning("Start", "The mark of the last start can't be read, so it counts as broken off: {}", error.what());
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
