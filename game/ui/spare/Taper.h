#pragma once

// Pictures that are narrower below than above: a sprite of its own, and a modifier for any widget.

#include "game/ui/Modifiers.h"
#include "game/ui/Sprite.h"

namespace ui {

class COMPONENT() UITaperedSprite : public UISprite {
public:
    FIELD() float taperAmount = 0;  // part of the width that the bottom edge lacks
    void SetTaperAmount(float amount);

protected:
    void OnFill(MeshData& mesh) override;
};

class COMPONENT() UITaperModifier : public UIWidgetModifier {
public:
    FIELD() float height = 0;
    void Modify(MeshData& mesh) override;
};

}  // namespace ui
