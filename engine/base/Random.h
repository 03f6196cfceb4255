#pragma once

#include "engine/base/Math.h"

namespace engine {

// Chance for what only has to look good; the whole program shares it. Rules that must repeat have a seeded source.
class GlobalRandom {
public:
    static float Float();                      // 0 to 1, both ends included
    static float Float(float min, float max);  // both ends included
    static int Int(int min, int maxExclusive);
    static Vec2 InUnitCircle();

    static void Seed(uint32_t seed);  // tests and headless runs give the same pictures each time
};

}  // namespace engine
