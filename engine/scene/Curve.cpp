/*
 * Computes values over time from keys with slopes, and colours from gradients, and teaches
 * FieldReader to read both from JSON. Curves sort their keys when built, which Evaluate relies on;
 * gradients keep the order they are given. The readers are registered while the constants at the
 * end are initialised.
 */
#include "engine/scene/Curve.h"

#include "engine/scene/Fields.h"

namespace engine {

// The sort is stable, so two keys at one time keep their order and make a jump from the first
// value to the second.
Curve::Curve(std::vector<Key> unsorted) : keys(std::move(unsorted)) { std::ranges::stable_sort(keys, {}, &Key::time); }

Curve Curve::Linear(float fromTime, float fromValue, float toTime, float toValue) {
    // Two keys at one time would divide by zero.
    const float slope = toTime == fromTime ? 0 : (toValue - fromValue) / (toTime - fromTime);
    return Curve({{fromTime, fromValue, slope, slope}, {toTime, toValue, slope, slope}});
}
Curve Curve::EaseInOut(float fromTime, float fromValue, float toTime, float toValue) {
    return Curve({{fromTime, fromValue}, {toTime, toValue}});
}
Curve Curve::Constant(float value) { return Curve({{0, value}}); }

// Each point gets the slope of the line between its neighbours, and the outer ones that towards
// their only neighbour. Points (0, 0), (1, 10), (2, 0) get slopes 10, 0 and -10, so the curve is
// level at its top.
Curve Curve::Smooth(std::vector<Vec2> points) {
    std::ranges::stable_sort(points, {}, &Vec2::x);
    std::vector<Key> keys;
    for (size_t i = 0; i < points.size(); ++i) {
        const Vec2 before = points[i > 0 ? i - 1 : i], after = points[std::min(i + 1, points.size() - 1)];
        const float slope = after.x == before.x ? 0 : (after.y - before.y) / (after.x - before.x);
        keys.push_back({points[i].x, points[i].y, slope, slope});
    }
    return Curve(std::move(keys));
}

// Before the first key and after the last the curve holds their values; otherwise is only for a
// curve without keys.
float Curve::Evaluate(float time, float otherwise) const {
    if (keys.empty()) return otherwise;
    if (time <= keys.front().time) return keys.front().value;
    if (time >= keys.back().time) return keys.back().value;
    // The first key later than time. The returns above leave only times between the outer keys, so
    // it has one before it, and their times differ.
    const auto next = std::ranges::upper_bound(keys, time, {}, &Key::time);
    const Key &a = *(next - 1), &b = *next;
    const float length = b.time - a.time, t = (time - a.time) / length, t2 = t * t, t3 = t2 * t;
    // A cubic through both values with both slopes. As t runs from 0 to 1, slopes per second are
    // multiplied by length. From 0 to 10 over 2 s with level ends, 0.5 s gives t = 0.25 and a
    // value of 1.5625.
    return (2 * t3 - 3 * t2 + 1) * a.value + (t3 - 2 * t2 + t) * length * a.slopeOut + (3 * t2 - 2 * t3) * b.value +
           (t3 - t2) * length * b.slopeIn;
}

Color Mix(const Color& from, const Color& to, float part) {
    return {from.r + (to.r - from.r) * part, from.g + (to.g - from.g) * part, from.b + (to.b - from.b) * part,
            from.a + (to.a - from.a) * part};
}

// Needs the keys in ascending order of place. Beyond either end the outer colour holds; with keys
// at 0 and 0.5, a place of 0.25 mixes them half and half.
Color Gradient::Evaluate(float place) const {
    if (keys.empty()) return {};
    if (place <= keys.front().first) return keys.front().second;
    for (size_t i = 1; i < keys.size(); ++i)
        if (place < keys[i].first) {
            const float length = keys[i].first - keys[i - 1].first;
            return Mix(keys[i - 1].second, keys[i].second, length > 0 ? (place - keys[i - 1].first) / length : 1);
        }
    return keys.back().second;
}

namespace {

const bool curves = FieldReader::AddSpecial<Curve>([](FieldReader& reader, Curve& curve, const Json& json) {
    if (json.IsNumber()) {
        curve = Curve::Constant(static_cast<float>(json.Number()));
    } else if (json.Text() == "linear") {
        curve = Curve::Linear();
    } else if (json.Text() == "easeInOut") {
        curve = Curve::EaseInOut();
    } else if (json.IsArray()) {
        std::vector<Vec2> points;
        std::vector<Curve::Key> keys;
        for (auto& item : json.Items()) {
            std::vector<float> numbers;
            for (auto& number : item.Items()) numbers.push_back(static_cast<float>(number.Number()));
            if (numbers.size() != 2 && numbers.size() != 4)
                reader.Fail(item, "expected [time, value] or [time, value, slope before, slope after]");
            points.emplace_back(numbers[0], numbers[1]);
            if (numbers.size() == 4) keys.push_back({numbers[0], numbers[1], numbers[2], numbers[3]});
        }
        // Given slopes count only if every point has them. A single point with two numbers makes
        // the whole curve smooth, and the slopes of the others are dropped.
        curve = keys.size() == points.size() ? Curve(keys) : Curve::Smooth(points);
    } else {
        reader.Fail(json, "expected \"linear\", \"easeInOut\", a number or a list of points");
    }
});

const bool gradients = FieldReader::AddSpecial<Gradient>([](FieldReader& reader, Gradient& gradient, const Json& json) {
    // Replaces keys the gradient already had instead of adding to them.
    gradient.keys.clear();
    for (auto& item : json.Items()) {
        if (item.Items().size() != 2) reader.Fail(item, "expected [place, colour]");
        Color color;
        reader.ReadValue(TypeOf<Color>, &color, item.Items()[1]);
        gradient.keys.emplace_back(static_cast<float>(item.Items()[0].Number()), color);
    }
});

}  // namespace

}  // namespace engine
