#pragma once

// In which kinds of features the player takes part, of those that show on the main map. Nobody tells them apart from the others
// yet.

#include "engine/base/Collections.h"
#include "game/liveops/FeatureManager.h"

namespace liveops {

inline std::vector<std::string> GetAllMainMapActiveFeatureTypes(FeatureManager& features,
                                                                const std::set<std::string>& typesOnMainMap) {
    std::vector<std::string> active;
    for (auto* running : features.GetAllActivatedFeaturesUnfiltered()) {
        const std::string& type = running->Feature().Type;
        if (typesOnMainMap.contains(type) && !Contains(active, type)) active.push_back(type);
    }
    return active;
}

}  // namespace liveops
