#pragma once

// Colours a widget from one edge to the other:
//
//     text title "SPRING" +UIGradient color1=FFE080 color2=E08020

#include "game/ui/Modifiers.h"

namespace ui {

class COMPONENT() UIGradient : public UIWidgetModifier {
public:
    enum class GradientDirection { Vertical = 0, Horizontal = 1 };
    FIELD() Color color1;  // at the top, or on the left
    FIELD() Color color2;
    FIELD() GradientDirection direction = GradientDirection::Vertical;
    void Modify(MeshData& mesh) override;
};

}  // namespace ui
