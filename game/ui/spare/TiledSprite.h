#pragma once

// A sprite whose inner part repeats to fill its element.

#include "game/ui/Sprite.h"

namespace ui {

class COMPONENT() UITiledSprite : public UISprite {
protected:
    void OnFill(MeshData& mesh) override;
};

}  // namespace ui
