#pragma once

// Which loading screens a device gets.

#include "game/app/ScreenTransition.h"
#include "game/composition/SystemComposer.h"
#include "game/performance/GamePerformance.h"

namespace app {

struct LoadingScreensSystem : composition::SystemComposer {
    struct Needs {
        ClientFullScreenTransition& transition;
        ConfigurationService& configuration;
        performance::DeviceTier& tier;
    } needs;
    composition::Step rules{[this] {
        needs.transition.Foregrounds.IsSlowDevice = needs.tier.GetTier().CurrentTier == performance::TierType::Low;
        needs.transition.UseSimpleLoadingScreen =
            [config = needs.configuration.GetConfiguration<performance::GamePerformanceConfig>()] {
                return config->UseSimpleLoadingScreens;
            };
    }};
};
using LoadingScreensSystemBuilder = LoadingScreensSystem;

}  // namespace app
