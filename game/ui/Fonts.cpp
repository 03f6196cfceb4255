#include "game/ui/Fonts.h"

#include "engine/base/Collections.h"
#include "engine/base/Log.h"
#include "game/ui/Settings.h"
#include "game/ui/UIMath.h"

namespace ui {

// ---- Dynamic fonts ----

Handle<Material> UIDynamicFont::GetMaterial() {
    if (!engineFont) return nullptr;
    if (!material) material = std::make_unique<Material>("Unlit/Font");
    material->texture = engineFont->Page();
    return material.get();
}

int UIDynamicFont::RequestSize(float wanted) const {
    for (int size : renderSizes)
        if (size >= wanted) return size;
    return renderSizes.empty() ? measureSize : renderSizes.back();
}

void UIDynamicFont::RequestCharacters(std::u16string_view text, float size, bool calcOnly) {
    if (engineFont) engineFont->Request(text, SizeFor(size, calcOnly));
}

float UIDynamicFont::GetAscentFromFontSize(float size) {
    return engineFont ? (engineFont->Ascent(100) / engineFont->LineHeight(100) - baselineAdjust) * size : 0;
}
float UIDynamicFont::GetLineHeightFromFontSize(float size) {
    return engineFont ? size / 100 * engineFont->LineHeight(100) : 0;
}

std::optional<GlyphInfo> UIDynamicFont::GetGlyphInfo(char32_t character, float size, bool calcOnly) {
    if (!engineFont) {
        engine::LogWarning("no enginefont has been assigned to the dynamic font '{}'", name);
        return std::nullopt;
    }
    const int rendered = SizeFor(size, calcOnly);
    const engine::Glyph glyph = engineFont->Character(character, rendered);
    if (!glyph.found) return std::nullopt;  // an empty box in its place says nothing
    const float k = size / rendered * (1 + sizeModifier);
    const Rect uv{glyph.area.x, 1 - glyph.area.Top(), glyph.area.width, glyph.area.height};
    return GlyphInfo{glyph.advance * k,
                     (glyph.max.x - glyph.min.x) * k,
                     (glyph.max.y - glyph.min.y) * k,
                     glyph.min * k,
                     glyph.max * k,
                     uv,
                     0,
                     glyph.isPicture};
}

// ---- Bitmap fonts ----

const UIBitmapFont& UIBitmapFont::Last() const {
    const UIBitmapFont* font = this;
    for (std::vector<const UIBitmapFont*> seen; font->replacement && !Contains(seen, font);) {
        seen.push_back(font);
        font = font->replacement.Get();
    }
    return *font;
}

void UIBitmapFont::AfterLoad() {
    if (atlas && !replacement && !atlas->GetSprite(spriteName) && atlas->GetSprite(name)) spriteName = name;
    if (atlas && !replacement && !atlas->GetSprite(spriteName))
        engine::LogError("Can't find the sprite '{}' in UIAtlas on {}, for the font '{}'", spriteName, atlas->name,
                         name);
}

Handle<Material> UIBitmapFont::GetMaterial() {
    if (Last().atlas) return Last().atlas->SpriteMaterial();
    if (!Last().texture) return nullptr;
    if (!material) material = std::make_unique<Material>(UIProjectSettings::DEFAULT_SHADER);
    material->texture = Last().texture;
    return material.get();
}

std::optional<GlyphInfo> UIBitmapFont::GetGlyphInfo(char32_t character, float wanted, bool) {
    auto& font = Last();
    auto found = std::ranges::find(font.glyphs, static_cast<int>(character), &BMGlyph::index);
    const Vec2 page = font.texture ? Vec2(font.texture->width, font.texture->height) : Vec2(0);
    const UIAtlas::Sprite part{.outer = UIMath::ConvertToPixels(font.uvRect, page.x, page.y, true)};
    const auto* sprite = font.atlas ? font.atlas->GetSprite(font.spriteName) : font.texture ? &part : nullptr;
    if (found == font.glyphs.end() || !sprite) return std::nullopt;
    // Glyphs have their places on the whole picture; its empty margins may be trimmed, and with them some of a glyph.
    const Vec2 first(sprite->outer.x, sprite->outer.y), kept(sprite->outer.width, sprite->outer.height);
    const Vec2 place =
        first - glm::round(Vec2(sprite->paddingLeft, sprite->paddingTop) * kept) + Vec2(found->x, found->y);
    const Vec2 from = glm::clamp(place, first, first + kept),
               to = glm::clamp(place + Vec2(found->width, found->height), first, first + kept), size = to - from;

    const float k = wanted / font.size;
    const Vec2 low(found->offsetX + from.x - place.x, font.base - found->offsetY - (to.y - place.y));
    const Rect area{from.x, from.y, size.x, size.y};
    const Rect uv = font.atlas ? font.atlas->TexCoords(area) : UIMath::ConvertToTexCoords(area, page.x, page.y);
    return GlyphInfo{found->advance * k, size.x * k, size.y * k, low * k, (low + size) * k, uv, 0};
}

}  // namespace ui
