/*
 * On being enabled, gives the listed renderers a fresh block with their own picture.
 */
#include "game/map/spare/OwnPictures.h"

namespace map {

void RendererPropertyBlockSetter::Enabled() {
    for (auto& [renderer, texture] : renderersProperties)
        if (renderer) renderer->block.emplace().textures["_MainTex"] = texture;
}

}  // namespace map
