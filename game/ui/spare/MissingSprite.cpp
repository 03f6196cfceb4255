/*
 * Hands out one shared magenta material, made on the first call and never deleted.
 */
#include "game/ui/spare/MissingSprite.h"

namespace ui {

Handle<engine::Material> MissingSpriteMaterial() {
    static auto* magenta = new engine::Material();
    magenta->vectors["_Color"] = {1, 0, 1, 1};
    return magenta;
}

}  // namespace ui
