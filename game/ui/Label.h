#pragma once

// Text on screen. A label shrinks its text until it fits its element, wrapping words if it may have several lines.
//
//     {"class": "UILabel", "text": "Play", "fontStyle": "UI/Styles/Button", "textHeight": 40}
//
// The text that a template gives is translated once, when the label is created; later ones are shown as they are.

#include "game/ui/Widget.h"

namespace ui {

class UIFont;
class UIFontAnimationPreset;
struct PrintOptions;
struct FittedText;

enum class OutlineQuality {
    VeryLow = -1,
    Low = 0,
    Medium = 1,
    High = 2,
    LowCircle = 3,
    MediumCircle = 4,
    HighCircle = 5
};
const std::vector<Vec2>& OutlineCopies(OutlineQuality quality);  // directions in which the text is drawn again

enum class LabelEffect { None = 0, Shadow = 1, Outline = 2, ShadowAndOutline = 3 };

// One look for many labels.
class ASSET() UIFontStyle : public engine::DataAsset {
public:
    enum class Sizing { None = 0, LocalSpace = 1, WorldSpace = 2 };
    FIELD() bool gradient = false;
    FIELD() Color startColor;
    FIELD() Color endColor{1, 0.92156863f, 0.015686275f, 1};
    FIELD() LabelEffect effect = LabelEffect::None;
    FIELD() bool applyEffectsToEmbeddedSprites = true;
    FIELD() ColorBlendMode colorBlendModeForEmbeddedSprites = ColorBlendMode::Opaque;
    FIELD() bool scaleEffectsWithTextSize = true;
    FIELD() OutlineQuality outlineQuality = OutlineQuality::Low;
    FIELD() bool shadowGradient = false;
    FIELD() Color shadowColor{0, 0, 0, 1};
    FIELD() Color shadowEndGradientColor;
    FIELD() Vec2 shadowSize{1, 1};
    FIELD() bool strokeGradient = false;
    FIELD() Color strokeColor{1, 0, 0, 1};
    FIELD() Color strokeEndGradientColor;
    FIELD() Vec2 strokeSize{1, 1};
    FIELD() Sizing sizing = Sizing::None;
    FIELD() float fontSize = 0;
    FIELD() float typingSpeed = 30;
};

class COMPONENT() UILabel : public UIWidget {
public:
    using Effect = LabelEffect;
    static constexpr float DEFAULT_TYPING_SPEED = 30;

    FIELD() Handle<UIFont> font;  // none: the project's default font
    FIELD() Handle<UIFontStyle> fontStyle;
    FIELD() std::string text;
    FIELD() float textHeight = 0;  // the largest size; 0: as large as fits
    FIELD() bool supportEncoding = true;
    FIELD() bool multiLine = false;
    FIELD() Effect effectStyle = Effect::None;
    FIELD() bool applyEffectsToEmbeddedSprites = true;
    FIELD() bool ScaleEffectsWithTextSize = true;
    FIELD() ui::OutlineQuality OutlineQuality = ui::OutlineQuality::Low;
    FIELD() bool UseEffectGradient = false;
    FIELD() bool UseStrokeGradient = false;
    FIELD() Color effectColor{0, 0, 0, 1};
    FIELD() Color strokeColor{0, 0, 0, 1};
    FIELD() Color EffectEndGradientColor{0, 0, 0, 1};
    FIELD() Color StrokeEndGradientColor{0, 0, 0, 1};
    FIELD() bool useGradient = false;
    FIELD() Color gradientColorEnd{0.5f, 0.5f, 0.5f, 1};
    FIELD() bool autoSize = false;
    FIELD() Vec2 maxSize{0, 0};  // of auto size; 0: no limit
    FIELD() bool dontLocalize = false;
    FIELD() float typingProgress = 1;
    FIELD() int typingLookahead = -1;
    FIELD() bool typingOnStart = false;
    FIELD() bool fitText = true;
    FIELD() Handle<UIFontAnimationPreset> FontAnimationPreset;
    FIELD() ColorBlendMode ColorBlendModeForEmbeddedSprites = ColorBlendMode::Opaque;
    FIELD() Vec2 effectSize{1, 1};  // shadow, in hundredths of the font size
    FIELD() Vec2 strokeSize{1, 1};
    bool CanIncrementTypingProgress = true;

    UILabel();
    ~UILabel() override;

    void SetText(std::string value);
    void SetFontStyle(Handle<UIFontStyle> style);
    void SetTypingProgress(float progress);
    // Several changes, one marking.
    void StartChangeBatch() { changeBatchInProgress = true; }
    void EndChangeBatch();
    void RecreateAnimations();
    void ResetAnimations();
    UIFont* UsedFont() const;
    Vec2 EndOfText() const;   // where the next character would stand: its middle, from the label's
    float ShownSize() const;  // as it was last drawn

    static inline std::function<std::string(const std::string&)> Localize;  // set by the view layer

    Handle<Material> GetMaterial() override;
    Handle<Material> GetMaterials(int index) override;
    void MarkAsChanged() override;

protected:
    void Initialize() override;
    void Enabled() override;
    void Disabled() override;
    void Update() override;
    void OnFill(MeshData& mesh) override;

private:
    struct Fit;
    struct Writing;
    const FittedText& FindFit(Fit& last, UIFont& font, const PrintOptions& options) const;
    void ApplyStyle();
    PrintOptions MakeOptions() const;
    void ApplyEffects(MeshData& mesh, float pixel);
    void UpdateElementSize(Vec2 printed);

    const std::unique_ptr<Writing> writing;
    On rebuilt;
    const UIFont* heard = nullptr;  // whose rebuilding we hear of
    bool changeBatchInProgress = false, changedDuringBatch = false;
};

}  // namespace ui
