#include "game/ui/UIMath.h"

#include "engine/graphics/Device.h"
#include "engine/graphics/Graphics.h"
#include "game/ui/Element.h"

namespace ui {

bool NearlyEqual(const Color& a, const Color& b) {
    const Vec4 difference(a.r - b.r, a.g - b.g, a.b - b.b, a.a - b.a);
    return glm::dot(difference, difference) < 1e-10f;
}

Rect UIMath::ConvertToTexCoords(const Rect& r, float width, float height) {
    if (width == 0 || height == 0) return r;
    return {r.x / width, 1 - (r.y + r.height) / height, r.width / width, r.height / height};
}

Rect UIMath::ConvertToPixels(const Rect& r, float width, float height, bool round) {
    float xMin = r.x * width, xMax = (r.x + r.width) * width, yMin = (1 - (r.y + r.height)) * height,
          yMax = (1 - r.y) * height;
    if (round)
        for (float* value : {&xMin, &xMax, &yMin, &yMax}) *value = std::nearbyint(*value);
    return {xMin, yMin, xMax - xMin, yMax - yMin};
}

int UIMath::HexToDecimal(char c) {
    if (c >= '0' && c <= '9') return c - '0';
    if (c >= 'A' && c <= 'F') return c - 'A' + 10;
    if (c >= 'a' && c <= 'f') return c - 'a' + 10;
    return 15;
}

std::string UIMath::DecimalToHex(int number) { return fmt::format("{:06X}", number & 0xFFFFFF); }

int UIMath::ColorToInt(const Color& color) {
    auto byte = [](float value) { return static_cast<uint32_t>(std::nearbyint(value * 255)) & 255; };
    return static_cast<int>(byte(color.r) << 24 | byte(color.g) << 16 | byte(color.b) << 8 | byte(color.a));
}

std::vector<Vec3> UIUtility::GetPositionsForGridLayout(Vec2 cell, int rows, int columns, Vec3 center,
                                                       bool centerAligned) {
    const float halfColumns = centerAligned ? (columns - 1) / 2.f : 0, halfRows = centerAligned ? (rows - 1) / 2.f : 0;
    std::vector<Vec3> positions;
    for (int i = 0; i < rows; ++i)
        for (int j = 0; j < columns; ++j)
            positions.emplace_back(center.x + cell.x * (j - halfColumns), center.y + cell.y * (halfRows - i), center.z);
    return positions;
}

std::vector<Rect> UIUtility::GetRectsForGridLayout(Vec3 center, Vec2 cell, int rows, int columns, bool centerAligned) {
    std::vector<Rect> rects;
    for (auto& place : GetPositionsForGridLayout(cell, rows, columns, center, centerAligned))
        rects.push_back({place.x - cell.x / 2, place.y - cell.y / 2, cell.x, cell.y});
    return rects;
}

std::vector<Rect> UIUtility::GetPagedGridRects(int rows, int columns, Vec2 pageSize, int amount) {
    std::vector<Rect> rects;
    const Vec2 cell = pageSize / Vec2(columns, rows);
    for (int i = 0; i < amount; ++i) {
        const int page = i / (rows * columns), k = i % (rows * columns), row = k / columns, column = k - row * columns;
        rects.push_back({pageSize.x * page + cell.x * column - pageSize.x / 2, pageSize.y / 2 - cell.y * (row + 1),
                         cell.x, cell.y});
    }
    return rects;
}

namespace {
float ScreenAspect() {
    const Vec2 screen = engine::Device::ScreenSize();
    return screen.y / screen.x;
}
}  // namespace

Vec2 UIUtility::AdjustHeightForScreenAspect(Vec2 size) {
    return size.x <= 0 ? size : Vec2(size.x, size.x * ScreenAspect());
}
Vec2 UIUtility::AdjustWidthForScreenAspect(Vec2 size) {
    return size.y <= 0 ? size : Vec2(size.y / ScreenAspect(), size.y);
}
Vec2 UIUtility::AdjustSizeForScreenAspect(Vec2 size) {
    if (size.x <= 0) return size;
    return ScreenAspect() > size.y / size.x ? AdjustHeightForScreenAspect(size) : AdjustWidthForScreenAspect(size);
}

Vec2 UIUtility::CorrectSizeToAspect(Vec2 size, float wanted, AspectCorrection correction) {
    const bool isWider = wanted > Aspect(size);
    const bool changeWidth = correction == AspectCorrection::Fill ? isWider : !isWider;
    if (changeWidth) return {size.y * wanted, size.y};
    return {size.x, wanted == 0 ? size.y : size.x / wanted};
}

float UIUtility::FindScaleFactorToFit(Vec2 size, Vec2 inside, AspectCorrection correction) {
    const Vec2 ratio = inside / size;
    return correction == AspectCorrection::Fit ? std::min(ratio.x, ratio.y) : std::max(ratio.x, ratio.y);
}

}  // namespace ui
