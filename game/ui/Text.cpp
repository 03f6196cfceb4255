/*
 * Breaks text into lines, finds the size at which it fits an area, and turns it into coloured
 * quads. FitText tries sizes with WordWrapText and a Print that only measures, then has
 * BreakEvenly and BreakAtSentences choose better line ends. All of these rest on BreakLines, which
 * measures and cuts in the order of reading; only then is the text put in the order of drawing.
 * Print with a mesh comes last and may take the transformations that FontAnimations::Process made
 * for a text of the same length.
 */
#include "game/ui/Text.h"

#include "engine/base/Clock.h"
#include "engine/base/Emoji.h"
#include "engine/base/LetterGroups.h"
#include "engine/base/Log.h"
#include "engine/graphics/Font.h"
#include "engine/scene/Scene.h"
#include "game/foundation/LineEnds.h"
#include "game/foundation/RightToLeft.h"
#include "game/ui/Label.h"
#include "game/ui/Settings.h"
#include "game/ui/Sprite.h"
#include "game/ui/UIMath.h"

namespace ui {

using engine::Clock;

// ---- Per-character animation ----

void CharacterTransformation::AddTransformations(const CharacterTransformation& other) {
    // Sums start at 0 and products at 1, so a default transformation changes nothing. Scales of 2
    // and 1.5 together give 3.
    PositionShift += other.PositionShift;
    ColorMultiplier = ColorMultiplier * other.ColorMultiplier;
    ColorAddition = {ColorAddition.r + other.ColorAddition.r, ColorAddition.g + other.ColorAddition.g,
                     ColorAddition.b + other.ColorAddition.b, ColorAddition.a + other.ColorAddition.a};
    ScaleMultiplier *= other.ScaleMultiplier;
    Rotation += other.Rotation;
}

// Gives the share of the animation that has passed, from 0 to 1. With a duration below 0,
// numerator and divisor are both negative before the start: for startTime 0 and duration -1, a
// time of -0.25 gives 0.25, which falls to 0 at the start and stays there.
float FontAnimationConfigBase::Progress(float time, size_t character, float speed, bool individually) const {
    if (individually && speed != 0) time -= character / speed;  // each character starts a little after the one before
    // Below 0 it runs up to the start, from its end back to its beginning.
    return duration == 0 ? 0 : Clamp01((time - startTime) / duration);
}

FontAnimations::FontAnimations(Handle<UIFontAnimationPreset> preset) : preset(preset) { ResetAll(); }

bool FontAnimations::HasActiveAnimations() const {
    return preset &&
           std::ranges::any_of(preset->FontAnimations, [](auto& animation) { return animation && animation->active; });
}

// Adds up what the active animations do at this moment. Without any, the result is empty, which
// Print takes as no movement.
FontTransformation FontAnimations::Process(size_t length) const {
    if (!HasActiveAnimations()) return {};
    FontTransformation total(length);
    // The preset is shared and its list may have grown since ResetAll; animations without a
    // starting time are left out.
    for (size_t k = 0; k < preset->FontAnimations.size() && k < started.size(); ++k) {
        auto& animation = preset->FontAnimations[k];
        if (!animation || !animation->active) continue;
        FontTransformation own(length);
        animation->ProcessFrame(own, static_cast<float>(Clock::Time() - started[k]));
        for (size_t i = 0; i < length; ++i) total[i].AddTransformations(own[i]);
    }
    return total;
}

// An empty entry gets a time as well, because Process pairs the two lists by index.
void FontAnimations::ResetAll() {
    started.clear();
    if (preset)
        for (auto& animation : preset->FontAnimations)
            started.push_back(Clock::Time() + (animation ? animation->startTime : 0));
}

// ---- Wrapping ----

static std::u16string JoinSigns(std::u16string_view text) { return engine::JoinEmoji(engine::JoinLetters(text)); }

// Of "12 500": one number, which no line's end tears apart.
static bool IsBetweenThousands(std::u16string_view text, size_t blank) {
    // In "12 500" the blank is at 2, with digits at 1, 3, 4 and 5 and none at 6. "12 50" lacks a
    // digit and "1 2345" has one too many. Past the text's end there is no digit, so the number
    // may come last.
    const auto isDigit = [&](size_t i) { return i < text.size() && text[i] >= u'0' && text[i] <= u'9'; };
    return blank > 0 && isDigit(blank - 1) && isDigit(blank + 1) && isDigit(blank + 2) && isDigit(blank + 3) &&
           !isDigit(blank + 4);
}

// Goes through the text once. When a character no longer fits, the line ends at the last space,
// else at the last dash, else within the word. A space turns into the wrap, while a dash stays and
// gets the wrap behind it. The writer's own line ends clear both places, so no break reaches back
// over them.
std::u16string UIFont::BreakLines(std::u16string_view written, float areaWidth, float size) {
    using foundation::wrap;
    const std::u16string text = JoinSigns(written);
    constexpr size_t none = std::u16string::npos;
    // The 0 closes the list, as find_last_of takes it for a C string.
    constexpr char16_t lineEnds[] = {u'\n', wrap, 0};
    std::u16string result;
    float cursor = 0, wordWidth = 0;  // the word: all since the last space or dash
    size_t lastSpace = none, lastDash = none;
    auto startLine = [&](float used) {
        cursor = wordWidth = used;
        lastSpace = lastDash = none;
    };
    for (size_t at = 0; at < text.size(); ++at) {
        const char16_t c = text[at];
        if (c == u'\r' || c == wrap) continue;
        if (c == u'\n') {
            result += c;
            startLine(0);
            continue;
        }
        const float advance = GetWidth(c, size);
        const bool isSpace = (c == u' ' && !IsBetweenThousands(text, at)) || c == foundation::phraseEnd;
        const bool isDash = c == u'-';
        // The first character is taken even where the area is narrower, so no line end comes
        // before it.
        if (cursor + advance <= areaWidth || result.empty()) {
            if (isSpace) lastSpace = result.size();
            if (isDash) lastDash = result.size();
            cursor += advance;
            wordWidth = isSpace || isDash ? 0 : wordWidth + advance;
            result += c;
        } else if (isSpace) {
            result += wrap;
            startLine(0);
        } else if (lastSpace != none) {
            float after = 0;  // all that moves to the next line
            // In "ab cd-efghij", at 6 characters a line, the e is too much: "cd-" moves down with
            // it and the new line starts at 4. The dash is forgotten, so the next break falls
            // within the word, after "cd-efg".
            for (size_t i = lastSpace + 1; i < result.size(); ++i) after += GetWidth(result[i], size);
            result[lastSpace] = wrap;
            result += c;
            startLine(after + advance);
        } else if (isDash) {
            // With no space to break at, the dash may stand out over the edge rather than begin a
            // line.
            result += {u'-', wrap};
            startLine(0);
        } else if (lastDash != none) {
            // In "ab-cdef", at 5 characters a line, wordWidth is 2 for "cd", and the e makes it 3.
            result.insert(lastDash + 1, 1, wrap);
            result += c;
            startLine(wordWidth + advance);
        } else {
            // Never between the halves of a character.
            const bool isSecondHalf =
                c >= 0xDC00 && c < 0xE000 && !result.empty() && result.back() >= 0xD800 && result.back() < 0xDC00;
            if (!isSecondHalf) {
                const auto line = std::u16string_view(result).substr(result.find_last_of(lineEnds) + 1);
                // The count is how many characters already placed move down with c. For "あそぼう。" at
                // 4 a line it is 1: "う" goes along, so that no line begins with the full stop. The
                // new line's width is then summed from what moved.
                const size_t first = result.size() - foundation::CharactersBeforeLineEnd(line, c);
                result.insert(first, 1, wrap);
                startLine(0);
                for (size_t i = first + 1; i < result.size(); ++i) cursor += GetWidth(result[i], size);
                wordWidth = cursor;
            }
            result += c;
            cursor += advance;
            wordWidth += advance;
        }
    }
    // The marks have to stay until now, as lastSpace may point at one.
    std::erase(result, foundation::phraseEnd);
    return result;
}

std::u16string UIFont::WordWrapText(std::u16string_view text, float areaWidth, float size) {
    return foundation::InDrawnOrder(BreakLines(text, areaWidth, size));
}

// ---- Printing ----

Handle<Material> UIFont::GetMaterials(int index) {
    if (index == 0) return GetMaterial();
    auto settings = UIProjectSettings::Get();
    return index == 1 && !embeddedSprites.empty() && settings && settings->defaultAtlas
               ? settings->defaultAtlas->SpriteMaterial()
               : nullptr;
}

void UIFont::MarkAsDirty() {
    ++version;
    for (auto* label : engine::Scene::FindAll<UILabel>())
        if (label->UsedFont() == this) label->MarkAsChanged();
}

std::optional<GlyphInfo> UIFont::EmbeddedSpriteInfo(const EmbeddedSprite& embedded, float size) {
    auto settings = UIProjectSettings::Get();
    auto* sprite =
        settings && settings->defaultAtlas ? settings->defaultAtlas->GetSprite(embedded.spriteName) : nullptr;
    // With an ascent of 40 and a line height of 60 at size 50, the picture reaches from -10 to 40.
    // A sprite that is not found still takes a square, with an empty place in the texture.
    const float scaled = (1 + embedded.scaleModifier) * size;
    const float top = GetAscentFromFontSize(scaled), bottom = scaled - GetLineHeightFromFontSize(scaled);
    const float width = (top - bottom) * (sprite ? Aspect({sprite->outer.width, sprite->outer.height}) : 1);
    return GlyphInfo{width,
                     width,
                     top - bottom,
                     {0, bottom},
                     {width, top},
                     sprite ? settings->defaultAtlas->TexCoords(sprite->outer) : Rect(),
                     1};
}

std::optional<GlyphInfo> UIFont::TryGetGlyphInfo(char32_t c, float size, bool calcOnly) {
    if (c == foundation::phraseEnd || c == foundation::fromTheLeft) return std::nullopt;
    // Private codes count through the embedded sprites, so 0xE002 is the third. Those that stand
    // for joined letters go to the font, and an index past the list shows a question mark.
    if (c >= PRIVATE_UNICODE_START && c < PRIVATE_UNICODE_END && engine::LettersOf(c).empty()) {
        const size_t index = c - PRIVATE_UNICODE_START;
        if (index < embeddedSprites.size()) return EmbeddedSpriteInfo(embeddedSprites[index], size);
        c = U'?';
    }
    return GetGlyphInfo(c, size, calcOnly);
}

// Emoji are equally wide, so that the first half of one tells enough.
float UIFont::GetWidth(char16_t character, float size) {
    constexpr char32_t anyEmoji = 0x1F600;
    const bool isFirstHalf = character >= 0xD800 && character < 0xDC00;
    auto info = TryGetGlyphInfo(isFirstHalf ? anyEmoji : character, size, true);
    if (info && !std::isfinite(info->advance))
        engine::LogWarning(
            "Invalid glyph width for {}: {}. Please make sure glyph info is accessible before trying to query char "
            "width.",
            engine::ToUtf8(std::u16string(1, character)), info->advance);
    return info ? info->advance : 0;
}

std::u16string UIFont::ConvertSpriteEncodingToUnicode(std::string text) const {
    for (size_t i = 0; i < embeddedSprites.size(); ++i) {
        const std::string& code = embeddedSprites[i].encoding;
        // An empty code would be found at every position, and the replacing below would never end.
        if (code.empty()) continue;
        const std::string symbol = engine::ToUtf8(std::u16string(1, static_cast<char16_t>(PRIVATE_UNICODE_START + i)));
        for (size_t at = text.find(code); at != text.npos; at = text.find(code, at + symbol.size()))
            text.replace(at, code.size(), symbol);
    }
    return engine::ToUtf16(text);
}

// Measures and draws in one walk, so that both agree. The text grows downwards from y = 0, with
// the first baseline at -ascent. New quads go behind those the mesh already holds, which are not
// moved. Transformations are looked up by index in the text, line ends included, so their number
// has to match.
Vec2 UIFont::Print(std::u16string_view text, float size, const PrintOptions& options, MeshData* mesh,
                   const FontTransformation& transformation) {
    if (!IsValid() || text.empty()) return {0, 0};
    if (!transformation.empty() && transformation.size() != text.size())
        throw std::invalid_argument(
            "Text and font transformation lengths are out of sync - please check if they are created using the same "
            "string.");
    RequestCharacters(text, size, !mesh);

    const float ascent = GetAscentFromFontSize(size), lineHeight = size, count = static_cast<float>(text.size());
    float lookAhead = 0, stopAt = count;
    if (options.typeWriterProgress < 1) {
        const float ahead = static_cast<float>(options.typeWriterLookahead);
        lookAhead = ahead;
        // This comes to (count + ahead) * progress - ahead - 1, the last character shown in full.
        // With 10 characters, a lookahead of 2 and progress 0.5 it is 3; 4 and 5 are then visible
        // by 2/3 and 1/3. At progress 0 it is -3, which hides even the first.
        stopAt = (-ahead / count + (1 + ahead / count) * Clamp01(options.typeWriterProgress)) * count - 1;
    }
    Vec2 cursor{0, 0};
    float lineRight = 0, widest = 0;
    size_t lineStart = mesh ? mesh->verts.size() : 0;
    const size_t textStart = lineStart;

    auto completeLine = [&] {
        widest = std::max(widest, cursor.x);
        if (!mesh || options.alignment == Alignment::Left) return;
        // lineRight ends at the last glyph that has a width, so blanks at a line's end do not push
        // the line aside, though the extent returned counts them.
        const float shift = (options.area.x - lineRight) * (options.alignment == Alignment::Center ? 0.5f : 1);
        for (size_t i = lineStart; i < mesh->verts.size(); ++i) mesh->verts[i].x += shift;
    };
    static const CharacterTransformation still;
    for (size_t index = 0; index < text.size(); ++index) {
        if (text[index] == u'\n') {
            completeLine();
            cursor = {0, cursor.y - lineHeight * (1 + lineSpacingModifier)};
            lineRight = 0;
            if (mesh) lineStart = mesh->verts.size();
            continue;
        }
        auto glyph = TryGetGlyphInfo(engine::CharacterAt(text, index), size, !mesh);
        if (!glyph) continue;
        const CharacterTransformation& t = transformation.empty() ? still : transformation[index];
        const Vec2 pen = cursor + Vec2(0, -ascent) + t.PositionShift;
        if (glyph->width > 0) {
            lineRight = pen.x + glyph->max.x + (t.ScaleMultiplier.x - 1) * 0.5f * glyph->width;
            widest = std::max(widest, lineRight);
        }
        cursor.x += glyph->advance;
        if (!mesh) continue;
        const float visible = Clamp01(1 - (index - stopAt) / (lookAhead + 1));
        // Written as a negation so that a value that is not a number is left out too.
        if (!(visible > 1e-4f)) continue;

        // Lower left, upper left, upper right, lower right. Turned about the glyph's centre, scaled away from a point a
        // quarter of a line above the baseline.
        std::array<Vec2, 4> corners{glyph->min, Vec2(glyph->min.x, glyph->max.y), glyph->max,
                                    Vec2(glyph->max.x, glyph->min.y)};
        if (&t != &still) {
            const Vec2 center = (glyph->min + glyph->max) / 2.f, anchor{center.x, lineHeight / 4};
            const float sine = std::sin(glm::radians(t.Rotation)), cosine = std::cos(glm::radians(t.Rotation));
            for (Vec2& corner : corners) {
                const Vec2 q = corner - center;
                corner = anchor + t.ScaleMultiplier *
                                      (center + Vec2(q.x * cosine - q.y * sine, q.x * sine + q.y * cosine) - anchor);
            }
        }
        for (Vec2& corner : corners) corner += pen;
        // Points from the centre to the lower left corner, so the shifts enlarge the quad. At a
        // visibility of 2/3, one that is 10 wide gains 1.67 on each side.
        const Vec2 inwards = (Vec2(corners[0].x - corners[2].x, corners[0].y - corners[1].y) / 2.f) * (1 - visible);
        const Vec2 shifts[] = {inwards, {inwards.x, -inwards.y}, -inwards, {-inwards.x, inwards.y}};

        const Rect& uv = glyph->uv;
        const Vec2 uvs[] = {{uv.x, uv.y}, {uv.x, uv.Top()}, {uv.Right(), uv.Top()}, {uv.Right(), uv.y}};
        // Emoji keep their own colours and take just the text's alpha, embedded sprites follow the
        // options. Animated colours reach only what blends in full.
        const auto blend = glyph->subMesh == 1 ? options.colorBlendModeForEmbeddedSprites
                           : glyph->isPicture  ? ColorBlendMode::AlphaOnly
                                               : ColorBlendMode::FullBlend;
        for (int i = 0; i < 4; ++i) {
            Color color = i == 1 || i == 2 ? options.colorTop : options.colorBottom;
            if (blend == ColorBlendMode::Opaque) color = {};
            if (blend == ColorBlendMode::AlphaOnly) color = {1, 1, 1, color.a};
            if (blend == ColorBlendMode::FullBlend) {
                color = color * t.ColorMultiplier;
                color = {color.r + t.ColorAddition.r, color.g + t.ColorAddition.g, color.b + t.ColorAddition.b,
                         color.a};
            }
            color.a *= visible;
            mesh->verts.emplace_back(corners[i] + shifts[i], 0);
            mesh->uvs.push_back(uvs[i]);
            mesh->colors.push_back(color);
        }
        mesh->AddTrianglesForQuad(glyph->subMesh);
        mesh->numSubmeshes = std::max(mesh->numSubmeshes, glyph->subMesh + 1);
    }
    completeLine();
    // The cursor stands at the top of the last line, so one line is added: at size 40 and a
    // spacing modifier of 0.25, two lines are 50 + 40 = 90 high.
    const float height = lineHeight - cursor.y;
    if (mesh && options.vAlignment != VAlignment::Top) {
        const float shift = (options.area.y - height) * (options.vAlignment == VAlignment::Center ? 0.5f : 1);
        for (size_t i = textStart; i < mesh->verts.size(); ++i) mesh->verts[i].y -= shift;
    }
    return {widest, height};
}

// Those of scripts without blanks end where phrases do. Without such marks only katakana are words: other lines may end
// nearly anywhere.
float UIFont::WidestWord(std::u16string_view text, float size) {
    constexpr char16_t firstOfEastAsia = 0x2E80;
    const bool hasPhrases = text.contains(foundation::phraseEnd);
    const auto isKatakana = [](char16_t c) { return c >= u'ァ' && c <= u'ー' && c != u'・'; };
    float widest = 0, width = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        const char16_t c = text[i];
        if (c == u'\r') continue;  // ends no line here
        // Joined letters have codes above firstOfEastAsia too, but belong to words, so they are
        // asked for separately.
        const bool isLetter = c > ' ' && c != '-' && c != foundation::phraseEnd &&
                              (hasPhrases || c < firstOfEastAsia || isKatakana(c) || !engine::LettersOf(c).empty());
        const bool isInWord = isLetter || (c == ' ' && IsBetweenThousands(text, i));
        width = isInWord ? width + GetWidth(c, size) : 0;
        widest = std::max(widest, width);
    }
    return widest;
}

// At which the longest word still fits a line. One that would make all of the text tiny is broken instead, and a phrase
// sooner, such as one with a long name, or a sentence of Thai.
float UIFont::SizeOfWholeWords(std::u16string_view text, float areaWidth, float limit) {
    const auto isThai = [](char16_t c) { return c >= 0x0E00 && c < 0x0E80; };
    const bool hasPhrases = text.contains(foundation::phraseEnd) || std::ranges::any_of(text, isThai);
    const float mostShrinking = hasPhrases ? 0.8f : 0.5f;
    // Measures at 100 or less and scales in proportion, with 1 % to spare. If "プレイヤー" is 100 wide
    // at a limit of 40, an area of 90 gives 35.6. An area of 30 would give 11.9, less than half
    // the limit: then the limit stays and the word gets broken.
    const float size = std::min(limit, 100.f), widest = WidestWord(text, size);
    const float whole = widest > 0 ? size * areaWidth / widest * 0.99f : limit;
    return whole >= limit * mostShrinking ? std::min(whole, limit) : limit;
}

static bool EndsLine(char16_t c) { return c == u'\n' || c == foundation::wrap; }
static auto CountBreaks(std::u16string_view broken) { return std::ranges::count_if(broken, EndsLine); }

// How long the shortest line is, as a part of the longest.
static float Evenness(UIFont& font, std::u16string_view broken, float size) {
    float shortest = std::numeric_limits<float>::max(), longest = 0, width = 0;
    // The step past the end closes the last line. Lines of 10 and 18 give 0.56.
    for (size_t i = 0; i <= broken.size(); ++i) {
        if (i < broken.size() && !EndsLine(broken[i])) {
            width += font.GetWidth(broken[i], size);
            continue;
        }
        shortest = std::min(shortest, width);
        longest = std::max(longest, std::exchange(width, 0.f));
    }
    return longest > 0 ? shortest / longest : 1;
}

// In no more lines than it needs, and none of them with a single word or sign: at the narrowest width that does it.
std::u16string UIFont::BreakEvenly(std::u16string_view text, float areaWidth, float size) {
    constexpr int steps = 6;
    std::u16string broken = BreakLines(text, areaWidth, size);
    const auto breaks = CountBreaks(broken);
    if (breaks == 0) return broken;
    // Halves the range between too narrow and wide enough, and leaves room for the widest word.
    // "abcd abcd abcd ab" with letters 20 wide in 290 at first leaves "ab" alone. 217.5 and 181.25
    // still do with two lines and 163 does not, so each line gets two words.
    float tooNarrow = std::max(WidestWord(text, size) * 1.01f, areaWidth / 2), wideEnough = areaWidth;
    for (int step = 0; step < steps && tooNarrow < wideEnough; ++step) {
        const float width = (tooNarrow + wideEnough) / 2;
        std::u16string narrower = BreakLines(text, width, size);
        const bool isEnough = CountBreaks(narrower) <= breaks;
        (isEnough ? wideEnough : tooNarrow) = width;
        if (isEnough) broken = std::move(narrower);
    }
    return BreakAtSentences(text, areaWidth, size, std::move(broken));
}

// A few lines rather end with a sentence, or else one of two at a comma, if that leaves none of them short.
std::u16string UIFont::BreakAtSentences(std::u16string_view text, float areaWidth, float size, std::u16string evenly) {
    constexpr std::u16string_view sentenceEnds = u".!?。！？", clauseEnds = u",:;、：";
    constexpr int mostSentences = 8;  // more take too long to try: "! ! ! ! ! ! !"
    const auto endsSentence = [&](char16_t c) { return sentenceEnds.contains(c); };
    const auto breaks = CountBreaks(evenly);
    // Each split breaks both parts again, and these look for splits of their own, so longer texts
    // keep their even lines.
    if (breaks > 3 || std::ranges::count_if(text, endsSentence) > mostSentences) return evenly;
    constexpr float least = 0.5f;
    float evenness = least;
    constexpr std::u16string_view blanks{u" \u200B"};  // the latter is a phrase's end
    for (auto ends : {sentenceEnds, clauseEnds}) {
        for (size_t blank = text.find_first_of(blanks, 1); blank != text.npos;
             blank = text.find_first_of(blanks, blank + 1)) {
            const auto before = text.substr(0, blank), after = text.substr(blank + 1);
            // A '\r' may stand between the sign and the phrase's end, and is passed over.
            const size_t last = before.find_last_not_of(u'\r');
            if (last == text.npos || !ends.contains(text[last])) continue;
            // Counts the line ends within both parts and the one between them. A split that would
            // take more lines than the even text is dropped.
            const auto needed =
                CountBreaks(BreakLines(before, areaWidth, size)) + 1 + CountBreaks(BreakLines(after, areaWidth, size));
            if (needed != breaks) continue;
            std::u16string parted =
                BreakEvenly(before, areaWidth, size) + foundation::wrap + BreakEvenly(after, areaWidth, size);
            const float itsEvenness = Evenness(*this, parted, size);
            // Since evenness starts at 0.5, a split whose shortest line is half the longest or
            // less never wins. Of equally even ones the first stays.
            if (itsEvenness <= evenness) continue;
            evenness = itsEvenness;
            evenly = std::move(parted);
        }
        // Commas get their turn only with two lines, and only if no sentence's end served.
        if (evenness > least || breaks > 1) break;
    }
    return evenly;
}

// "23:11:43" as "23:04:04", if these are the widest digits that may follow a colon.
static std::u16string WithWidestSeconds(UIFont& font, std::u16string text, float size) {
    const auto isDigit = [](char16_t c) { return c >= '0' && c <= '9'; };
    const auto widest = [&](std::u16string_view digits) {
        return *std::ranges::max_element(digits, {}, [&](char16_t c) { return font.GetWidth(c, size); });
    };
    // Takes each colon with a digit before and two behind it, so the minutes change as well as the
    // seconds.
    for (size_t i = 1; i + 2 < text.size(); ++i) {
        if (text[i] != ':' || !isDigit(text[i - 1]) || !isDigit(text[i + 1]) || !isDigit(text[i + 2])) continue;
        text[i + 1] = widest(u"012345");
        text[i + 2] = widest(u"0123456789");
    }
    return text;
}

// The size only goes down from the limit. Wrapped text is searched for a size, because its lines
// change with it. A single line needs one measurement: 200 wide at size 40 in an area of 100 gives
// 20.
FittedText UIFont::FitText(std::u16string text, const PrintOptions& options, float maxSize, bool wordWrap) {
    text = JoinSigns(text);
    float limit = maxSize > 0 ? maxSize : MAX_FONT_SIZE;
    if (wordWrap) limit = SizeOfWholeWords(text, options.area.x, limit);
    float size = std::min(limit, options.area.y);
    if (options.area.x <= 0 || options.area.y <= 0) return {std::move(text), 0};
    // The area is rounded up and the extent down, so that a fraction of a unit does not shrink the
    // text.
    const Vec2 area = glm::ceil(options.area);
    auto overshoot = [&](const std::u16string& fitted, float at) {
        return glm::floor(Print(fitted, at, options, nullptr)) / area;
    };

    std::u16string fitted = wordWrap ? text : foundation::InDrawnOrder(text);
    if (wordWrap) {
        float best = 0, previous = 0;
        Vec2 ratio{0, 0};
        // Each change of size is half the one before: 100 fails, 50 fits, 75 is next, then 12.5 up
        // or down. It ends early once both sides are filled to 95 % or the limit itself fits.
        for (int attempt = 0; attempt < 10; ++attempt) {
            fitted = WordWrapText(text, options.area.x, size);
            ratio = overshoot(fitted, size);
            const float step = std::abs(size - previous);
            previous = size;
            if (ratio.x <= 1 && ratio.y <= 1) {
                best = std::max(best, size);
                if ((ratio.x >= 0.95f && ratio.y >= 0.95f) || best >= limit) break;
                size += step / 2;
            } else {
                size -= step / 2;
            }
        }
        if (best == 0) return {std::move(fitted), size / std::max({ratio.x, ratio.y, 1.f})};
        size = best;
        // Starts again from text, because fitted has lost its phrase marks and is in the order of
        // drawing.
        fitted = foundation::InDrawnOrder(BreakEvenly(text, options.area.x, size));
    }
    // A clock is measured with its widest digits but returned with its own. Dividing by 1 or more
    // never enlarges.
    const Vec2 ratio = overshoot(wordWrap ? fitted : WithWidestSeconds(*this, fitted, size), size);
    return {std::move(fitted), size / std::max({ratio.x, ratio.y, 1.f})};
}

}  // namespace ui
