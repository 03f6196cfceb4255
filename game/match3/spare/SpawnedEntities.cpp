#include "game/match3/spare/SpawnedEntities.h"

#include "game/match3/Gravity.h"

namespace match3 {

void SpawnedEntityTrackerSystem::Update(float) {
    const bool isFalling = GetWorld().Find<GravitySystem>().AnyFalling();
    if (std::exchange(wasFalling, isFalling) && !isFalling) created.clear();
}

}  // namespace match3
