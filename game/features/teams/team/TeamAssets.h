#pragma once

// The look of all the teams' screens.

#include "game/feature/FeatureBundle.h"

namespace features::teams {

struct TeamAssets : FeatureBundle {
    using FeatureBundle::FeatureBundle;
};

}  // namespace features::teams
