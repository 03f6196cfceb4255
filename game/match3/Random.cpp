#include "game/match3/Random.h"

#include "game/foundation/Random.h"

namespace match3 {

uint32_t Random::NextValue() { return NoiseRNG::Value(++position, seed); }

int Random::Range(int minInclusive, int maxExclusive) {
    const uint32_t value = NextValue();
    return minInclusive >= maxExclusive ? minInclusive : NoiseRNG::IntInRange(value, minInclusive, maxExclusive);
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
