#pragma once

// All screens tremble, and come to rest:
//
//     fiber.Start(CameraShaker::ShakeDecreasing(0.5f, 12, 60));

#include "game/views/View.h"

namespace views {

struct CameraShaker {
    // In whole steps, so that it rattles. However it ends, every camera is back in its place.
    static Routine<> ShakeDecreasing(float duration, float amount, float tremor, float phase = 0, bool reverse = false);
};

}  // namespace views
