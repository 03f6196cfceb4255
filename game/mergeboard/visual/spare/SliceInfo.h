#pragma once

// Where the nine parts of a frame lie, of which only the middle ones are stretched:
//
//     const SliceInfo frame(200, 24);                                       // a square, and how wide its edge is
//     const auto corner = frame.GetRect(SliceInfo::Part::TopLeft);          // from 0, 176 to 24, 200
//     const SliceInfo onTexture({.right = 64, .top = 64, .edge = 8}, 256, 256);  // the same in parts of a texture

#include "engine/base/Math.h"

namespace mergeboard {

class SliceInfo {
public:
    enum class Part { Left, Top, Bottom, Center, Right, TopLeft, TopRight, BottomRight, BottomLeft };

    struct FloatRectOffset {
        float left = 0, right = 0, bottom = 0, top = 0;
        void Translate(float x, float y) {
            left += x, right += x;
            bottom += y, top += y;
        }
        std::array<engine::Vec2, 4> AsVectors() const {
            return {{{left, bottom}, {right, bottom}, {left, top}, {right, top}}};
        }
    };
    struct Area {  // of a picture, in pixels
        int left = 0, right = 0, bottom = 0, top = 0;
        int edge = 0;
    };

    explicit SliceInfo(std::array<float, 4> lines) : xValues(lines), yValues(lines) {}  // from low to high
    SliceInfo(float total, float edge) : SliceInfo({0, edge, total - edge, total}) {}
    SliceInfo(const Area& area, int imageWidth, int imageHeight)
        : xValues(Lines(area.left, area.right, area.edge, imageWidth)),
          yValues(Lines(area.bottom, area.top, area.edge, imageHeight)) {}

    FloatRectOffset GetRect(Part part) const {
        static constexpr std::array<std::array<size_t, 2>, 9> firstLines{
            {{0, 1}, {1, 2}, {1, 0}, {1, 1}, {2, 1}, {0, 2}, {2, 2}, {2, 0}, {0, 0}}};
        const auto [x, y] = firstLines[static_cast<size_t>(part)];
        return {xValues[x], xValues[x + 1], yValues[y], yValues[y + 1]};
    }

private:
    static std::array<float, 4> Lines(int low, int high, int edge, int whole) {
        std::array<float, 4> lines{};
        std::ranges::transform(std::array{low, low + edge, high - edge, high}, lines.begin(),
                               [whole](int line) { return static_cast<float>(line) / static_cast<float>(whole); });
        return lines;
    }
    std::array<float, 4> xValues, yValues;
};

}  // namespace mergeboard
