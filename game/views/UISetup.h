#pragma once

// What is the same in all screens: how buttons pop in and spring back, and how a purchase sounds.

#include "engine/base/Asset.h"
#include "engine/scene/Curve.h"
#include "engine/types/Marks.h"

namespace views {

class ASSET("UISetup") UISetup : public engine::DataAsset {
public:
    FIELD() engine::Curve buttonWobblyScaleIn;  // from nothing to its size
    FIELD() engine::Curve buttonWobblyPress;    // from under the finger
    FIELD() std::string purchaseSuccessful = "Bought";
};

}  // namespace views
