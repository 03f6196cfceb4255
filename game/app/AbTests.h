#pragma once

// The experiments that this version of the game takes part in.

#include "game/composition/Container.h"
#include "game/liveops/AbTests.h"

namespace app {

struct AbTestsSystem : composition::SystemComposer {
    struct Needs {
        liveops::AbTests& tests;
    } needs;
    liveops::AbTest coinPack{needs.tests, {.name = "CoinPack1Price"}};  // the store has the other price
};

}  // namespace app
