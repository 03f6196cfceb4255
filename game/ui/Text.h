#pragma once

// Texts on screen, up to the label: wrapping, per-character animation, and fonts that lay characters out as quads.
// Characters are counted in UTF-16 units.

#include "engine/scene/Curve.h"
#include "game/ui/Widget.h"

namespace ui {

// ---- Per-character animation ----

struct CharacterTransformation {
    Vec2 PositionShift{0, 0};
    Color ColorMultiplier{1, 1, 1, 1};
    Color ColorAddition{0, 0, 0, 0};
    Vec2 ScaleMultiplier{1, 1};
    float Rotation = 0;  // degrees
    void AddTransformations(const CharacterTransformation& other);
};
using FontTransformation = std::vector<CharacterTransformation>;  // empty: nothing moves

class FontAnimationConfigBase : public Component {
public:
    FIELD() bool active = true;
    FIELD() float startTime = 0;
    FIELD() float duration = -1;  // below 0: without end
    virtual void ProcessFrame(FontTransformation& characters, float time) const = 0;

protected:
    float Progress(float time, size_t character, float speed, bool individually) const;
};

// Lists the animations that stand beside it; shared by all labels that name it.
class COMPONENT() UIFontAnimationPreset : public Component {
public:
    FIELD() std::vector<Handle<FontAnimationConfigBase>> FontAnimations;
};

// One label's running animations.
class FontAnimations {
public:
    FontAnimations() = default;
    explicit FontAnimations(Handle<UIFontAnimationPreset> preset);
    bool HasActiveAnimations() const;
    FontTransformation Process(size_t length) const;
    void ResetAll();

private:
    Handle<UIFontAnimationPreset> preset;
    std::vector<double> started;
};

// ---- Fonts ----

struct PrintOptions {
    Vec2 area{0, 0};
    Color colorTop, colorBottom;
    Alignment alignment = Alignment::Left;
    VAlignment vAlignment = VAlignment::Top;
    int typeWriterLookahead = 1;
    float typeWriterProgress = 1;  // 1 or more: all is shown
    ColorBlendMode colorBlendModeForEmbeddedSprites = ColorBlendMode::Opaque;
};

struct GlyphInfo {
    float advance = 0, width = 0, height = 0;
    Vec2 min{0, 0}, max{0, 0};  // from the pen on the baseline, y upwards
    Rect uv;                    // y upwards
    int subMesh = 0;            // 1 for embedded sprites
    bool isPicture = false;     // has colours of its own, as emoji have
};

struct FittedText {
    std::u16string text;
    float size = 0;
};

class UIFont : public engine::DataAsset {
public:
    struct EmbeddedSprite {
        FIELD() std::string spriteName;  // in the project's default atlas
        FIELD() std::string encoding;    // what stands for it in a text, such as "[C]"
        FIELD() float scaleModifier = 0;
    };
    FIELD() std::vector<EmbeddedSprite> embeddedSprites;
    FIELD() float lineSpacingModifier = 0;

    static constexpr char16_t PRIVATE_UNICODE_START = 0xE000, PRIVATE_UNICODE_END = 0xF8FF;
    static constexpr float MAX_FONT_SIZE = 1000;

    virtual Handle<Material> GetMaterial() = 0;
    virtual std::optional<GlyphInfo> GetGlyphInfo(char32_t character, float size, bool calcOnly) = 0;
    virtual float GetAscentFromFontSize(float size) = 0;
    virtual float GetLineHeightFromFontSize(float size) = 0;
    virtual bool IsValid() const = 0;
    virtual void RequestCharacters(std::u16string_view /*text*/, float /*size*/, bool /*calcOnly*/) {}
    virtual Event<>* Rebuilt() { return nullptr; }  // texture places given out before are stale

    Handle<Material> GetMaterials(int index);  // 1: the pictures' atlas

    void MarkAsDirty();  // one of its members has changed: labels that show it are laid out anew
    int Version() const { return version; }

    // Lays the text out and gives its extent; only measures without a mesh.
    Vec2 Print(std::u16string_view text, float size, const PrintOptions& options, MeshData* mesh,
               const FontTransformation& transformation = {});
    // The largest size up to the given one at which the text fits the area. A clock keeps it while its seconds pass.
    FittedText FitText(std::u16string text, const PrintOptions& options, float maxSize, bool wordWrap);
    std::u16string WordWrapText(std::u16string_view text, float areaWidth, float size);
    std::u16string BreakLines(std::u16string_view text, float areaWidth, float size);  // as they are read, for a label
    float GetWidth(char16_t character, float size);
    std::u16string ConvertSpriteEncodingToUnicode(std::string text) const;

private:
    float WidestWord(std::u16string_view text, float size);
    float SizeOfWholeWords(std::u16string_view text, float areaWidth, float limit);
    std::u16string BreakEvenly(std::u16string_view text, float areaWidth, float size);
    std::u16string BreakAtSentences(std::u16string_view text, float areaWidth, float size, std::u16string evenly);
    std::optional<GlyphInfo> TryGetGlyphInfo(char32_t character, float size, bool calcOnly);
    std::optional<GlyphInfo> EmbeddedSpriteInfo(const EmbeddedSprite& sprite, float size);
    int version = 0;
};

}  // namespace ui
