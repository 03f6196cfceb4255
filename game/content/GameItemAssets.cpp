#include "game/content/GameItemAssets.h"

#include "game/analytics/Analytics.h"
#include "game/content/StreamingAssetsSystem.h"

namespace content {

std::vector<GameItemAsset> GameItemAssets::GetAssets(const std::string& item) const {
    std::vector<GameItemAsset> all;
    for (auto& provider : providers) std::ranges::copy(provider(item), std::back_inserter(all));
    return all;
}

composition::PrerequisiteList GameItemAssets::GetPrerequisites(const std::string& item) const {
    composition::PrerequisiteList needed;
    for (auto& one : GetAssets(item))
        needed.push_back(std::make_shared<StreamingAssetPrerequisite>(one.asset.source.guid));
    if (needed.empty())  // it is shown without its art
        analytics.LogEvent(analytics::ClientErrorEvent{.errorName = "MissingGameItemPrerequisite", .data0 = item});
    return needed;
}

}  // namespace content
