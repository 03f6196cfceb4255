#pragma once

// A picture too large for one texture, such as the ground of a map. A folder NAME.tiles holds it: "_.svg" is the whole,
// the others its parts. It becomes NAME/X_Y.texture for each square of 512 units, counted from the lower left, and
// NAME.json says where that corner is, y upwards.

#include "Art.h"

struct TileGrid {
    int across, down;
};
TileGrid GridOf(const std::filesystem::path& folder);

void PackTiles(const Look& look, const std::filesystem::path& folder, const std::filesystem::path& out);
