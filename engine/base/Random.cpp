/*
 * Draws everything from one shared Mersenne Twister, which starts from a random seed until Seed
 * sets another.
 */
#include "engine/base/Random.h"

namespace engine {

namespace {
std::mt19937 source{std::random_device{}()};
}

void GlobalRandom::Seed(uint32_t seed) { source.seed(seed); }

float GlobalRandom::Float() { return static_cast<float>(source() / 4294967295.0); }
float GlobalRandom::Float(float min, float max) { return min + (max - min) * Float(); }

int GlobalRandom::Int(int min, int maxExclusive) {
    if (min >= maxExclusive) return min;
    const uint64_t width = static_cast<uint64_t>(static_cast<int64_t>(maxExclusive) - min);
    // Scales 32 random bits to the width: for 3 to 7, a draw of 2^31 gives 2^31 * 4 >> 32 = 2, so
    // 5.
    return static_cast<int>(min + static_cast<int64_t>(source() * width >> 32));
}

Vec2 GlobalRandom::InUnitCircle() {
    // The root spreads points evenly over the area; a plain radius would crowd them at the centre.
    const float radius = std::sqrt(Float()), angle = Float(0, 6.2831853f);
    return {radius * std::cos(angle), radius * std::sin(angle)};
}

}  // namespace engine
