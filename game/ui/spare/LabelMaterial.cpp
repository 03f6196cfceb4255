/*
 * Wraps a label's font so that measuring and glyphs still come from that font while the material
 * is another. When the component is created, it builds the wrapper, owns it and puts it into the
 * label. The wrapper holds plain references, so the wrapped font and the material must outlive it.
 */
#include "game/ui/spare/LabelMaterial.h"

namespace ui {

namespace {

class FontInMaterial : public UIFont {
public:
    FontInMaterial(UIFont& font, Material& material) : font(font), material(material) {
        embeddedSprites = font.embeddedSprites;
        lineSpacingModifier = font.lineSpacingModifier;
    }
    Handle<Material> GetMaterial() override {
        // The texture is taken over at each request, so one that the font has replaced meanwhile
        // is picked up.
        if (auto usual = font.GetMaterial()) material.texture = usual->texture;
        return material;
    }
    std::optional<GlyphInfo> GetGlyphInfo(char32_t character, float size, bool calcOnly) override {
        return font.GetGlyphInfo(character, size, calcOnly);
    }
    float GetAscentFromFontSize(float size) override { return font.GetAscentFromFontSize(size); }
    float GetLineHeightFromFontSize(float size) override { return font.GetLineHeightFromFontSize(size); }
    bool IsValid() const override { return font.IsValid(); }
    void RequestCharacters(std::u16string_view text, float size, bool calcOnly) override {
        font.RequestCharacters(text, size, calcOnly);
    }
    Event<>* Rebuilt() override { return font.Rebuilt(); }

    UIFont& font;

private:
    Material& material;
};

}  // namespace

void UILabelFontMaterialOverrider::Created() {
    if (!label || !label->UsedFont() || !fontOverrideMaterial) return;
    // A label that already carries a wrapper is unwrapped first, so wrappers never nest.
    auto* copied = dynamic_cast<FontInMaterial*>(label->UsedFont());  // with its label; goes with the first one
    font = std::make_unique<FontInMaterial>(copied ? copied->font : *label->UsedFont(), *fontOverrideMaterial);
    label->font = *font;
    label->MarkAsChanged();
}

}  // namespace ui
