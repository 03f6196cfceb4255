#include "game/match3/spare/Gravitation.h"

namespace match3 {

void GravitationSystem::EntityAdded(Entity& entity) {
    Cell* cell = entity.GetComponent<CellElement>()->Cell();
    if (!cell) return;
    auto* own = cell->entity->GetComponent<Gravitation>();
    if (!own) own = cell->entity->AddComponent<Gravitation>();
    own->Direction = entity.GetComponent<Gravitation>()->Direction;
}

void GravitationSystem::EntityRemoved(Entity& entity) {
    Cell* cell = entity.GetComponent<CellElement>()->Cell();
    if (cell && cell->entity->HasComponent<Gravitation>()) cell->entity->RemoveComponent<Gravitation>();
}

}  // namespace match3
