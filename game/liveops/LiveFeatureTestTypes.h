#pragma once

#include "game/liveops/LiveFeature.h"
#include "game/persistence/Saved.h"

namespace liveops::testtypes {

struct AcornsMetaData : FeatureMetaData {
    KEY("goal") int Goal = 10;
};
struct AcornsData : FeatureInstanceCustomData {
    KEY("a") int Acorns = 0;
    void MergeFromOther(const AcornsData& newest, const AcornsData* last) {
        persistence::AddUp(*this, newest, last, &AcornsData::Acorns);
    }
};

}  // namespace liveops::testtypes
