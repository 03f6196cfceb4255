#pragma once

// Which pieces have come since the board last settled.

#include "engine/base/Collections.h"
#include "game/match3/Entity.h"
#include "game/match3/Pieces.h"

namespace match3 {

class SpawnedEntityTrackerSystem : public SystemOf<BoardPosition> {
public:
    bool WasEntityCreatedThisFrame(const Entity& entity) const { return Contains(created, &entity); }

protected:
    void EntityAdded(Entity& entity) override { created.push_back(&entity); }
    void EntityRemoved(Entity& entity) override { std::erase(created, &entity); }
    void Update(float) override;

private:
    std::vector<const Entity*> created;
    bool wasFalling = false;
};

}  // namespace match3
