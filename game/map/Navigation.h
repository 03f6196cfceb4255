#pragma once

// Where one can walk on the map, and how to get from one place to another.

#include "engine/base/Math.h"
#include "game/foundation/Routine.h"

namespace map {

class MapNavigationMesh {
public:
    using Path = std::vector<Vec3>;  // corners, from the start to the destination

    bool IsBuildingMesh() const { return false; }

    // None if there is no way.
    std::optional<Path> GetPath(const Vec3& start, const Vec3& destination, int areaMask = -1) const;

    // Walks there: each frame it tells the new place and direction, and the length of the way and of what lies behind.
    // Where no way leads it is the straight line.
    struct Walk {
        Vec3 start{0, 0, 0}, destination{0, 0, 0};
        std::optional<Vec3> targetDirection;  // to look at the end
        bool isStraight = false;
        std::function<float()> speed;  // units a second, asked each frame
        std::function<void(const Vec3& position, const Vec3& direction)> moved;
        std::function<void(float length, float walked)> progressed;
    };
    Routine<> PathFind(Walk walk) const;
};
using IMapNavigationMesh = MapNavigationMesh;

}  // namespace map
