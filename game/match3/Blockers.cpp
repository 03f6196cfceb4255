#include "game/match3/Blockers.h"

namespace match3 {

namespace {

template <class T> void Enable(Entity& piece, bool enabled) {
    if (piece.HasComponent<T>()) piece.SetComponentEnabled<T>(enabled);
}

void LockOthers(Entity& blocker, bool allowMatch) {
    Cell* cell = blocker.GetComponent<CellElement>()->Cell();
    if (!cell) return;
    for (CellElement* element : cell->Elements()) {
        if (element->entity == &blocker) continue;
        Enable<Matchable>(*element->entity, allowMatch);
        Enable<Gravity>(*element->entity, false);
        Enable<Hittable>(*element->entity, false);
    }
}

void Unlock(Cell& cell) {
    for (CellElement* element : cell.Elements()) {
        Enable<Matchable>(*element->entity, true);
        Enable<Gravity>(*element->entity, true);
        Enable<Hittable>(*element->entity, true);
    }
}

void UnlockCellOf(Entity& blocker, std::vector<Cell*>& freed) {
    Cell* cell = blocker.GetComponent<CellElement>()->Cell();
    if (!cell) return;
    freed.push_back(cell);
    Unlock(*cell);
}

}  // namespace

void LayerBlockerSystem::EntityAdded(Entity& entity) {
    added.push_back(&entity);
    LockOthers(entity, false);
}

void LayerBlockerSystem::EntityRemoved(Entity& entity) {
    std::erase(added, &entity);
    UnlockCellOf(entity, freed);
}

void LayerBlockerSystem::Update(float) {
    for (Entity* blocker : std::exchange(added, {})) LockOthers(*blocker, false);
    for (Cell* cell : std::exchange(freed, {})) Unlock(*cell);
}

bool CageSystem::IsThereACageAtPosition(Point point) const {
    return std::ranges::any_of(entities, [&](Entity* cage) {
        Cell* cell = cage->GetComponent<CellElement>()->Cell();
        return cell && cell->Position() == point;
    });
}

void CageSystem::EntityAdded(Entity& entity) {
    added.push_back(&entity);
    LockOthers(entity, entity.GetComponent<Cage>()->AllowMatch);
}

// The piece under a breaking cage takes one hit.
void CageSystem::PassHitsOn(Entity& entity) {
    auto* hittable = entity.GetComponent<Hittable>();
    if (!hittable) return;
    Listen(entity, hittable->Hitted, [&entity](const Hittable::HitInfo& hit) {
        auto* health = entity.GetComponent<Health>();
        Cell* cell = entity.GetComponent<CellElement>()->Cell();
        if (!hit.Attacker || !health || health->Hitpoints() > 0 || !cell) return;
        for (CellElement* element : cell->Elements()) {
            Entity& piece = *element->entity;
            auto* own = piece.GetComponent<Hittable>();
            if (&piece == &entity || !own) continue;
            piece.SetComponentEnabled<Hittable>(true);
            auto* ownHealth = piece.GetComponent<Health>();
            if (ownHealth && own->CanBeHitByHitType(HitType::Piece)) ownHealth->DoDamage(1, false);
        }
    });
}

void CageSystem::EntityRemoved(Entity& entity) {
    std::erase(added, &entity);
    UnlockCellOf(entity, freed);
}

void CageSystem::Update(float) {
    for (Entity* cage : std::exchange(added, {})) {
        LockOthers(*cage, cage->GetComponent<Cage>()->AllowMatch);
        TakeColor(*cage);
        PassHitsOn(*cage);  // only now: the hit has to take the cage's own hit point first
    }
    for (Cell* cell : std::exchange(freed, {})) Unlock(*cell);
}

void CageSystem::TakeColor(Entity& cage) const {
    Cell* cell = cage.GetComponent<CellElement>()->Cell();
    if (!cell || cage.HasComponent<Colorable>() || !TakesColor(*cage.GetComponent<Cage>())) return;
    if (auto* color = cell->FindComponentInCell<Colorable>()) cage.AddComponent<Colorable>()->SetColor(color->Color());
}

}  // namespace match3
