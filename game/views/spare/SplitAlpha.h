#pragma once

// A picture whose alpha lies in another one.

#include "game/ui/SpriteVariants.h"
#include "game/views/View.h"

namespace views {

using namespace ui;

class COMPONENT() UIBytesQuadAlphaSplit : public UIBytesQuad {
public:
    FIELD() Handle<Texture> alphaTexture;

protected:
    void Initialize() override;
};

}  // namespace views
