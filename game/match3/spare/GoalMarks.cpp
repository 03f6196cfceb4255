#include "game/match3/spare/GoalMarks.h"

namespace match3 {

void MarkTypeAsGoalSystem::Update(float) {
    auto& goals = GetWorld().Find<GoalSystem>();
    for (Entity* piece : std::exchange(waiting, {}))
        if (goals.IsGoal(*piece)) piece->AddComponent<TypeIsCollectGoal>();
}

}  // namespace match3
