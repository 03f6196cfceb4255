#pragma once

#include "engine/graphics/Graphics.h"

namespace engine {

enum class Scaling { Point, Bilinear, Lanczos };

// A new texture of that size and of the same name.
std::unique_ptr<Texture> Scaled(const Texture& source, int width, int height, Scaling scaling);

}  // namespace engine
