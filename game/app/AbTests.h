#pragma once

// The experiments that this version of the game takes part in.

#include "game/composition/ComponentLifecycle.h"
#include "game/composition/Container.h"
#include "game/levelplay/LeaveViews.h"
#include "game/liveops/AbTests.h"

namespace app {

struct AbTestsSystem : composition::SystemComposer {
    struct Needs {
        liveops::AbTests& tests;
    } needs;
    liveops::AbTest outOfMoves{needs.tests, {.name = "OutOfMoves", .version = 2}};
    composition::OnComponent<levelplay::OutOfMovesView> offers{
        composition::Timing::Created, [this](levelplay::OutOfMovesView& view) {
            if (outOfMoves.IsInGroup()) view.giveUp->Destroy();  // one may still close the view
        }};
    liveops::AbTest coinPack{needs.tests, {.name = "CoinPack1Price"}};  // the store has the other price
};

}  // namespace app
