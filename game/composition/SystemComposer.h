#pragma once

// What a system is: a struct whose members are built in their order, from what it needs. Nobody names it; the container
// (Container.h) finds it, gives it what it needs and builds it when the game starts.
//
//     struct PiggyBankSystem : SystemComposer {
//         struct Needs { IUserSettings& settings; ILifeCycle& life; } needs;
//         PROVIDES PiggyBank piggyBank{Saved<PiggyBankState>{needs.settings}};     // offered to others
//         On boot{needs.life.BootCompleted, [this] { piggyBank.Load(); }};
//     };

#include "engine/base/Event.h"
#include "engine/types/Marks.h"
#include "game/foundation/Names.h"

namespace composition {

struct SystemComposer {};  // composers are aggregates: no constructor, private member or virtual function

// Serves in the place of a service that is not built yet: taken only while no other class offers the same.
struct StandIn {};

// A build step that makes no object, such as a registration.
struct Step {
    template <class F> explicit Step(F f) { f(); }
};

}  // namespace composition
