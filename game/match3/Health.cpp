#include "game/match3/Health.h"

#include "engine/base/Collections.h"

namespace match3 {

void DamageHitSystem::EntityAdded(Entity& entity) {
    if (entity.HasComponent<Container>()) return;  // takes damage only for what it holds
    auto& health = *entity.GetComponent<Health>();
    Listen(entity, entity.GetComponent<Hittable>()->Hitted, [&entity, &health](const Hittable::HitInfo& hit) {
        auto* blocker = entity.GetComponent<DamageBlocker>();
        auto* matchable = entity.GetComponent<Matchable>();
        if ((blocker && blocker->IsBlockingDamage) || (matchable && matchable->IsMerging)) return;
        health.DoDamage(hit.DamageMaxHitPoints ? health.Hitpoints() : 1, false);
    });
}

namespace {

// A neighbour's hit reaches only pieces of its own colour.
bool ReachesHeldPiece(const Hittable::HitInfo& hit, const Entity& piece) {
    if (hit.Type != Hittable::HitType::Neighbor || !hit.Attacker) return true;
    auto* color = hit.Attacker->GetComponent<Colorable>();
    auto* own = piece.GetComponent<Colorable>();
    return !color || !own || color->Color() == own->Color();
}

void HitContainer(Entity& entity, const Hittable::HitInfo& hit) {
    auto& container = *entity.GetComponent<Container>();
    Cell* cell = entity.GetComponent<CellElement>()->Cell();
    if (!cell) return;
    for (CellElement* element : cell->Elements()) {
        Entity& piece = *element->entity;
        auto* health = piece.GetComponent<Health>();
        if (&piece == &entity || piece.Id() != container.ContainedType.id || !health || health->Hitpoints() < 1)
            continue;
        if (Contains(container.Hits, &piece) || !ReachesHeldPiece(hit, piece)) continue;
        container.Hits.push_back(&piece);
        health->DoDamage(1, false);
        if (auto* own = entity.GetComponent<Health>()) own->DoDamage(1, false);
        return;
    }
}

}  // namespace

void ContainerDamageSystem::EntityAdded(Entity& entity) {
    Listen(entity, entity.GetComponent<Hittable>()->Hitted,
           [&entity](const Hittable::HitInfo& hit) { HitContainer(entity, hit); });
}

void ContainerHealthSystem::Update(float) {
    for (Entity* container : std::exchange(dirtyEntities, {})) {
        Cell* cell = container->GetComponent<CellElement>()->Cell();
        if (!cell) continue;
        container->GetComponent<Health>()->SetHitpoints(
            std::max(1, SpawnerSystem::CountCellElementsWithLayer(*cell, -1)));
    }
}

void OutOfHealthSystem::EntityAdded(Entity& entity) {
    auto& health = *entity.GetComponent<Health>();
    if (health.Hitpoints() < 1) return EntityOutOfHealth.Raise(entity);
    Listen(entity, health.HealthChanged, [this, &entity](Health& changed) {
        if (changed.Hitpoints() < 1) EntityOutOfHealth.Raise(entity);
    });
}

void KillSystem::Update(float) {
    for (size_t i = 0; i < entities.size(); ++i) {
        Entity& piece = *entities[i];
        if (piece.GetComponent<Health>()->Hitpoints() > 0 || piece.IsRemoved()) continue;
        piece.Remove();
        EntityKilled.Raise(piece);
    }
}

void HealableSystem::EntityAdded(Entity& entity) {
    Listen(entity, entity.GetComponent<Health>()->Damaged, [this, &entity] { entitiesNotToHeal.insert(&entity); });
}

void HealableSystem::Execute(bool increasedTurnCounter) {
    if (increasedTurnCounter) {
        for (Entity* piece : entities) {
            auto& health = *piece->GetComponent<Health>();
            const bool damaged =
                health.Hitpoints() > 0 && health.Hitpoints() < piece->GetComponent<Healable>()->MaxHealth;
            if (damaged && !entitiesNotToHeal.contains(piece)) health.SetHitpoints(health.Hitpoints() + 1);
        }
    }
    entitiesNotToHeal.clear();
}

}  // namespace match3
