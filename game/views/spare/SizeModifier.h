#pragma once

// An element as large as what the widget draws, and a little more: for frames around texts.

#include "game/ui/Modifiers.h"
#include "game/views/View.h"

namespace views {

class COMPONENT() UISizeModifier : public UIWidgetModifier {
public:
    FIELD() Handle<UIElement> TargetToScale;
    FIELD() Vec2 SizeModifier{0, 0};
    void Modify(MeshData& mesh) override;
};

}  // namespace views
