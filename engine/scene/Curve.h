#pragma once

// Values over time. Authored as "linear", "easeInOut", a number, or a list of [time, value] or
// [time, value, slope before, slope after].

#include "engine/base/Math.h"

namespace engine {

class Curve {
public:
    struct Key {
        float time, value, slopeIn = 0, slopeOut = 0;
    };

    Curve() = default;
    explicit Curve(std::vector<Key> keys);
    static Curve Linear(float fromTime = 0, float fromValue = 0, float toTime = 1, float toValue = 1);
    static Curve EaseInOut(float fromTime = 0, float fromValue = 0, float toTime = 1, float toValue = 1);
    static Curve Constant(float value);
    static Curve Smooth(std::vector<Vec2> points);  // slopes from the neighbours

    float Evaluate(float time, float otherwise = 0) const;  // the ends hold; otherwise: what it is without keys
    float Length() const { return keys.empty() ? 0 : keys.back().time; }
    int KeyCount() const { return static_cast<int>(keys.size()); }
    const std::vector<Key>& Keys() const { return keys; }

private:
    std::vector<Key> keys;
};

// Colours over 0 to 1, held outside. Authored as a list of [place, "#RRGGBBAA"].
class Gradient {
public:
    std::vector<std::pair<float, Color>> keys;
    Color Evaluate(float place) const;  // white without keys
};

Color Mix(const Color& from, const Color& to, float part);

}  // namespace engine
