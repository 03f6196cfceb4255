#pragma once

// Small geometry and colour functions that the widgets share. Texture coordinates have y upwards from the bottom.

#include <cfloat>

#include "engine/base/Math.h"
#include "game/foundation/Names.h"

namespace ui {

enum class AspectCorrection;

struct UIBounds {
    Vec2 min{FLT_MAX, FLT_MAX}, max{-FLT_MAX, -FLT_MAX};  // empty
    Vec2 Size() const { return max - min; }
    Vec2 Center() const { return min + (max - min) / 2.f; }
    void Encapsulate(Vec2 point) {
        min = glm::min(min, point);
        max = glm::max(max, point);
    }
    void Encapsulate(const Rect& rect) {
        Encapsulate(Vec2(rect.x, rect.y));
        Encapsulate(Vec2(rect.Right(), rect.Top()));
    }
};

inline bool NearlyZero(Vec2 v) { return glm::dot(v, v) < 1e-10f; }
inline bool NearlyEqual(Vec2 a, Vec2 b) { return NearlyZero(a - b); }
bool NearlyEqual(const Color& a, const Color& b);
inline float Clamp01(float value) { return std::clamp(value, 0.f, 1.f); }
inline float Aspect(Vec2 size) { return size.y == 0 ? 0 : size.x / size.y; }

struct UIMath {
    // From pixels, y downwards from the top.
    static Rect ConvertToTexCoords(const Rect& pixels, float width, float height);
    static Rect ConvertToPixels(const Rect& texCoords, float width, float height, bool round);
    static int HexToDecimal(char digit);
    static std::string DecimalToHex(int number);
    static int ColorToInt(const Color& color);
};

struct UIUtility {
    static std::vector<Vec3> GetPositionsForGridLayout(Vec2 cellSize, int rows, int columns, Vec3 center = {0, 0, 0},
                                                       bool centerAligned = true);
    static std::vector<Rect> GetRectsForGridLayout(Vec3 center, Vec2 cellSize, int rows, int columns,
                                                   bool centerAligned);
    static std::vector<Rect> GetPagedGridRects(int rowsInPage, int columnsInPage, Vec2 pageSize, int amount);
    static Vec2 AdjustHeightForScreenAspect(Vec2 size);
    static Vec2 AdjustWidthForScreenAspect(Vec2 size);
    static Vec2 AdjustSizeForScreenAspect(Vec2 size);
    static Vec2 CorrectSizeToAspect(Vec2 size, float wantedAspect, AspectCorrection correction);
    static float FindScaleFactorToFit(Vec2 size, Vec2 inside, AspectCorrection correction);
};

}  // namespace ui
