#pragma once

// Runs along all steps of the album's bar, from the last one back to where the player is. The album just opens there.
//
//     co_await ShowcaseStages(view->stages);

#include "game/ui/ListPanels.h"

namespace features::album {

Routine<> ShowcaseStages(Handle<ui::UIListPanel> stages, engine::Curve curve = {}, float secondsForTenSteps = 1);

}  // namespace features::album
