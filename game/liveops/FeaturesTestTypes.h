#pragma once

#include "game/liveops/LiveFeature.h"

namespace liveops::testtypes {

struct RaceMetaData : FeatureMetaData {
    KEY("goal") int Goal = 10;
};
struct RaceData : FeatureInstanceCustomData {
    KEY("p") int Progress = 0;
    void MergeFromOther(const RaceData& newest, const RaceData*) { Progress = std::max(Progress, newest.Progress); }
};
struct RaceTypeData : FeatureTypeCustomData {
    KEY("won") int Won = 0;
    void MergeFromOther(const RaceTypeData& newest, const RaceTypeData*) { Won = std::max(Won, newest.Won); }
};

}  // namespace liveops::testtypes
