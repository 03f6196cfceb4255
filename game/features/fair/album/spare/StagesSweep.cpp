#include "game/features/fair/album/spare/StagesSweep.h"

namespace features::album {

Routine<> ShowcaseStages(Handle<ui::UIListPanel> stages, engine::Curve curve, float secondsForTenSteps) {
    const Vec2 here(stages->ActualScrollOffset().x, 0);
    OnExit back{[=] {
        if (stages) stages->SetScroll(here);
    }};
    const float seconds = secondsForTenSteps * static_cast<float>(stages->ScrollRoot->Children().size()) / 10;
    stages->SetScroll({-stages->TotalContentSize.x, 0});
    stages->SetScrollAnimated(here, seconds, std::move(curve));
    co_await Wait{seconds};
}

}  // namespace features::album
