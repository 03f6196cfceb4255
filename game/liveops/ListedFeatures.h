#pragma once

// For the parts of FeatureManager: a feature in another list, such as what the service has said last.

#include "game/liveops/Features.h"

namespace liveops {

inline const FeatureData* Find(const std::vector<FeatureData>& list, const FeatureData& feature) {
    auto found =
        std::ranges::find_if(list, [&](auto& one) { return one.Id == feature.Id && one.Type == feature.Type; });
    return found == list.end() ? nullptr : &*found;
}

}  // namespace liveops
