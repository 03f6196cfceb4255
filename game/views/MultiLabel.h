#pragma once

// One text in several sizes and looks: rows of ordinary labels, one for each run between tags (RichText.h), on a common
// baseline. Shrinks until it fits its element; it can choose its line breaks, and type itself out.
//
//     {"class": "UIMultiLabel", "text": "You won <big>250</big> coins!", "textSize": 30, "sizingMode": "WordWrap",
//      "tagStyles": [{"Tag": "big", "Size": 50, "FontStyle": "UI/Styles/Number"}]}

#include "game/ui/Label.h"
#include "game/views/RichText.h"

namespace views {

using namespace ui;

class COMPONENT() UISingleLabel : public UILabel {
public:
    std::vector<std::string> Tags;
};

struct TagStyle {
    FIELD() std::string Tag;
    FIELD() Handle<UIFontStyle> FontStyle;
    FIELD() float Size = 20;
    FIELD() Handle<UIFontAnimationPreset> FontAnimationPreset;
    bool Used = false;  // the tag occurs in the text
};

enum class MultiLabelSizingMode { Fit = 0, WordWrap = 1 };

class UIMultiLabel;

// Its labels type one after the other, each at its style's speed. To type: progress 0 and the effect on; to show all at
// once: progress 1.
class UIMultiLabelTypewriter {
public:
    explicit UIMultiLabelTypewriter(UIMultiLabel& multiLabel) : multiLabel(multiLabel) {}
    float NormalizedTypingProgress() const { return progress; }  // 0 while it types, 1 when all is shown
    void SetNormalizedTypingProgress(float value);
    int TypingLookahead() const { return lookahead; }
    void SetTypingLookahead(int value);
    void RefreshTypewriterEffect();  // from the start
    void UpdateTypewriterEffect();   // one frame
    void ShowFullText() { SetNormalizedTypingProgress(1); }

private:
    void SetAll(bool shown);
    UIMultiLabel& multiLabel;
    size_t line = 0, label = 0;
    float progress = 0;
    int lookahead = 0;
};

class COMPONENT() ORDER(0, engine::Late::TextLayout) UIMultiLabel : public Component {
public:
    using LabelLine = std::vector<Handle<UISingleLabel>>;

    FIELD() std::string text = "New Label";
    FIELD() float textSize = 20;
    FIELD() UIPivot pivot = UIPivot::Center;
    FIELD() Handle<UIFont> defaultFont;  // none: the project's default font
    FIELD() std::vector<TagStyle> tagStyles;
    FIELD() bool doNotLocalize = false;
    FIELD() MultiLabelSizingMode sizingMode = MultiLabelSizingMode::Fit;
    FIELD() Handle<UIFontStyle> defaultFontStyle;
    FIELD() float alpha = 1;
    FIELD() Vec2 maxSize{0, 0};
    FIELD() bool useTypewriterEffect = false;
    FIELD() int typingLookahead = 0;

    UIMultiLabelTypewriter UiMultiLabelTypewriter{*this};

    const std::string& Text() const { return text; }
    void SetText(std::string value);
    void SetTextSize(float value);
    void SetSizingMode(MultiLabelSizingMode value);
    void SetAlpha(float value);
    void SetPivot(UIPivot value);
    void SetDefaultFont(Handle<UIFont> value);
    void SetDefaultFontStyle(Handle<UIFontStyle> value);
    void SetMaxSize(Vec2 value);
    void SetTypingLookahead(int value);

    void AddTagStyle(std::string tag, float size) { tagStyles.push_back({.Tag = std::move(tag), .Size = size}); }
    void RemoveTagStyle(std::string_view tag);

    Vec2 Size() const { return GetElementSize(GetObject()); }
    const std::vector<LabelLine>& LabelLines() const { return labelLines; }
    bool DoesTextHaveErrors() const { return hasErrors; }  // badly nested tags
    void UpdateLabels();                                   // all of the layout, at once
    void RefreshStyles();
    void RecreateAnimations();
    void ResetAnimations();
    void DestroyAllInnerLabels();
    void FieldsChanged() override { UpdateLabels(); }

protected:
    void Created() override;
    void Enabled() override;
    void Update() override;
    void LateUpdate() override;

private:
    UIFont* UsedFont() const;
    const TagStyle* StyleOf(const std::vector<std::string>& tags) const;  // of the innermost
    void PrepareLabels(const SplitText& lines);
    void FillLabels(const SplitText& lines, float scale);
    float FindScale() const;
    void PlaceLabels();

    std::vector<LabelLine> labelLines;
    Handle<Object> container;
    On resized;
    bool hasErrors = false, isTypewriterEffectRefreshed = false, lateLayoutUpdateRequested = false;
};

}  // namespace views
