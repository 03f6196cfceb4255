#pragma once

// Tells the player when his progress is not being saved: once as soon as it has lasted for a while, and again if it
// comes back later.

#include "game/composition/LifeCycle.h"
#include "game/composition/SystemComposer.h"
#include "game/foundation/LocalStorage.h"
#include "game/views/SharedViews.h"

namespace app {

struct StorageNotice : composition::SystemComposer {
    struct Needs {
        ILocalStorage& storage;
        views::IViewPresentation& views;
        composition::ApplicationLifeCycleEvents& life;
    } needs;
    views::BasicDialogViewController dialog{needs.views};
    Fiber watch;
    On booted{needs.life.BootCompleted, [this] { watch.Start(Watch()); }};

private:
    Routine<> Watch();
};

}  // namespace app
