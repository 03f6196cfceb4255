#pragma once

// What the game needs and nobody has built yet. Each of these serves only while no other class offers the same, so who
// builds the real one just deletes it here. `garden --list-services` shows which are in use.

#include "game/composition/Container.h"
#include "game/economy/Lives.h"
#include "game/foundation/LocalStorage.h"
#include "game/home/Counters.h"

namespace standins {

using composition::StandIn;

// Five lives, and empty pockets that stay empty.
class VisualInventory : public StandIn, public home::IVisualInventory {
public:
    int GetVisualAmount(const std::string& item) const override { return item == "Life" ? 5 : 0; }
};

// Five lives that nothing takes.
class LivesManager : public StandIn, public economy::ILivesManager {
public:
    int GetLivesCount() const override { return 5; }
    bool IsOutOfLives() const override { return false; }
    bool HasUnlimitedLives() const override { return false; }
    int GetTimeLeftForInfiniteLives() const override { return 0; }
    void UseLifeIfNotUnlimited(std::string) override {}
};

}  // namespace standins
