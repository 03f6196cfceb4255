#pragma once

// Takes the pieces of a region off the board when it is closed.

#include "game/match3/Entity.h"
#include "game/match3/Health.h"
#include "game/match3/Pieces.h"

namespace match3 {

class AutoDespawnerSystem : public SystemOf<BoardPosition, AutoDespawner, Health, Hittable> {
protected:
    void Initialize() override;

private:
    On regionDeactivated;
};

}  // namespace match3
