#include "game/match3/Spreadables.h"

#include "engine/base/Collections.h"
#include "game/match3/LevelSimulation.h"
#include "game/match3/LockAndKey.h"

namespace match3 {

namespace {

std::vector<Entity*> FindTargets(const Entity& spreadable) {
    std::vector<Entity*> targets;
    Cell* cell = spreadable.GetComponent<CellElement>()->Cell();
    if (!cell) return targets;
    const std::string& wanted = spreadable.GetComponent<Spreadable>()->TargetType.id;
    const int layer = spreadable.GetComponent<CellLayer>()->Layer;
    for (Entity* neighbor : cell->Neighbors()) {
        for (CellElement* element : neighbor->GetComponent<Cell>()->Elements()) {
            Entity& piece = *element->entity;
            auto* own = piece.GetComponent<CellLayer>();
            const bool locked = piece.HasComponent<Matchable>() && !piece.IsComponentEnabled<Matchable>();
            if (piece.Id() != wanted || !own || own->Layer != layer || !piece.HasComponent<BoardPosition>() || locked ||
                piece.IsRemoved())
                continue;
            targets.push_back(&piece);
            break;
        }
    }
    return targets;
}

}  // namespace

void SpreadableSystem::Initialize() { gravity = &GetWorld().Find<GravitySystem>(); }

void SpreadableSystem::EntityAdded(Entity& entity) {
    reachable.try_emplace(&entity);
    Listen(entity, entity.GetComponent<Hittable>()->Hitted, [this] { anyHit = true; });
}

void SpreadableSystem::WorldCleared() {
    goal = nullptr;
    hasSearchedForGoal = anyHit = false;
}

void SpreadableSystem::Update(float) {
    UpdateGoal();
    if (gravity->AnyFalling() || std::exchange(lastTurnIndex, simulation.TurnCounter()) == simulation.TurnCounter())
        return;
    if (!std::exchange(anyHit, false) && !entities.empty()) Spread();
    for (Entity* spreadable : entities) reachable[spreadable] = FindTargets(*spreadable);
    UpdateGoal();
}

void SpreadableSystem::Spread() {
    std::vector<Entity*> candidates;
    for (Entity* spreadable : entities) {
        const auto& before = reachable[spreadable];
        for (Entity* target : FindTargets(*spreadable)) {
            const bool isKnown = Contains(candidates, target);
            if (!isKnown && Contains(before, target)) candidates.push_back(target);
        }
    }
    if (candidates.empty()) return;
    Entity& taken = *candidates[simulation.Random.Range(0, static_cast<int>(candidates.size()))];
    Entity* grown = simulation.CreatePieceAt(entities.front()->Id(), taken.GetComponent<BoardPosition>()->Position());
    if (!grown) return;
    if (auto* element = grown->GetComponent<CellElement>()) element->SetCell(taken.GetComponent<CellElement>()->Cell());
    if (auto* spreadable = grown->GetComponent<Spreadable>()) spreadable->SpawnedFromSpreading.Raise(*spreadable);
    SpreadableOvertakenPiece.Raise(taken);
    taken.Remove();
    GetWorld().Find<CellNeighborSystem>().MakeDirty();  // others fall past it from now on
}

void SpreadableSystem::UpdateGoal() {
    if (!hasSearchedForGoal && !entities.empty()) {
        hasSearchedForGoal = true;
        for (Entity* entity : GetWorld().Entities()) {
            if (goal || entity->Id() != entities.front()->Id()) continue;
            goal = entity->GetComponent<CollectGoal>();
        }
    }
    if (!goal) return;
    const auto hidden = std::ranges::count_if(GetWorld().Entities(), [this](Entity* entity) {  // by locks
        auto* placeholder = entity->GetComponent<ReplacementPiece>();
        return placeholder && placeholder->ReplacedPieceId == goal->entity->Id();
    });
    goal->SetAmount(0);
    // Those below a bubble can't be hit, but have to go as well.
    const int there = simulation.System<SpawnerSystem>().CountEntitiesWithId(goal->entity->Id());
    goal->SetGoal(there + static_cast<int>(hidden));
}

}  // namespace match3
