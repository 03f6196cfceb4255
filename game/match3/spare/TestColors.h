#pragma once

// For trying out pieces on a board on which nothing spawns, in place of DefaultRandomColorProvider: any colour.

#include "game/match3/Pieces.h"
#include "game/match3/Random.h"

namespace match3 {

class TestDefaultRandomColorProvider {
public:
    explicit TestDefaultRandomColorProvider(Random& random) : random(random) {}

    static std::vector<ColorType> GetPossibleColors() {
        using enum ColorType;
        return {Red, Blue, Green, Yellow, Pink, Purple};
    }
    // By a draw of its own, and not by the marker.
    ColorType GetRandomColor(float /*normalizedMarker*/) { return GetPossibleColors()[random.Range(0, 6)]; }

private:
    Random& random;
};

}  // namespace match3
