#pragma once

// An element turned or resized around another point than its own pivot, and a place on the screen as seen from it.

#include "engine/render/Camera.h"
#include "game/ui/Element.h"

namespace ui {

inline void RotateAroundPivot(UIElement& element, float degrees, Vec2 customPivot) {
    const Vec2 own = std::exchange(element.pivot, customPivot);
    element.RotateAroundPivot(degrees);
    element.pivot = own;
}
inline void ScaleAroundPivot(UIElement& element, Vec2 size, Vec2 customPivot) {
    const Vec2 own = std::exchange(element.pivot, customPivot);
    element.ScaleAroundPivot(size);
    element.pivot = own;
}

inline Vec2 ScreenToContainerCoords(const UIElement& element, Vec2 pixel, const engine::Camera& camera) {
    return Vec2(camera.ScreenToWorld({pixel, 0}) - element.GetTransform().Position());
}

}  // namespace ui
