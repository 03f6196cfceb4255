#include "game/match3/spare/CollectableRewards.h"

#include "game/match3/Goals.h"

namespace match3 {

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

}  // namespace match3
