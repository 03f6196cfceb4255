#pragma once

// What the game needs and nobody has built yet. Each of these serves only while no other class offers the same, so who
// builds the real one just deletes it here. `garden --list-services` shows which are in use.

#include "game/composition/Container.h"
#include "game/foundation/LocalStorage.h"
#include "game/home/Counters.h"

namespace standins {

using composition::StandIn;

// Five lives, and empty pockets that stay empty.
class VisualInventory : public StandIn, public home::IVisualInventory {
public:
    int GetVisualAmount(const std::string& item) const override { return item == "Life" ? 5 : 0; }
};

}  // namespace standins
