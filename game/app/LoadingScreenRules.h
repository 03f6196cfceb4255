#pragma once

// Which loading screens a device gets, and that there are none while a task of the story fades the screen itself.

#include "game/app/ScreenTransition.h"
#include "game/composition/SystemComposer.h"
#include "game/performance/GamePerformance.h"
#include "game/story/StoryEvents.h"

namespace app {

struct LoadingScreensSystem : composition::SystemComposer {
    struct Needs {
        ClientFullScreenTransition& transition;
        ConfigurationService& configuration;
        performance::DeviceTier& tier;
        story::StoryEvents& story;
    } needs;
    On taskStarted{needs.story.TaskStarted, [this](auto&) { needs.transition.StoryControlsFades = true; }};
    On taskEnded{needs.story.TaskEnded, [this](auto&) { needs.transition.StoryControlsFades = false; }};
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
