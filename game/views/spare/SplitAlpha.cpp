#include "game/views/spare/SplitAlpha.h"

namespace views {

void UIBytesQuadAlphaSplit::Initialize() {
    UIBytesQuad::Initialize();
    if (!alphaTexture) return;
    own.shader = "Unlit/Split Alpha";
    own.textures["_AlphaTex"] = alphaTexture;
}

}  // namespace views
