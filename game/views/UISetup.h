#pragma once

// How all buttons pop in and spring back: resources/UISetup.json.

#include "engine/base/Asset.h"
#include "engine/scene/Curve.h"
#include "engine/types/Marks.h"
#include "game/foundation/Names.h"

namespace views {

class ASSET() UISetup : public engine::DataAsset {
public:
    FIELD() engine::Curve buttonWobblyScaleIn;  // from nothing to its size
    FIELD() engine::Curve buttonWobblyPress;    // from under the finger

    static const UISetup& Get();
};

}  // namespace views
