#include "game/match3/Regions.h"

namespace match3 {

int RegionSystem::CountGoalItems(const EntityType& goal) const {
    if (!activeRegion) return 0;
    for (auto& item : countGoalItems)
        if (item->IsValidItem(goal.id)) return item->Count();
    const auto wanted = goal.GetDeserializedEntity();
    auto* color = wanted ? wanted->GetComponent<Colorable>() : nullptr;
    return static_cast<int>(std::ranges::count_if(entities, [&](Entity* piece) {
        auto* own = piece->GetComponent<Colorable>();
        return piece->Id() == goal.id && IsInActiveRegion(piece->GetComponent<BoardPosition>()->Position()) &&
               (!color || (own && own->Color() == color->Color()));
    }));
}

bool RegionSystem::IsASpawnType(const EntityType& goal) const {
    const auto* spawner = GetWorld().GetSystem<TopCellSpawnerSystem>();
    return spawner && spawner->Contains(goal);
}

}  // namespace match3
