#pragma once

// Tells the player when his progress is not being saved: once as soon as it has lasted for a while, and again if it
// comes back later.

#include "game/composition/LifeCycle.h"
#include "game/foundation/LocalStorage.h"
#include "game/views/SharedViews.h"

namespace app {

class StorageNotice {
public:
    StorageNotice(ILocalStorage& storage, views::IViewPresentation& views,
                  composition::ApplicationLifeCycleEvents& life)
        : storage(storage), dialog(views), booted(life.BootCompleted, [this] { fiber.Start(Watch()); }) {}

private:
    Routine<> Watch();

    ILocalStorage& storage;
    views::BasicDialogViewController dialog;
    Fiber fiber;
    On booted;
};

}  // namespace app
