#pragma once

// How large things on the map are.

#include "engine/render/Renderer.h"

namespace map {

// On an object whose box collider says how large it is; else its pictures do.
class COMPONENT() BoundsHelperOverride : public engine::Component {};

// False if nothing of it can be seen.
bool TryGetRendererBounds(engine::Object& object, engine::Bounds& bounds,
                          engine::Inactive inactive = engine::Inactive::Skip);

}  // namespace map
