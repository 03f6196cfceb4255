#pragma once

// Marks what nobody walks through, or a path. Nothing reads it.

#include "game/map/Components.h"

namespace map {

class COMPONENT() MapCollision : public MapComponent {
public:
    FIELD() bool IsPath = false;
};

}  // namespace map
