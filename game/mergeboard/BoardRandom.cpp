/*
 * Fills a table from the seed, and draws each number as the difference of two entries, which then
 * replaces one of them; ranges are scaled from such draws.
 */
#include "game/mergeboard/BoardRandom.h"

namespace mergeboard {

void BoardRandom::Seed(int seed) {
    // The smallest int has no positive twin, so abs would overflow. A seed and its negative give
    // the same numbers.
    const int start = 161803398 - (seed == std::numeric_limits<int>::min() ? max : std::abs(seed));
    int last = start, value = 1;
    state[55] = start;
    for (int i = 1; i < 55; ++i) {
        // 21 and 55 share no factor, so the places 1 to 54 are each met once.
        const int place = 21 * i % 55;
        state[place] = value;
        value = last - value;
        if (value < 0) value += max;
        last = state[place];
    }
    for (int round = 0; round < 4; ++round) {
        for (int i = 1; i < 56; ++i) {
            state[i] -= state[1 + (i + 30) % 55];
            if (state[i] < 0) state[i] += max;
        }
    }
    next = 0;
    nextp = 21;
}

int BoardRandom::NextValue() {
    if (++next == 56) next = 1;
    if (++nextp == 56) nextp = 1;
    int value = state[next] - state[nextp];
    // Keeps Sample below 1, and so Range below its end.
    if (value == max) --value;
    if (value < 0) value += max;
    return state[next] = value;
}

int BoardRandom::Range(int minValue, int maxExclusive) {
    if (minValue > maxExclusive) throw std::invalid_argument("minValue is greater than maxExclusive");
    const int64_t width = int64_t{maxExclusive} - minValue;
    if (width <= max) return static_cast<int>(Sample() * static_cast<double>(width)) + minValue;
    int value = NextValue();
    if (NextValue() % 2 == 0) value = -value;
    // The value lies between -2147483646 and 2147483646, so the quotient runs from 0 to just below
    // 1.
    const double wide = (value + 2147483646.0) / 4294967293.0;
    return static_cast<int>(static_cast<int64_t>(wide * static_cast<double>(width)) + minValue);
}

float BoardRandom::RangeFloat(float minValue, float maxValue) {
    const auto sample = static_cast<float>(Sample());
    return minValue < maxValue ? minValue + (maxValue - minValue) * sample : minValue;
}

}  // namespace mergeboard
