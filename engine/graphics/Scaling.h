#pragma once

#include "engine/graphics/Graphics.h"

namespace engine {

enum class Scaling { Point, Bilinear, Lanczos };

// A new texture of that size and of the same name.
std::unique_ptr<Texture> Scaled(const Texture& source, int width, int height, Scaling scaling);

// What the head of a PNG or JPEG says, before anything is unpacked: a small file may hold a huge picture. 0: nothing.
std::pair<int, int> SidesOf(std::string_view file);
int LargestSideOf(std::string_view file);

}  // namespace engine
