#pragma once

// The fonts of labels: files that are rasterised as needed, and glyphs that were drawn beforehand.

#include "engine/graphics/Font.h"
#include "game/ui/Sprite.h"
#include "game/ui/Text.h"

namespace ui {

// Rasterises its glyphs when they are needed, at the nearest of a few sizes; measures them at one size, so that the
// layout of a text does not depend on how large it is drawn.
class ASSET() UIDynamicFont : public UIFont {
public:
    FIELD() Handle<engine::Font> engineFont;
    FIELD() float baselineAdjust = 0;
    FIELD() float sizeModifier = 0;
    FIELD() std::vector<int> renderSizes;

    Handle<Material> GetMaterial() override;
    std::optional<GlyphInfo> GetGlyphInfo(char32_t character, float size, bool calcOnly) override;
    float GetAscentFromFontSize(float size) override;
    float GetLineHeightFromFontSize(float size) override;
    bool IsValid() const override { return static_cast<bool>(engineFont); }
    void RequestCharacters(std::u16string_view text, float size, bool calcOnly) override;
    Event<>* Rebuilt() override { return engineFont ? &engineFont->Rebuilt : nullptr; }
    int RequestSize(float wanted) const;

protected:
    static constexpr int measureSize = 20;
    virtual int SizeFor(float size, bool calcOnly) const { return calcOnly ? measureSize : RequestSize(size); }

private:
    std::unique_ptr<Material> material;
};

// Measures at the size at which it rasterises: places match the pixels, and the layout depends on the size.
class ASSET() UIPixelCorrectedDynamicFont : public UIDynamicFont {
protected:
    int SizeFor(float size, bool) const override { return RequestSize(size); }
};

// Glyphs that were drawn beforehand, in a sprite of an atlas or on a texture of their own.
class ASSET() UIBitmapFont : public UIFont {
public:
    struct BMGlyph {
        FIELD() int index = 0;  // the character
        FIELD() int x = 0;
        FIELD() int y = 0;
        FIELD() int width = 0;
        FIELD() int height = 0;
        FIELD() int offsetX = 0;
        FIELD() int offsetY = 0;
        FIELD() int advance = 0;
    };
    FIELD() Handle<UIAtlas> atlas;
    FIELD() std::string spriteName;
    FIELD() Handle<Texture> texture;  // without an atlas
    FIELD() Rect uvRect{0, 0, 1, 1};  // the part of it that has the glyphs
    FIELD() std::vector<BMGlyph> glyphs;
    FIELD() int size = 32;
    FIELD() int base = 24;  // from the top of a line to the baseline
    FIELD() Handle<UIBitmapFont> replacement;

    Handle<Material> GetMaterial() override;
    std::optional<GlyphInfo> GetGlyphInfo(char32_t character, float size, bool calcOnly) override;
    float GetAscentFromFontSize(float wanted) override { return Last().base * wanted / Last().size; }
    float GetLineHeightFromFontSize(float wanted) override { return wanted; }
    bool IsValid() const override { return (Last().atlas || Last().texture) && !Last().glyphs.empty(); }
    void AfterLoad() override;

private:
    const UIBitmapFont& Last() const;
    std::unique_ptr<Material> material;  // for `texture`
};

}  // namespace ui
