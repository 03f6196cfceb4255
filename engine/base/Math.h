#pragma once

// Vectors, matrices, colours and rectangles. 32-bit floats throughout; y points up.

namespace engine {

using Vec2 = glm::vec2;
using Vec3 = glm::vec3;
using Vec4 = glm::vec4;
using Matrix = glm::mat4;
using Quaternion = glm::quat;

// Equal but for rounding.
inline bool Approximately(float a, float b) {
    const float size = std::max(std::abs(a), std::abs(b));
    return std::abs(a - b) < std::max(1e-6f * size, 8 * std::numeric_limits<float>::denorm_min());
}
inline bool Approximately(const Vec3& a, const Vec3& b) { return glm::dot(a - b, a - b) < 1e-10f; }

struct Color {
    float r = 1, g = 1, b = 1, a = 1;
    friend bool operator==(const Color&, const Color&) = default;
    friend Color operator*(const Color& x, const Color& y) { return {x.r * y.r, x.g * y.g, x.b * y.b, x.a * y.a}; }
};

// x and y are the lower left corner.
struct Rect {
    float x = 0, y = 0, width = 0, height = 0;
    float Right() const { return x + width; }
    float Top() const { return y + height; }
    Vec2 Center() const { return {x + width / 2, y + height / 2}; }
    bool Contains(Vec2 p) const { return p.x >= x && p.x < Right() && p.y >= y && p.y < Top(); }
    friend bool operator==(const Rect&, const Rect&) = default;
};

}  // namespace engine
