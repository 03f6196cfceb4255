#pragma once

// Pictures out of an atlas: stretched, or nine-sliced so that borders keep their size.
//
//     {"class": "UISprite", "SpriteName": "ButtonGreen"}        // of the project's own atlas, unless "Atlas" names one

#include "engine/base/Asset.h"
#include "game/ui/Widget.h"

namespace ui {

// Packed from the pictures of a folder; sprites know their place on the texture.
class ASSET() UIAtlas : public engine::DataAsset {
public:
    enum class Coordinates { Pixels = 0, TexCoords = 1 };
    struct Sprite {
        FIELD() std::string name;
        FIELD() Rect outer{0, 0, 1, 1};
        FIELD() Rect inner{0, 0, 1, 1};  // the part that stretches; like outer if it is not sliced
        FIELD() Vec2 pivot{0, 0};        // its foot, in pixels from its upper left corner; pictures of the map
        FIELD() float pixelSizeFactor = 1;
        FIELD() bool halfSpriteX = false;  // only the left half is stored; the right one is its mirror image
        FIELD() bool halfSpriteY = false;  // only the lower half
        FIELD() float paddingLeft = 0;     // transparent margins that were trimmed, as parts of the outer size
        FIELD() float paddingRight = 0;
        FIELD() float paddingTop = 0;
        FIELD() float paddingBottom = 0;
        FIELD() std::string file;        // a picture of its own in the atlas's bundle; else it is on the page
        FIELD() std::vector<Vec2> foot;  // what it takes up of the ground around its foot, x and z; pictures of the map
    };

    FIELD() std::vector<Handle<Texture>> textures;
    FIELD() std::vector<Sprite> sprites;
    FIELD() Coordinates coordinates = Coordinates::Pixels;
    FIELD() float pixelSize = 1;      // of one texel, in units
    FIELD() bool keepsPixels = true;  // large pages need not, see Texture::KeepOnlyOpacity
    FIELD() Handle<UIAtlas> replacement;

    std::vector<std::unique_ptr<Material>> materials;  // one for each texture

    const Sprite* GetSprite(std::string_view name) const;
    const UIAtlas& Last() const;  // of the chain of replacements
    Handle<Material> SpriteMaterial(int index = 0) const;
    Rect TexCoords(const Rect& rect) const;
    void AfterLoad() override;
};

class COMPONENT() UISprite : public UIWidget {
public:
    FIELD("atlas") Handle<UIAtlas> Atlas;
    FIELD("sprite") std::string SpriteName;
    FIELD() bool FillCenter = true;
    FIELD() bool FillBottom = true;
    FIELD() bool FillSides = false;
    FIELD() bool FillTop = true;
    FIELD() bool FillRight = true;
    FIELD() bool FillLeft = true;
    FIELD() bool FillTopRight = true;
    FIELD() bool FillTopLeft = true;
    FIELD() bool FillBottomLeft = true;
    FIELD() bool FillBottomRight = true;
    FIELD() bool Mirrored = false;
    FIELD() bool MirroredVertically = false;
    FIELD() bool KeepAspect = false;  // of sprites that are not sliced
    FIELD() float PixelSizeFactor = 1;
    FIELD() int materialIndex = 0;

    void SetSprite(std::string name);
    void SetAtlas(Handle<UIAtlas> atlas);
    const UIAtlas::Sprite* Sprite() const;

    Handle<Material> GetMaterial() override;
    void CorrectAspect(AspectCorrection correction) override;

protected:
    void OnFill(MeshData& mesh) override;
    bool UpdateGeometryColorsOnly(std::vector<Color>& colors, size_t count) override {
        colors.assign(count, color);
        return true;
    }
    const UIAtlas* UsedAtlas() const;  // the project's default one if none is set
};

// Views in bundles come without their atlases; this remembers which one the sprite beside it had.
class COMPONENT() StrippedBrindleUISpriteAtlasTag : public Component {
public:
    FIELD() std::string atlasPath;
};
void LinkSpriteAtlases(Object& view, const std::function<Handle<UIAtlas>(const std::string& path)>& find);

}  // namespace ui
