#pragma once

// Pieces that hold a reward: how many of each have been collected.

#include "game/match3/Collectables.h"
#include "game/match3/Entity.h"
#include "game/match3/Health.h"

namespace match3 {

class CollectableRewardsSystem : public SystemOf<Health, CollectableReward> {
public:
    std::map<std::string, int> RewardsCollected;

protected:
    void EntityAdded(Entity& entity) override;
    void Update(float) override;
    void WorldCleared() override;

private:
    std::map<std::string, Entity*> goals;  // by reward, once there are goals
};

}  // namespace match3
