#pragma once

// Where a widget's upper left corner lies from its pivot, in parts of its size; of a sprite with the transparent margins that
// were trimmed from its picture.

#include "game/ui/Sprite.h"

namespace ui {

inline Vec2 PivotOffset(const UIWidget& widget) {
    const int pivot = static_cast<int>(widget.pivot);
    return {static_cast<float>(pivot % 3) / -2, static_cast<float>(pivot / 3) / 2};
}

inline Vec2 PivotOffset(const UISprite& sprite) {
    const auto* picture = sprite.Sprite();
    if (!picture) return {0, 0};
    const float left = picture->paddingLeft, right = -1 - picture->paddingRight, top = -picture->paddingTop,
                bottom = picture->paddingBottom + 1;
    const int pivot = static_cast<int>(sprite.pivot);
    const float x[] = {left, (left + right) / 2, right}, y[] = {top, (top + bottom) / 2, bottom};
    return {x[pivot % 3], y[pivot / 3]};
}

}  // namespace ui
