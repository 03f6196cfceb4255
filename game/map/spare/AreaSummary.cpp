#include "game/map/spare/AreaSummary.h"

namespace map {

std::string SummarizeAreas(const MapAreaSceneController& areas) {
    const auto* database = areas.Database();
    if (!database || database->areaScenes.empty()) return "NoLoaded";
    std::string summary;
    for (auto& info : database->areaScenes) {
        const auto* area = areas.TryGetAreaSceneFromName(info.areaName);
        if (!area || (!area->IsLoaded() && !area->IsLoading())) continue;
        summary += fmt::format("{}{{{}-{}mb({})}}", summary.empty() ? "" : ",", info.areaName, info.videoRamUsage,
                               area->IsLoaded() ? "Loaded" : "Loading");
    }
    return summary;
}

}  // namespace map
