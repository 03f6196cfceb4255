#pragma once

// Marks pieces whose kind is a goal.

#include "game/match3/Entity.h"
#include "game/match3/Goals.h"

namespace match3 {

class MarkTypeAsGoalSystem : public SystemOf<Identifiable> {
protected:
    void EntityAdded(Entity& entity) override { waiting.push_back(&entity); }
    void EntityRemoved(Entity& entity) override { std::erase(waiting, &entity); }
    void Update(float) override;

private:
    std::vector<Entity*> waiting;
};

}  // namespace match3
