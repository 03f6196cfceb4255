#pragma once

// The chance of one board: a subtractive generator of 55 numbers, the same everywhere for the same seed.

#include "game/foundation/Random.h"

namespace mergeboard {

class BoardRandom : public foundation::IRandom {
public:
    explicit BoardRandom(int seed) { Seed(seed); }
    void Seed(int seed);

    int NextValue();
    float GetNextFloat() override { return static_cast<float>(Sample()); }
    int Range(int minValue, int maxExclusive) override;  // an empty range gives its start, and is a draw too
    float RangeFloat(float minValue, float maxValue) override;

private:
    double Sample() { return NextValue() * (1.0 / max); }
    static constexpr int max = 2147483647;
    std::array<int, 56> state{};
    int next = 0, nextp = 21;
};

}  // namespace mergeboard
