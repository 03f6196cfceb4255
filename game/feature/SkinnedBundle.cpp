#include "game/feature/SkinnedBundle.h"

#include "engine/assets/Resources.h"
#include "engine/base/Collections.h"

namespace features {

std::vector<std::string> SkinsOf(std::string_view feature) {
    std::vector<std::string> all;
    if (const auto skins = engine::Resources::Load<FeatureAssetIdentifiersMap>("FeatureAssetIdentifiersMap"))
        for (auto& [name, ids] : skins->map)
            if (name == feature) std::ranges::copy(ids, std::back_inserter(all));
    return all;
}

std::string SkinOf(std::string_view feature, const std::string& named) {
    if (Contains(SkinsOf(feature), named)) return named;
    if (const auto usual = engine::Resources::Load<FallbackAssetIdAsset>("FallbackAssetIds"))
        for (auto& [name, id] : usual->featureFallbackIds)
            if (name == feature) return id;
    return "";
}

}  // namespace features
