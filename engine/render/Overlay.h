#pragma once

// Drawn over everything, for the displays of developers. Pixels count from the upper left corner of the screen.
//
//     On drawing{Overlay::Drawing, [] {
//         const std::string rate = fmt::format("{:.0f} frames a second", …);
//         const Vec2 size = Overlay::Measure(rate, 24);
//         Overlay::Box({20, 20, size.x + 10, size.y + 10}, {0.2f, 0.2f, 0.2f, 0.5f});
//         Overlay::Text({25, 25}, rate, 24);
//     }};

#include "engine/base/Event.h"
#include "engine/graphics/Font.h"

namespace engine {

class Overlay {
public:
    static Event<> Drawing;  // after all cameras; the calls below work only within it

    static void Box(const Rect& place, const Color& color) { Picture(place, nullptr, color); }
    static void Picture(const Rect& place, Handle<Texture> texture, const Color& tint = {});
    static void Text(Vec2 place, std::string_view text, float height, const Color& color = {});
    static Vec2 Measure(std::string_view text, float height);

    static inline Handle<Font> font;  // none: the resource Fonts/Text

    static void Draw();  // for the frame's drawing
};

}  // namespace engine
