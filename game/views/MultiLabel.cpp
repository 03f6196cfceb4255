#include "game/views/MultiLabel.h"

#include "game/ui/Settings.h"

namespace views {

// ---- Layout ----

UIFont* UIMultiLabel::UsedFont() const {
    if (defaultFont) return defaultFont.Get();
    auto settings = UIProjectSettings::Get();
    return settings ? settings->defaultFont.Get() : nullptr;
}

const TagStyle* UIMultiLabel::StyleOf(const std::vector<std::string>& tags) const {
    if (tags.empty()) return nullptr;
    auto found = std::ranges::find(tagStyles, tags.back(), &TagStyle::Tag);
    return found != tagStyles.end() ? &*found : nullptr;
}

void UIMultiLabel::UpdateLabels() {
    auto* font = UsedFont();
    if (!font || !font->IsValid()) return;
    std::string wrapped;
    if (sizingMode == MultiLabelSizingMode::WordWrap) {
        auto sizeOf = [&](const std::string& tag) {
            auto* style = StyleOf({tag});
            return style ? style->Size : textSize;
        };
        wrapped = WrapRichText(GetSplitTextWithSizes(text, sizeOf), Size(), *font);
    }
    const SplitText lines = GetSplitText(sizingMode == MultiLabelSizingMode::WordWrap ? wrapped : text, &hasErrors);
    PrepareLabels(lines);
    FillLabels(lines, 1);
    if (const float scale = FindScale(); scale != 1) FillLabels(lines, scale);
    PlaceLabels();

    for (auto& style : tagStyles) style.Used = false;
    for (auto& line : lines)
        for (auto& run : line)
            for (auto& tag : run.Tags) {
                if (!StyleOf({tag})) tagStyles.push_back({.Tag = tag, .Size = textSize});
                std::ranges::find(tagStyles, tag, &TagStyle::Tag)->Used = true;
            }
    RefreshStyles();
}

// One label for each run; those of the layout before are used again.
void UIMultiLabel::PrepareLabels(const SplitText& lines) {
    if (!container) {
        Object& made = Object::Create("Container", &GetObject());
        made.layer = GetObject().layer;
        made.Add<UIElement>().layoutChildren = false;
        container = made;
    }
    std::vector<Handle<UISingleLabel>> unused;
    for (auto& line : labelLines)
        for (auto& label : line)
            if (label) unused.push_back(label);
    std::ranges::reverse(unused);
    labelLines.assign(lines.size(), {});
    const bool isTyping = useTypewriterEffect && UiMultiLabelTypewriter.NormalizedTypingProgress() < 1;
    for (size_t i = 0; i < lines.size(); ++i)
        for (size_t k = 0; k < lines[i].size(); ++k) {
            if (unused.empty()) {
                Object& object = Object::Create("label", container.Get());
                object.layer = container->layer;
                object.Add<UIElement>();
                auto& label = object.Add<UISingleLabel>();
                label.dontLocalize = true;
                label.pivot = UIPivot::BottomLeft;
                label.CanIncrementTypingProgress = !isTyping;  // while others are typed, its turn is to come
                label.typingProgress = isTyping ? 0 : 1;
                unused.push_back(label);
            }
            labelLines[i].push_back(unused.back());
            unused.pop_back();
        }
    for (auto& label : unused) {
        label->GetObject().SetActive(false);
        label->GetObject().Destroy();
    }
}

void UIMultiLabel::FillLabels(const SplitText& lines, float scale) {
    for (size_t i = 0; i < lines.size(); ++i)
        for (size_t k = 0; k < lines[i].size(); ++k) {
            UISingleLabel& label = *labelLines[i][k];
            const SplitTextEntry& run = lines[i][k];
            const TagStyle* style = StyleOf(run.Tags);
            const float size = std::max((style ? style->Size : textSize) * scale, 0.01f);
            label.GetObject().name = run.Text;
            label.Tags = run.Tags;
            label.font = UsedFont();
            label.text = run.Text;
            label.textHeight = size;
            if (auto preset = style ? style->FontAnimationPreset : nullptr; preset != label.FontAnimationPreset) {
                label.FontAnimationPreset = preset;
                label.RecreateAnimations();
            }
            if (run.Text.empty()) label.Element()->SetSize({0, size});
            label.autoSize = !run.Text.empty();
            label.MarkAsChanged();  // takes the text's size
            label.autoSize = false;
        }
}

namespace {
float HeightOf(const UIMultiLabel::LabelLine& line) {
    float height = 0;
    for (auto& label : line) height = std::max(height, label->Size().y);
    return height;
}
float WidthOf(const UIMultiLabel::LabelLine& line) {
    float width = 0;
    for (auto& label : line) width += label->Size().x;
    return width;
}
float HeightOf(const std::vector<UIMultiLabel::LabelLine>& lines) {
    float height = 0;
    for (auto& line : lines) height += HeightOf(line);
    return height;
}
}  // namespace

// Texts are only ever made smaller.
float UIMultiLabel::FindScale() const {
    float width = 0;
    for (auto& line : labelLines) width = std::max(width, WidthOf(line));
    const float height = HeightOf(labelLines);
    const Vec2 area = Size();
    return std::min(width > area.x ? area.x / width : 1, height > area.y ? area.y / height : 1);
}

void UIMultiLabel::PlaceLabels() {
    auto* font = UsedFont();
    if (!font) return;
    const Vec2 area = Size();
    const float total = HeightOf(labelLines);
    const VAlignment vertical = GetVAlignment(pivot);
    float top = vertical == VAlignment::Top      ? area.y / 2
                : vertical == VAlignment::Center ? total / 2
                                                 : total - area.y / 2;
    for (auto& line : labelLines) {
        const Alignment horizontal = GetAlignment(pivot);
        float left = horizontal == Alignment::Left     ? -area.x / 2
                     : horizontal == Alignment::Center ? -WidthOf(line) / 2
                                                       : area.x / 2 - WidthOf(line);
        float highest = 0;
        for (auto& label : line) highest = std::max(highest, font->GetAscentFromFontSize(label->textHeight));
        for (auto& label : line) {
            const Vec2 size = label->Size();
            const float ascent = font->GetAscentFromFontSize(label->textHeight);
            label->Element()->SetLocalPosition({left + size.x / 2, top - highest + ascent - size.y / 2});
            left += size.x;
        }
        top -= HeightOf(line);
    }
}

// The styles of all open tags, outermost first: the innermost wins, and without a style of its own it is plain.
void UIMultiLabel::RefreshStyles() {
    for (auto& line : labelLines)
        for (auto& label : line) {
            const TagStyle* tagStyle = StyleOf(label->Tags);
            auto style = label->Tags.empty() ? defaultFontStyle : tagStyle ? tagStyle->FontStyle : nullptr;
            if (style != label->fontStyle) {
                label->GetTransform().SetLocalScale(1);  // some styles have a size of their own
                label->SetFontStyle(style);
                if (!style) {
                    label->effectStyle = LabelEffect::None;
                    label->useGradient = false;
                }
                label->MarkAsChanged();
            }
            const Color color = style ? style->startColor : Color();
            label->SetColor({color.r, color.g, color.b, color.a * alpha});
        }
}

// ---- Properties ----

void UIMultiLabel::SetText(std::string value) {
    text = std::move(value);
    UpdateLabels();
    RecreateAnimations();
    if (!useTypewriterEffect) return;
    isTypewriterEffectRefreshed = true;
    UiMultiLabelTypewriter.RefreshTypewriterEffect();  // at once: nothing is seen before its turn
}
void UIMultiLabel::SetTextSize(float value) {
    textSize = value;
    UpdateLabels();
}
void UIMultiLabel::SetSizingMode(MultiLabelSizingMode value) {
    sizingMode = value;
    UpdateLabels();
}
void UIMultiLabel::SetAlpha(float value) {
    alpha = value;
    RefreshStyles();
}
void UIMultiLabel::SetPivot(UIPivot value) {
    pivot = value;
    PlaceLabels();
}
void UIMultiLabel::SetDefaultFont(Handle<UIFont> value) {
    defaultFont = value;
    DestroyAllInnerLabels();
    UpdateLabels();
}
void UIMultiLabel::SetDefaultFontStyle(Handle<UIFontStyle> value) {
    defaultFontStyle = value;
    RefreshStyles();
}
void UIMultiLabel::SetMaxSize(Vec2 value) {
    maxSize = value;
    if (auto* element = GetElement(GetObject())) element->SetSize(value);
}
void UIMultiLabel::SetTypingLookahead(int value) {
    if (std::exchange(typingLookahead, value) != value) UiMultiLabelTypewriter.SetTypingLookahead(value);
}
void UIMultiLabel::RemoveTagStyle(std::string_view tag) {
    if (auto found = std::ranges::find(tagStyles, tag, &TagStyle::Tag); found != tagStyles.end())
        tagStyles.erase(found);
}
void UIMultiLabel::RecreateAnimations() {
    for (auto& line : labelLines)
        for (auto& label : line) label->RecreateAnimations();
}
void UIMultiLabel::ResetAnimations() {
    for (auto& line : labelLines)
        for (auto& label : line) label->ResetAnimations();
}
void UIMultiLabel::DestroyAllInnerLabels() {
    for (auto& line : std::exchange(labelLines, {}))
        for (auto& label : line) {
            if (!label) continue;
            label->GetObject().SetActive(false);
            label->GetObject().Destroy();
        }
}

// ---- Life ----

void UIMultiLabel::Created() {
    if (auto* element = GetElement(GetObject())) resized = On(element->SizeHasChanged, [this] { UpdateLabels(); });
    SetText(!doNotLocalize && UILabel::Localize ? UILabel::Localize(text) : text);
}
void UIMultiLabel::Enabled() { lateLayoutUpdateRequested = true; }
void UIMultiLabel::LateUpdate() {
    if (std::exchange(lateLayoutUpdateRequested, false)) UpdateLabels();
}
void UIMultiLabel::Update() {
    if (useTypewriterEffect && !std::exchange(isTypewriterEffectRefreshed, true))
        UiMultiLabelTypewriter.RefreshTypewriterEffect();
    if (UiMultiLabelTypewriter.NormalizedTypingProgress() >= 1) return;
    if (useTypewriterEffect)
        UiMultiLabelTypewriter.UpdateTypewriterEffect();
    else
        UiMultiLabelTypewriter.ShowFullText();
}

// ---- Typewriter ----

void UIMultiLabelTypewriter::SetNormalizedTypingProgress(float value) {
    progress = std::abs(value - 1) < 0.0001f ? 1 : value;
    if (progress == 1) SetAll(true);
}

void UIMultiLabelTypewriter::SetTypingLookahead(int value) {
    if (std::exchange(lookahead, value) == value) return;
    for (auto& labels : multiLabel.LabelLines())
        for (auto& one : labels) one->typingLookahead = value;
}

void UIMultiLabelTypewriter::SetAll(bool shown) {
    for (auto& labels : multiLabel.LabelLines())
        for (auto& one : labels) {
            one->CanIncrementTypingProgress = shown;
            one->SetTypingProgress(shown ? 1 : 0);
        }
}

void UIMultiLabelTypewriter::RefreshTypewriterEffect() {
    progress = 0;
    line = label = 0;
    SetAll(false);
}

void UIMultiLabelTypewriter::UpdateTypewriterEffect() {
    if (multiLabel.Text().empty()) return;
    const auto& lines = multiLabel.LabelLines();
    // A line may be empty, and a new layout may have fewer labels than the one before.
    const auto findNext = [&] {
        while (line < lines.size() && label >= lines[line].size()) {
            ++line;
            label = 0;
        }
        return line < lines.size();
    };
    if (!findNext()) return ShowFullText();
    UISingleLabel& current = *lines[line][label];
    if (!current.CanIncrementTypingProgress) {
        current.CanIncrementTypingProgress = true;
        current.typingLookahead = 1;
        current.SetTypingProgress(0);
    }
    if (current.typingProgress >= 1) {
        current.SetTypingProgress(1);
        ++label;
        if (!findNext()) ShowFullText();
    }
}

}  // namespace views
