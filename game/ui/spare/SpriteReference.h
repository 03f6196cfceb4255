#pragma once

// A sprite that a setting names.

#include "engine/types/Marks.h"

namespace ui {

// Names a sprite in configuration.
struct UISpriteAssetReference {
    FIELD() std::string uiAtlasGuid;
    FIELD() std::string spriteName;
};

}  // namespace ui
