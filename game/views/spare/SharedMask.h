#pragma once

// One darkness for all who need none of their own (MaskOverlay.h):
//
//     SharedMaskOverlay().Enable("lesson");

#include "game/views/MaskOverlay.h"

namespace views {

inline MaskOverlay& SharedMaskOverlay() {
    static auto* shared = new MaskOverlay();  // made on first use, and stays
    return *shared;
}

}  // namespace views
