#include "game/match3/Regions.h"

namespace match3 {

int RegionSystem::CountGoalItems(const EntityType& goal) const {
    if (!activeRegion) return 0;
    const auto wanted = goal.GetDeserializedEntity();
    auto* color = wanted ? wanted->GetComponent<Colorable>() : nullptr;
    return static_cast<int>(std::ranges::count_if(entities, [&](Entity* piece) {
        auto* own = piece->GetComponent<Colorable>();
        return piece->Id() == goal.id && IsInActiveRegion(piece->GetComponent<BoardPosition>()->Position()) &&
               (!color || (own && own->Color() == color->Color()));
    }));
}

}  // namespace match3
