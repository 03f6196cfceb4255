#pragma once

// How long players look at the view in which they start a level, and how well it runs.

#include "game/composition/Container.h"
#include "game/foundation/LiveProfilerHooks.h"
#include "game/levelplay/PlayFlow.h"
#include "game/levelplay/StartView.h"
#include "game/views/ViewManager.h"

namespace reports {

struct WrenfieldLiveProfiling : composition::SystemComposer {
    struct Needs {
        levelplay::PlayFlowEvents& events;
        views::UIViewManager& views;
    } needs;
    std::optional<ProfiledStretch> opening;
    On started;
    On created{needs.events.PlayFlowCreated, [this](levelplay::CorePlayFlow& flow) {
                   started = On(flow.LevelSessionStarted, [this](levelplay::LevelSessionRunner& session) {
                       if (session.PlayFlow.PlayFlowContext->SkipLevelStartView()) return;
                       const levelplay::LevelProxy& level = session.PlayFlow.LevelProxy;
                       opening.emplace("LevelStartView", fmt::format("Level_{}", level.HumanNumber()),
                                       level.DisplayName());
                   });
               }};
    On gone{needs.views.OnViewWillRelease, [this](views::UIView& view) {
                if (dynamic_cast<levelplay::LevelStartView*>(&view)) opening.reset();
            }};
};

}  // namespace reports
