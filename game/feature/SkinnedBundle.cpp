/*
 * Picks the asset bundle for a feature's look and lists the instances that may need one. The skin
 * that was named wins if the feature has it, then the fallback, then an empty string with an error
 * logged.
 */
#include "game/feature/SkinnedBundle.h"

#include "engine/assets/Resources.h"
#include "engine/base/Collections.h"
#include "game/foundation/Logging.h"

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
            if (name == feature && !id.empty()) return id;
    // Keeps the log to one error for each feature in a run.
    static std::set<std::string, std::less<>> told;  // it is asked again and again
    if (told.emplace(feature).second)
        Log::Error("ViewAssetBundles", "It was not possible to supply an Asset Identifier! '{}' has no skin", feature);
    return "";
}

std::vector<std::string> OfferedIds(const liveops::LiveFeatureBase& feature) {
    auto ids = feature.IdsOn();
    for (auto& one : feature.manager.Schedule().available) {
        const auto* meta = one.Type == feature.facts.type ? feature.manager.GetMetaData(one.Id) : nullptr;
        // Metadata newer than the feature can read is passed over, such as version 3 where
        // metaVersion is 2. An id that is already on is not added again.
        if (meta && meta->MetaDataVersion <= feature.facts.metaVersion && !Contains(ids, one.Id)) ids.push_back(one.Id);
    }
    return ids;
}

}  // namespace features
