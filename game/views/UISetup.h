#pragma once

// How all buttons pop in and spring back.

#include "engine/base/Asset.h"
#include "engine/scene/Curve.h"
#include "engine/types/Marks.h"

namespace views {

class ASSET("UISetup") UISetup : public engine::DataAsset {
public:
    FIELD() engine::Curve buttonWobblyScaleIn;  // from nothing to its size
    FIELD() engine::Curve buttonWobblyPress;    // from under the finger
};

}  // namespace views
