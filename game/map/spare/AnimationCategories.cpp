#include "game/map/spare/AnimationCategories.h"

namespace map {

std::vector<std::string> DescribeAnimations(const Map3DModel& character) {
    const auto* groups = character.GetObject().FindBelow<AnimationsCategorizer>(engine::Inactive::Include);
    if (!groups) return character.GetAvailableAnimations();
    if (groups->clipsByCategories.empty()) return {"Animation categorizer is empty"};
    std::vector<std::string> all;
    for (auto& [category, animations] : groups->clipsByCategories)
        for (auto& clip : animations)
            if (clip) all.push_back(category.empty() ? clip->name : category + "/" + clip->name);
    return all;
}

}  // namespace map
