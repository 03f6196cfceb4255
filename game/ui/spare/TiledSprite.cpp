/*
 * Fills the element with copies of the sprite's inner part, laid row by row from the upper left.
 * Tile sizes are kept as fractions of the element, and tiles at the right and bottom edges are cut
 * together with their texture coordinates.
 */
#include "game/ui/spare/TiledSprite.h"

#include "engine/base/Log.h"
#include "game/ui/Settings.h"

namespace ui {

void UITiledSprite::OnFill(MeshData& mesh) {
    auto* sprite = Sprite();
    auto texture = MainTexture();
    const Vec2 size = Size();
    if (!sprite || !texture || size.x == 0 || size.y == 0) return;
    const Rect uv = UsedAtlas()->TexCoords(sprite->inner);
    // A part 50 pixels wide in an element of 200, at a pixel size of 1, gives 0.25.
    Vec2 tile = glm::abs(Vec2(uv.width * texture->width, uv.height * texture->height) / size) *
                (UsedAtlas()->pixelSize * PixelSizeFactor);
    if (tile.x < 0.01f || tile.y < 0.01f) {
        engine::LogWarning("The tiled sprite ({}) is too small.\nConsider using a bigger one.", GetObject().Path());
        // Limits the mesh to 100 by 100 tiles.
        tile = {0.01f, 0.01f};
    }
    const Vec2 count = glm::ceil(Vec2(0.9999f) / tile);  // no slivers by rounding
    for (int row = 0; row < static_cast<int>(count.y); ++row)
        for (int column = 0; column < static_cast<int>(count.x); ++column) {
            const float top = static_cast<float>(row) * tile.y, left = static_cast<float>(column) * tile.x;
            // With tiles of 0.4 there are three columns; the last starts at 0.8 and keeps half its
            // width.
            const Vec2 part = glm::min((Vec2(1) - Vec2(left, top)) / tile, Vec2(1));  // the last ones are cut
            const float x0 = left * size.x, x1 = (left + tile.x * part.x) * size.x, y1 = -top * size.y,
                        y0 = -(top + tile.y * part.y) * size.y;
            const float u1 = uv.x + uv.width * part.x, v0 = uv.Top() - uv.height * part.y;
            mesh.AddCorners({Vec2(x1, y1), Vec2(x1, y0), Vec2(x0, y0), Vec2(x0, y1)},
                            {Vec2(u1, uv.Top()), Vec2(u1, v0), Vec2(uv.x, v0), Vec2(uv.x, uv.Top())}, color);
        }
}

}  // namespace ui
