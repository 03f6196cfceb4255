/*
 * Gathers pieces in two ways. For collectables, one system creates target entities on the cells
 * where falling ends, another remembers which of these are open below, and CollectableSystem takes
 * hit points from what lies there. Gatherers count the pieces that the collect slot system
 * reports. Once full, they are queued and attack in a later update, when nothing falls or spawns.
 */
#include "game/match3/Collectables.h"

#include "engine/base/Collections.h"
#include "game/match3/Goals.h"
#include "game/match3/Gravity.h"
#include "game/match3/Health.h"

namespace match3 {

// Keeps a target on every cell from which nothing falls on.
class CollectableSystem::CreateTargetSystem : public SystemOf<Cell, BoardPosition> {
    void EntityAdded(Entity&) override { isDirty = true; }
    void EntityRemoved(Entity&) override { isDirty = true; }
    void Update(float) override {
        // However many cells came or went since the last update, the targets are rebuilt once.
        if (!std::exchange(isDirty, false)) return;
        for (Entity* target : std::exchange(targets, {})) target->Remove();
        for (Entity* entity : entities) {
            auto& cell = *entity->GetComponent<Cell>();
            if (cell.GetGravityNeighbor(false)) continue;
            Entity& target = GetWorld().CreateEntity();
            target.AddComponent<CollectableTarget>();
            target.AddComponent<BoardPosition>()->SetPosition(cell.Position());
            targets.push_back(&target);
        }
    }
    // The entities go with the world, so a later rebuild must not find their pointers here.
    void WorldCleared() override { targets.clear(); }

    bool isDirty = false;
    std::vector<Entity*> targets;
};

class CollectableSystem::TargetSystem : public SystemOf<CollectableTarget, BoardPosition> {
public:
    bool IsPointTarget(Point point) const {
        if (entities.empty() || !Contains(positions, point)) return false;
        // A blocker that others fell past may have left an ordinary place on their way.
        const Cell* cell = GetWorld().Find<CellLookupSystem>().TryGetCellAtPosition(point);
        return cell && !cell->GetGravityNeighbor(false);
    }

private:
    // Decided once, when the target appears. If the cell below holds a piece with 1 hit point, the
    // point is not recorded, and destroying that piece later does not add it by itself. With no
    // cell below, nothing can block.
    void EntityAdded(Entity& target) override {
        const Point point = target.GetComponent<BoardPosition>()->Position();
        auto& cells = GetWorld().Find<CellLookupSystem>();
        Cell* below = cells.TryGetCellAtPosition(point + Point(0, -1));
        const bool blocked = below && (EdgeBlocker::ExistsBetweenCells(*cells.TryGetCellAtPosition(point), *below) ||
                                       std::ranges::any_of(below->FindComponentsInCell<Health>(),
                                                           [](Health* health) { return health->Hitpoints() > 0; }));
        if (!blocked) positions.push_back(point);
    }
    void WorldCleared() override { positions.clear(); }

    // Grows until the world is cleared, even when targets are removed, which is why IsPointTarget
    // looks at the cell again.
    std::vector<Point> positions;
};

void CollectableSystem::Initialize() {
    GetWorld().AddSystem<CreateTargetSystem>();
    targets = &GetWorld().AddSystem<TargetSystem>();
}

void CollectableSystem::Update(float) {
    for (size_t i = 0; i < entities.size(); ++i) {
        if (!targets->IsPointTarget(entities[i]->GetComponent<BoardPosition>()->Position())) continue;
        auto& health = *entities[i]->GetComponent<Health>();
        health.SetHitpoints(health.Hitpoints() - 1);
    }
}

// The amount gathered so far is not copied. The goal type is set first, so listeners to the goal
// change already see it.
void Gatherer::Clone(const Gatherer& source) {
    GoalType = source.GoalType;
    SetGoal(source.goal);
    GatherSameColorOnly = source.GatherSameColorOnly;
    GathererAttackDelay = source.GathererAttackDelay;
}

bool Gatherer::Gathers(const Entity& piece) const {
    auto* condition = piece.GetComponent<CollectCondition>();
    if (!piece.HasComponent<Identifiable>() || piece.Id() != GoalType.id || (condition && !condition->Match()))
        return false;
    // Colour excludes a piece only if both have one and the gatherer's is not Random: a red
    // gatherer refuses blue but takes a colourless piece.
    auto* own = entity->GetComponent<Colorable>();
    auto* color = piece.GetComponent<Colorable>();
    return !GatherSameColorOnly || !own || !color || own->Color() == ColorType::Random ||
           own->Color() == color->Color();
}

void GathererSystem::Initialize() {
    collected = On(GetWorld().Find<CollectSlotCollectSystem>().EntityCollected, [this](Entity& piece) {
        for (size_t i = 0; i < entities.size(); ++i) {
            auto& gatherer = *entities[i]->GetComponent<Gatherer>();
            if (!gatherer.Gathers(piece)) continue;
            // Counted before the check: with a goal of 3, the third piece leaves 0 and is
            // announced, while the fourth leaves -1 and is just counted.
            gatherer.SetAmount(gatherer.Amount() + 1);
            if (gatherer.GoalAmountLeft() >= 0) gatherer.GatheredEntity.Raise(piece);
        }
    });
}

void GathererAttackSystem::Initialize() {
    gravity = &GetWorld().Find<GravitySystem>();
    spawner = &GetWorld().Find<SpawnerSystem>();
}

void GathererAttackSystem::EntityRemoved(Entity& entity) {
    std::erase(gatherers, &entity);
    std::erase(activated, &entity);
}

void GathererAttackSystem::Update(float) {
    if (gravity->AnyFalling() || spawner->AnySpawning()) return;
    // The list is emptied before the attacks, so removals they cause cannot disturb this loop.
    for (Entity* full : std::exchange(activated, {})) {
        full->GetComponent<Attacker>()->Attack(full->GetComponent<Gatherer>()->GathererAttackDelay);
    }
    // Runs after the attacks, so a gatherer found full here waits for the next quiet update.
    // Leaving this list keeps it from attacking twice.
    std::erase_if(gatherers, [this](Entity* gatherer) {
        const bool isFull = gatherer->GetComponent<Gatherer>()->GoalAmountLeft() <= 0;
        if (isFull) activated.push_back(gatherer);
        return isFull;
    });
}

}  // namespace match3
