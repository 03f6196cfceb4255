#include "game/match3/Random.h"

namespace match3 {

uint32_t Random::Noise(uint32_t position, uint32_t seed) {
    uint32_t mixed = position * 0xB529711Du + seed;
    mixed ^= mixed >> 8;
    mixed += 0x5BC2D348u;
    mixed ^= mixed << 8;
    mixed *= 0x1B56C4F5u;
    return mixed ^ (mixed >> 8);
}

int Random::Range(int minInclusive, int maxExclusive) {
    const uint32_t value = NextValue();
    if (minInclusive >= maxExclusive || value == 0) return minInclusive;
    const double width = static_cast<double>(maxExclusive) - minInclusive;
    return static_cast<int>(std::ceil(value / 4294967295.0 * width + minInclusive)) - 1;
}

std::array<uint8_t, 8> Random::StoreState() const {
    std::array<uint8_t, 8> state;
    for (int i = 0; i < 4; ++i) {
        state[i] = static_cast<uint8_t>(seed >> 8 * i);
        state[i + 4] = static_cast<uint8_t>(position >> 8 * i);
    }
    return state;
}

bool Random::RestoreState(std::span<const uint8_t> state) {
    if (state.size() < 8) return false;
    seed = position = 0;
    for (int i = 0; i < 4; ++i) {
        seed |= static_cast<uint32_t>(state[i]) << 8 * i;
        position |= static_cast<uint32_t>(state[i + 4]) << 8 * i;
    }
    return true;
}

}  // namespace match3
