/*
 * Turns a label's text into a mesh, with shadow and outline, and can size its element to the text.
 * Changes go through MarkAsChanged, which measures at once if the label sizes itself; OnFill later
 * fits or wraps the text, prints it and adds the effects. Both share the remembered fits, so the
 * costly search for a size is repeated just when something it depends on has changed. Changes made
 * in a batch are measured once, at its end.
 */
#include "game/ui/Label.h"

#include "engine/base/Clock.h"
#include "engine/base/Collections.h"
#include "engine/base/Text.h"
#include "game/foundation/Localization.h"
#include "game/foundation/RightToLeft.h"
#include "game/ui/Settings.h"
#include "game/ui/Text.h"
#include "game/ui/UIMath.h"

namespace ui {

// Gives the directions in which copies of the text are shifted to form an outline. The square ones
// have 4, 8, 16 or 32 points for depths 0 to 3, the circles 8, 16 or 32. The lists are built once
// and live on, so the returned reference stays valid. An unknown quality gets Low.
const std::vector<Vec2>& OutlineCopies(OutlineQuality quality) {
    auto square = [](int depth) {
        std::vector<Vec2> copies{{-1, -1}, {-1, 1}, {1, -1}, {1, 1}};
        // Adds the middle of an edge and then halves both parts: depth 1 puts one point on an
        // edge, depth 2 three, depth 3 seven. The end points are left out, as the corners are in
        // the list already.
        std::function<void(Vec2, Vec2, int)> subdivide = [&](Vec2 a, Vec2 b, int n) {
            if (n <= 0) return;
            const Vec2 middle = (a + b) / 2.f;
            copies.push_back(middle);
            subdivide(a, middle, n - 1);
            subdivide(middle, b, n - 1);
        };
        // The first corner stands here twice, so that the fourth edge has an end.
        const Vec2 ring[] = {{-1, -1}, {-1, 1}, {1, 1}, {1, -1}, {-1, -1}};
        for (int i = 0; i < 4; ++i) subdivide(ring[i], ring[i + 1], depth);
        return copies;
    };
    auto circle = [](int count) {
        std::vector<Vec2> copies;
        for (int i = 0; i < count; ++i)
            copies.emplace_back(std::sin(6.2831853f * i / count), std::cos(6.2831853f * i / count));
        return copies;
    };
    static const std::map<OutlineQuality, std::vector<Vec2>> all{
        {OutlineQuality::VeryLow, square(0)},    {OutlineQuality::Low, square(1)},
        {OutlineQuality::Medium, square(2)},     {OutlineQuality::High, square(3)},
        {OutlineQuality::LowCircle, circle(8)},  {OutlineQuality::MediumCircle, circle(16)},
        {OutlineQuality::HighCircle, circle(32)}};
    auto found = all.find(quality);
    return found != all.end() ? found->second : all.at(OutlineQuality::Low);
}

UIFont* UILabel::UsedFont() const {
    // The label's own font wins over the project's default. Null if there is neither, which
    // callers must check.
    if (font) return font.Get();
    auto settings = UIProjectSettings::Get();
    return settings ? settings->defaultFont.Get() : nullptr;
}

void UILabel::SetText(std::string value) {
    if (value == text) return;
    text = std::move(value);
    MarkAsChanged();
}

void UILabel::SetFontStyle(Handle<UIFontStyle> style) {
    if (style == fontStyle) return;
    fontStyle = style;
    ApplyStyle();
    MarkAsChanged();
}

void UILabel::SetTypingProgress(float progress) {
    typingProgress = progress;
    MarkAsChanged();
}

void UILabel::EndChangeBatch() {
    // Cleared before marking, else MarkAsChanged would merely note the change again. Batches don't
    // nest: the first end closes the batch, however many were begun.
    changeBatchInProgress = false;
    if (std::exchange(changedDuringBatch, false)) MarkAsChanged();
}

// What the search for the text's size depended on, and what it found. Labels that fade or type ask for the same again in
// every frame.
struct UILabel::Fit {
    const UIFont* font = nullptr;
    // The same font object can change its contents; its version then makes the fit outdated.
    int fontVersion = 0;
    std::string text;
    Vec2 area{0, 0};
    float height = 0;
    bool isMultiLine = false, isEncoded = false;
    FittedText found;
};
struct UILabel::Writing {
    FontAnimations animations;
    // Kept apart because auto size asks for both in turn, and with a single one each question
    // would push out the other's answer.
    Fit fit, natural;  // into the element; without bounds, for auto size
};

UILabel::UILabel() : writing(std::make_unique<Writing>()) {}
// Stands here because Writing is complete only in this file, and the unique_ptr needs that to
// delete it.
UILabel::~UILabel() = default;

Handle<Material> UILabel::GetMaterial() { return UsedFont() ? UsedFont()->GetMaterial() : nullptr; }
Handle<Material> UILabel::GetMaterials(int index) { return UsedFont() ? UsedFont()->GetMaterials(index) : nullptr; }

float UILabel::ShownSize() const { return fitText ? writing->fit.found.size : textHeight; }
void UILabel::ResetAnimations() { writing->animations.ResetAll(); }
void UILabel::RecreateAnimations() { writing->animations = FontAnimations(FontAnimationPreset); }

static bool HasDenseSigns() {
    using enum foundation::LanguageCode;
    return engine::Contains(std::array{JA, ZH, ZH_HANS, ZH_HANT}, foundation::L::CurrentLanguageCode());
}

void UILabel::ApplyStyle() {
    if (!fontStyle) return;
    const UIFontStyle& style = *fontStyle;
    StartChangeBatch();
    effectStyle = style.effect;
    applyEffectsToEmbeddedSprites = style.applyEffectsToEmbeddedSprites;
    ColorBlendModeForEmbeddedSprites = style.colorBlendModeForEmbeddedSprites;
    ScaleEffectsWithTextSize = style.scaleEffectsWithTextSize;
    OutlineQuality = style.outlineQuality;
    effectSize = style.shadowSize;
    effectColor = style.shadowColor;
    UseEffectGradient = style.shadowGradient;
    EffectEndGradientColor = style.shadowEndGradientColor;
    strokeColor = style.strokeColor;
    // A thick one closes dense signs. Where there is a shadow too, half of it is enough.
    strokeSize = style.strokeSize * (style.effect == LabelEffect::ShadowAndOutline && HasDenseSigns() ? 0.5f : 1.f);
    UseStrokeGradient = style.strokeGradient;
    StrokeEndGradientColor = style.strokeEndGradientColor;
    useGradient = style.gradient;
    // Without a gradient in the style, the label keeps its own end color.
    if (useGradient) gradientColorEnd = style.endColor;
    SetColor(style.startColor);
    // The font size is applied as the scale of the transform. In world space the parent's scale is
    // divided out: size 30 below a parent scaled by 2 gives 15. A parent scaled to zero would mean
    // a division by zero, so the scale is then left alone.
    if (style.sizing != UIFontStyle::Sizing::None && style.fontSize > 0) {
        auto* parent = GetObject().Parent();
        const Vec3 above =
            style.sizing == UIFontStyle::Sizing::WorldSpace && parent ? parent->transform.Scale() : Vec3(1);
        if (above.x != 0 && above.y != 0)
            GetTransform().SetLocalScale({style.fontSize / above.x, style.fontSize / above.y, style.fontSize});
    }
    // Most of the fields above are assigned directly and mark nothing, so the change is noted by
    // hand and the batch ends with one MarkAsChanged.
    changedDuringBatch = true;
    EndChangeBatch();
}

void UILabel::Initialize() {
    // Translates the authored text in place, once. What SetText brings later is taken as it is.
    if (!dontLocalize && Localize && !text.empty()) text = Localize(text);
    RecreateAnimations();
    ApplyStyle();
}

void UILabel::Enabled() {
    UIWidget::Enabled();
    writing->animations.ResetAll();
    if (typingLookahead >= 0 && typingOnStart) typingProgress = 0;
    MarkAsChanged();
}

void UILabel::Disabled() {
    rebuilt.End();
    // Forgotten along with the subscription, so that the next OnFill subscribes to the font again.
    heard = nullptr;
    UIWidget::Disabled();
}

void UILabel::Update() {
    if (!CanIncrementTypingProgress) {
        if (typingProgress != 0) SetTypingProgress(0);
    } else if (typingProgress < 1) {
        // The speed is in characters per second: at 20, a text of 40 characters gains 0.05 in a
        // frame of 0.1 seconds. An empty text is finished at once, which also avoids dividing by
        // its length.
        const float speed = fontStyle ? fontStyle->typingSpeed : DEFAULT_TYPING_SPEED;
        SetTypingProgress(
            text.empty() ? 1 : typingProgress + engine::Clock::FrameTime() * speed / engine::ToUtf16(text).size());
    }
    // Goes to the base class, since an animation needs a new mesh but no new measuring.
    if (writing->animations.HasActiveAnimations()) UIWidget::MarkAsChanged();
}

PrintOptions UILabel::MakeOptions() const {
    PrintOptions options;
    options.colorTop = options.colorBottom = color;
    // The end color's opacity is multiplied by the label's, so that both ends of the gradient fade
    // together.
    if (useGradient)
        options.colorBottom = {gradientColorEnd.r, gradientColorEnd.g, gradientColorEnd.b,
                               gradientColorEnd.a * color.a};
    options.area = Element() ? Size() : Vec2(1000, 1000);
    options.alignment = GetAlignment(pivot);
    options.vAlignment = GetVAlignment(pivot);
    options.typeWriterLookahead = std::max(typingLookahead, -1);
    options.typeWriterProgress = typingProgress;
    options.colorBlendModeForEmbeddedSprites = ColorBlendModeForEmbeddedSprites;
    return options;
}

void UILabel::UpdateElementSize(Vec2 printed) {
    if (!Element()) return;
    // A limit that is not positive means none in that direction.
    if (maxSize.x > 0) printed.x = std::clamp(printed.x, 0.f, maxSize.x);
    if (maxSize.y > 0) printed.y = std::clamp(printed.y, 0.f, maxSize.y);
    Element()->SetSize(printed);
}

void UILabel::MarkAsChanged() {
    UIWidget::MarkAsChanged();
    // The widget is marked even within a batch; what waits for the end is the measuring below.
    if (changeBatchInProgress) {
        changedDuringBatch = true;
        return;
    }
    auto* used = UsedFont();
    if (!autoSize || !used || !used->IsValid()) return;
    PrintOptions options = MakeOptions();
    // Practically without bounds, so that the first measurement gives the size the text would like
    // to have.
    options.area = {999999, 99999};
    const auto measure = [&](Fit& last) {
        const FittedText& fitted = FindFit(last, *used, options);
        // Without a mesh, Print just measures.
        return used->Print(fitted.text, fitted.size, options, nullptr);
    };
    const Vec2 natural = measure(writing->natural);
    // A natural size of 300 x 40 with maxSize {200, 0} gives an area of 200 x 40. The lambda sees
    // the options by reference, so a second measurement fits the text into this smaller area.
    options.area = {maxSize.x > 0 ? std::min(natural.x, maxSize.x) : natural.x,
                    maxSize.y > 0 ? std::min(natural.y, maxSize.y) : natural.y};
    UpdateElementSize(options.area == natural ? natural : measure(writing->fit));  // a bounded text is drawn smaller
}

const FittedText& UILabel::FindFit(Fit& last, UIFont& with, const PrintOptions& options) const {
    // Whatever FitText's result depends on has to be compared here and stored below, or an
    // outdated fit would be returned. The result lies in the given Fit and is overwritten by the
    // next search with it.
    if (last.font != &with || last.fontVersion != with.Version() || last.text != text || last.area != options.area ||
        last.height != textHeight || last.isMultiLine != multiLine || last.isEncoded != supportEncoding) {
        last = {&with, with.Version(), text, options.area, textHeight, multiLine, supportEncoding, {}};
        last.found = with.FitText(supportEncoding ? with.ConvertSpriteEncodingToUnicode(text) : engine::ToUtf16(text),
                                  options, textHeight, multiLine);
    }
    return last.found;
}

// Several lines that are read from the right begin below each other there, also in a label that begins at the left.
static bool BeginsAtTheRight(std::string_view text, const FittedText& fitted, const PrintOptions& options) {
    return options.alignment == Alignment::Left && fitted.text.contains(u'\n') &&
           foundation::ReadsFromTheRight(engine::ToUtf16(text));
}

void UILabel::OnFill(MeshData& mesh) {
    auto* used = UsedFont();
    if (!used || !used->IsValid() || text.empty()) return;
    // Subscribes once per font. A rebuilt font calls for a new mesh, so this widget is marked
    // again.
    if (std::exchange(heard, used) != used)
        if (auto* event = used->Rebuilt()) rebuilt = On(*event, [this] { UIWidget::MarkAsChanged(); });
    PrintOptions options = MakeOptions();
    // Neither shrunk nor on a single line: the text keeps its height, is wrapped at the element's
    // width, and the element's height follows below.
    const bool isFixed = !fitText && multiLine;
    const FittedText fitted =
        isFixed ? FittedText{used->WordWrapText(engine::ToUtf16(text), options.area.x, textHeight), textHeight}
                : FindFit(writing->fit, *used, options);
    if (fitted.size <= 0) return;
    if (BeginsAtTheRight(text, fitted, options)) {
        // The area shrinks to the width of the printed block, so that aligning right lines the
        // text up at the block's edge and not at the element's.
        options.area.x = used->Print(fitted.text, fitted.size, options, nullptr).x;
        options.alignment = Alignment::Right;
    }
    const Vec2 printed =
        used->Print(fitted.text, fitted.size, options, &mesh, writing->animations.Process(fitted.text.size()));
    // Effect sizes are hundredths of the text size: a shadow of 4 at size 50 is shifted by 2.
    ApplyEffects(mesh, fitted.size / 100);
    if (isFixed && Element()) {  // keeps its upper left corner while its height follows the text
        const Vec2 old = Size(), size{old.x, printed.y};
        // An unchanged size is not set again, so filling comes to rest once the height is right.
        if (NearlyEqual(old, size)) return;
        Element()->SetNewSize(size, true);
        // The position is that of the middle: growing from 40 to 60 moves it down by 10, and the
        // upper edge stays.
        Element()->SetLocalPosition(Element()->LocalPosition() - Vec2(0, (size.y - old.y) / 2));
    }
}

// Tells where writing goes on, as seen from the middle of the area with y upwards. It reads the
// last fit that was made for the element, so that has to be up to date. An empty text counts as
// one line of textHeight.
Vec2 UILabel::EndOfText() const {
    auto* used = UsedFont();
    if (!used || !used->IsValid()) return {0, 0};
    const std::u16string_view shown = text.empty() ? std::u16string_view() : writing->fit.found.text;
    const float size = text.empty() ? textHeight : writing->fit.found.size,
                line = size * (1 + used->lineSpacingModifier);
    const PrintOptions options = MakeOptions();
    // If there is no line break, rfind gives npos, and adding 1 wraps to 0: the whole text is its
    // last line.
    const float width = used->Print(shown.substr(shown.rfind(u'\n') + 1), size, options, nullptr).x;
    const float lines = static_cast<float>(std::ranges::count(shown, u'\n'));
    const float toRight = static_cast<float>(options.alignment) / 2, down = static_cast<float>(options.vAlignment) / 2;
    // In a block aligned right, a last line of 30 below a widest one of 100 begins 70 further in.
    const float indent =
        BeginsAtTheRight(text, writing->fit.found, options) ? used->Print(shown, size, options, nullptr).x - width : 0;
    const auto written = engine::ToUtf16(text);
    // Judged by the last line as it was written, not as fitted. Where it reads from the right, its
    // end is at its left, so its width is not added.
    const bool goesOnAtTheLeft =
        foundation::ReadsFromTheRight(std::u16string_view(written).substr(written.rfind(u'\n') + 1));
    return {(options.area.x - width) * toRight + indent + (goesOnAtTheLeft ? 0 : width) - options.area.x / 2,
            options.area.y / 2 - (options.area.y - size - lines * line) * down - lines * line - size / 2};
}

// Copies of the text lie below it, as shadow and outline. All are blocks of the same vertices: the first block is drawn
// first, and the last is the text itself.
void UILabel::ApplyEffects(MeshData& mesh, float pixel) {
    if (effectStyle == Effect::None || mesh.IsEmpty()) return;
    const bool hasShadow = effectStyle != Effect::Outline, hasOutline = effectStyle != Effect::Shadow;
    static const std::vector<Vec2> none;
    const auto& directions = hasOutline ? OutlineCopies(OutlineQuality) : none;
    // With a shadow and eight directions there are nine copies, so 40 vertices become 400. The
    // three arrays must stay equally long.
    const size_t count = mesh.verts.size(), copies = directions.size() + hasShadow;

    mesh.verts.reserve(count * (copies + 1));
    mesh.colors.reserve(count * (copies + 1));
    mesh.uvs.reserve(count * (copies + 1));
    for (size_t copy = 0; copy < copies; ++copy)
        for (size_t i = 0; i < count; ++i) {
            mesh.verts.push_back(mesh.verts[i]);
            mesh.colors.push_back(mesh.colors[i]);
            mesh.uvs.push_back(mesh.uvs[i]);
        }
    for (int submesh = 0; submesh < mesh.numSubmeshes; ++submesh) {
        auto& indices = mesh.GetIndices(submesh);
        // Copied, because the list grows while the loop below goes through it.
        const std::vector<int> original = indices;
        if (submesh > 0 && !applyEffectsToEmbeddedSprites) {
            for (int& index : indices) index += static_cast<int>(copies * count);  // drawn from the last block only
            continue;
        }
        for (size_t copy = 1; copy <= copies; ++copy)
            for (int index : original) indices.push_back(index + static_cast<int>(copy * count));
    }
    // Counts the blocks painted so far. The shadow takes the first and the outline the following
    // ones; the calls add up to the number of copies, so the last block, the text, keeps its place
    // and colors.
    size_t block = 0;
    // All copies together are as opaque as the text: else it would turn dark while it fades.
    auto paint = [&](Vec2 shift, const Color& top, const Color& bottom, size_t together = 1) {
        for (size_t i = block * count; i < (block + 1) * count; ++i) {
            // Relies on four vertices for each sign, of which the second and third are the upper
            // ones.
            const Color& wanted = i % 4 == 1 || i % 4 == 2 ? top : bottom;
            // Solves 1 - (1 - x)^n = a for a single copy: with a = 0.75 and two copies, each gets
            // 0.5, and together they cover 0.75 again. Opacity above 1 is cut off, as pow would
            // otherwise get a negative base.
            const float opacity = 1 - std::pow(1 - std::min(mesh.colors[i].a, 1.f), 1 / static_cast<float>(together));
            mesh.verts[i] += Vec3(shift, 0);
            mesh.colors[i] = {wanted.r, wanted.g, wanted.b, wanted.a * wanted.a * opacity};
        }
        ++block;
    };
    // Painted first, so that it lies below the outline. The y is negated: a positive effectSize.y
    // shifts the shadow down.
    if (hasShadow)
        paint({effectSize.x * pixel, -effectSize.y * pixel}, effectColor,
              UseEffectGradient ? EffectEndGradientColor : effectColor);
    for (Vec2 direction : directions)
        paint(strokeSize * direction * (ScaleEffectsWithTextSize ? pixel : 1), strokeColor,
              UseStrokeGradient ? StrokeEndGradientColor : strokeColor, directions.size());
}

}  // namespace ui
