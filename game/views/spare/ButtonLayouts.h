#pragma once

// Buttons that share the room that there is.

#include "engine/scene/Curve.h"
#include "game/ui/Layouts.h"
#include "game/views/View.h"

namespace views {

using namespace ui;

// Side by side, from edge to edge; one alone stands in the middle.
class COMPONENT() ButtonRowLayout : public UILayout {
public:
    FIELD() float maxElementWidth = 0;
    FIELD() float elementSpacing = 0;  // at least
    void Layout() override;
};

// One below the other, by name, along a curve.
class COMPONENT() ButtonColumnLayout : public UILayout {
public:
    FIELD() Vec2 minElementSize{0, 0};       // for where there is no largest
    FIELD() Vec2 maxElementSize{0, 0};       // 0: none
    FIELD() engine::Curve horizontalOffset;  // by the part of the way down
    void Layout() override;
};

}  // namespace views
