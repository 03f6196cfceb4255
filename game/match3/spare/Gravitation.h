#pragma once

// For boards on which pieces bring their own direction: it holds for the cell that they lie in.

#include "game/match3/Entity.h"
#include "game/match3/Gravity.h"
#include "game/match3/Pieces.h"

namespace match3 {

class GravitationSystem : public SystemOf<Gravitation, CellElement, BoardPosition> {
protected:
    void EntityAdded(Entity& entity) override;
    void EntityRemoved(Entity& entity) override;
};

}  // namespace match3
