#pragma once

// Nobody overlooks a picture that is missing:
//
//     renderer.material = sprite.Sprite() ? sprite.GetMaterial() : MissingSpriteMaterial();

#include "engine/graphics/Graphics.h"
#include "game/foundation/Names.h"

namespace ui {

Handle<engine::Material> MissingSpriteMaterial();

}  // namespace ui
