#pragma once

// A text or picture whose middle is lifted:
//
//     text title "SPRING" +UICurveModifier height=20

#include "game/ui/Modifiers.h"

namespace ui {

class COMPONENT() UICurveModifier : public UIWidgetModifier {  // lifts the middle
public:
    FIELD() float height = 0;
    FIELD() float width = 0;
    void Modify(MeshData& mesh) override;
};

}  // namespace ui
