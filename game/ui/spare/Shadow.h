#pragma once

// A stroke and a shadow, drawn as copies below the widget.

#include "game/ui/Modifiers.h"

namespace ui {

class COMPONENT() UIShadowModifier : public UIWidgetModifier {
public:
    FIELD() Vec2 shadow{6, 6};
    FIELD() float stroke = 6;
    FIELD() Color strokeColor{0, 0, 0, 1};
    FIELD() Color shadowColor{0, 0, 0, 0.5f};
    void Modify(MeshData& mesh) override;
};

}  // namespace ui
