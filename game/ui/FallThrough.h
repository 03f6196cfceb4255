#pragma once

// Who hears of presses that nothing lies under, as if they had hit him (UICamera.h):
//
//     ui::FallThrough() = &background;

#include "engine/scene/Object.h"
#include "game/ui/Names.h"

namespace ui {

Handle<Object>& FallThrough();  // none at first

}  // namespace ui
