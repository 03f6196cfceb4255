#include "game/match3/Spare.h"

#include "game/match3/Regions.h"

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

void SpawnedEntityTrackerSystem::Update(float) {
    const bool isFalling = GetWorld().Find<GravitySystem>().AnyFalling();
    if (std::exchange(wasFalling, isFalling) && !isFalling) created.clear();
}

void InputBlockerSystem::EntityAdded(Entity& entity) {
    Listen(entity, entity.GetComponent<InputBlocker>()->BlockInput,
           [this](InputBlocker& blocker) { board.BlockInputForDuration(blocker.BlockDurationWhenRemoved); });
}

void InputBlockerSystem::EntityRemoved(Entity& entity) {
    board.BlockInputForDuration(entity.GetComponent<InputBlocker>()->BlockDurationWhenRemoved);
}

void MarkTypeAsGoalSystem::Update(float) {
    auto& goals = GetWorld().Find<GoalSystem>();
    for (Entity* piece : std::exchange(waiting, {}))
        if (goals.IsGoal(*piece)) piece->AddComponent<TypeIsCollectGoal>();
}

void CollectableRewardsSystem::EntityAdded(Entity& entity) {
    Listen(entity, entity.GetComponent<Health>()->HealthChanged, [this, &entity](Health& health) {
        auto& reward = *entity.GetComponent<CollectableReward>();
        if (health.Hitpoints() < 1) RewardsCollected[reward.RewardId] += reward.RewardAmount;
    });
}

void CollectableRewardsSystem::Update(float) {
    if (goals.empty()) {
        for (Entity* entity : GetWorld().Entities()) {
            auto* reward = entity->GetComponent<CollectableReward>();
            if (reward && entity->HasComponent<CollectGoal>()) goals.try_emplace(reward->RewardId, entity);
        }
    }
    for (auto& [reward, entity] : goals) {
        auto& goal = *entity->GetComponent<CollectGoal>();
        goal.SetGoal(RewardsCollected[reward]);
        goal.SetAmount(0);
    }
}

void CollectableRewardsSystem::WorldCleared() {
    RewardsCollected.clear();
    goals.clear();
}

void AutoDespawnerSystem::Initialize() {
    regionDeactivated = On(GetWorld().Find<RegionSystem>().RegionDeactivated, [this](const Region& region) {
        for (Entity* piece : std::vector(entities)) {
            if (!RegionSystem::IsInRegion(piece->GetComponent<BoardPosition>()->Position(), region)) continue;
            for (int hits = piece->GetComponent<Health>()->Hitpoints(); hits > 0; --hits) {
                piece->GetComponent<Hittable>()->InvokeHit(piece, Hittable::HitType::Piece, 1);
            }
        }
    });
}

}  // namespace match3
