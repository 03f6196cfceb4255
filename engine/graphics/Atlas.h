#pragma once

#include "engine/graphics/Graphics.h"

namespace engine {

// A picture on a texture that holds many.
struct AtlasSprite {
    Handle<Texture> texture;
    Rect area;              // as uvs, y from the top
    Vec2 size;              // in pixels
    bool isTurned = false;  // lies on its side, a quarter clockwise
};
using Atlas = std::map<std::string, AtlasSprite, std::less<>>;

// By resource path; throws if there is none.
Atlas ReadAtlas(const std::string& path);

}  // namespace engine
