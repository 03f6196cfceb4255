#pragma once

// The experiments that this version of the game takes part in.

#include "game/cloud/CloudSynchronizer.h"
#include "game/composition/ComponentLifecycle.h"
#include "game/composition/Container.h"
#include "game/levelplay/LeaveViews.h"
#include "game/liveops/AbTests.h"

namespace app {

struct AbTestsSystem : composition::SystemComposer {
    struct Needs {
        liveops::AbTests& tests;
        cloud::CloudSynchronizer& synchronizer;
    } needs;
    composition::Step registration{
        [this] { needs.synchronizer.Register({.name = "AbTests", .synchronize = [this] { return Refresh(); }}); }};
    Routine<cloud::CloudDelivery> Refresh() {
        co_await needs.tests.Refresh();
        co_return nullptr;
    }
    liveops::AbTest outOfMoves{needs.tests,
                               {.name = "OutOfMoves", .version = 2, .conversion = "Remove 'Give Up' button"}};
    composition::OnComponent<levelplay::OutOfMovesView> offers{
        composition::Timing::Created, [this](levelplay::OutOfMovesView& view) {
            if (outOfMoves.IsInGroup()) view.giveUp->Destroy();  // one may still close the view
        }};
    liveops::AbTest coinPack{
        needs.tests,  // the store has the other price
        {.name = "CoinPack1Price", .conversion = "Set the price for the coin pack 1 to 2 dollars instead of 1."}};
};

}  // namespace app
