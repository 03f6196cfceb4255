/*
 * Reads marked-up text and finds good line breaks for it. CutAtTags yields the pieces from which
 * GetSplitText builds lines of runs and GetSplitTextWithSizes builds sized characters, each with
 * its own stack of open tags. WrapRichText takes such characters, scales copies of them and lets a
 * fresh RichTextWrapper lay out each copy. The wrapper works on the tokens of SplitIntoTokens,
 * breaks lines greedily and scores the outcome; the text with the best score is returned, tags
 * included.
 */
#include "game/views/RichText.h"

#include "engine/base/Text.h"
#include "game/foundation/LineEnds.h"

namespace views {

namespace {

// Both views point into the text that was cut, so pieces must not outlive it.
struct Piece {
    enum class Kind { Text, Newline, Open, Close } kind;
    std::string_view text;  // of a tag, its name
    std::string_view whole;
};

// Letters of any script are in a name; punctuation, signs and emoji are not.
bool BeginsSign(std::string_view text) {
    return std::ranges::any_of(std::array{"\xC2", "\xE2", "\xE3\x80", "\xEF\xB8", "\xF0\x9F"},
                               [&](const char* start) { return text.starts_with(start); });
}

// Cuts before and after every tag and line break.
std::vector<Piece> CutAtTags(std::string_view text) {
    auto isWord = [&](size_t at) {
        const char c = text[at];
        // Asked byte by byte: the later bytes of a UTF-8 letter match no start in BeginsSign, so a
        // letter that passes at its first byte passes as a whole. The cast is needed because
        // isalnum is undefined for negative values.
        return c == '_' || std::isalnum(static_cast<unsigned char>(c)) || (c < 0 && !BeginsSign(text.substr(at)));
    };
    std::vector<Piece> pieces;
    size_t start = 0;
    // First emits the plain text left since the last cut, then the piece itself. With from equal
    // to end only the plain text is added, which is how the last call flushes the rest.
    auto add = [&](Piece::Kind kind, size_t from, size_t end, std::string_view name) {
        if (from > start) pieces.push_back({Piece::Kind::Text, text.substr(start, from - start), {}});
        if (from > start) pieces.back().whole = pieces.back().text;
        if (end > from) pieces.push_back({kind, name, text.substr(from, end - from)});
        start = end;
    };
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '\n') {
            add(Piece::Kind::Newline, i, i + 1, {});
        } else if (text[i] == '<') {
            const bool closes = i + 1 < text.size() && text[i + 1] == '/';
            const size_t name = i + 1 + closes;
            size_t end = name;
            while (end < text.size() && isWord(end)) ++end;
            // What is no tag stays uncut, as start does not move, and the search goes on right
            // behind the bracket: "<a<b>" gives the text "<a" and then the tag b.
            if (end == name || end >= text.size() || text[end] != '>') continue;
            add(closes ? Piece::Kind::Close : Piece::Kind::Open, i, end + 1, text.substr(name, end - name));
            i = end;
        }
    }
    add(Piece::Kind::Text, text.size(), text.size(), {});
    return pieces;
}

}  // namespace

SplitText GetSplitText(std::string_view text, bool* hasErrors) {
    SplitText lines(1);
    std::vector<std::string> tags;
    bool isWrong = false;
    for (const Piece& piece : CutAtTags(text)) {
        switch (piece.kind) {
            case Piece::Kind::Newline:
                // "a\n\nb" becomes three lines, the middle one with a single empty run that
                // carries the tags open there.
                if (lines.back().empty()) lines.back().push_back({"", tags});
                lines.emplace_back();
                break;
            case Piece::Kind::Open:
                tags.emplace_back(piece.text);
                break;
            case Piece::Kind::Close:
                // Only the innermost tag can be closed. In "<a><b>x</a>" the closing one is
                // dropped and reported, and both tags stay open for what follows.
                if (!tags.empty() && tags.back() == piece.text)
                    tags.pop_back();
                else
                    isWrong = true;
                break;
            case Piece::Kind::Text:
                lines.back().push_back({std::string(piece.text), tags});
        }
    }
    if (hasErrors) *hasErrors = isWrong || !tags.empty();
    return lines;
}

std::vector<CharacterWithSize> GetSplitTextWithSizes(std::string_view text,
                                                     const std::function<float(const std::string& tag)>& sizeOf) {
    std::vector<CharacterWithSize> characters;
    std::vector<std::string> tags;
    for (const Piece& piece : CutAtTags(text)) {
        if (piece.kind == Piece::Kind::Open) tags.emplace_back(piece.text);
        if (piece.kind == Piece::Kind::Close) {  // also one that is not the innermost
            auto open = std::ranges::find(tags.rbegin(), tags.rend(), piece.text);
            // A reverse iterator's base is one element further on, hence the step before erasing.
            // After "<a><b>x</a>" the tag b is still open and goes on giving the size.
            if (open != tags.rend()) tags.erase(std::next(open).base());
        }
        // Read after the stack has changed, so an opening tag has its own size already and a
        // closing one has the size outside it.
        const float size = sizeOf(tags.empty() ? std::string() : tags.back());
        // Takes the piece with its brackets, so the characters together are the whole text again.
        // They are UTF-16 units: an emoji beyond the basic plane takes two entries.
        for (char16_t unit : engine::ToUtf16(piece.whole)) characters.push_back({unit, size});
    }
    return characters;
}

std::vector<TokenWithSize> SplitIntoTokens(const std::vector<CharacterWithSize>& characters, ui::UIFont& font) {
    using Kind = TokenWithSize::Kind;
    std::vector<TokenWithSize> tokens;
    auto findEnd = [&](size_t from, char16_t closing) {
        while (from < characters.size() && characters[from].Character != closing) ++from;
        return from;
    };
    // Nothing closes behind the last bracket of its kind, so a text full of opening ones is not searched again and
    // again.
    bool hasMoreTags = true, hasMorePictures = true;
    // Goes on from the last token's end, so each pass must add exactly one token. That way the
    // tokens cover all characters without gap or overlap, and the wrapper can copy the text from
    // them.
    for (size_t i = 0; i < characters.size(); i = tokens.back().EndIndex + 1) {
        const auto [c, size] = characters[i];
        if (c == u'<' && hasMoreTags) {
            const size_t end = findEnd(i, u'>');
            hasMoreTags = end < characters.size();
            if (hasMoreTags) {
                tokens.push_back({Kind::Tag, i, end, 0, characters[end].Size});
                continue;
            }
        }
        if (c == u'[' && hasMorePictures) {
            const size_t end = findEnd(i, u']');
            hasMorePictures = end < characters.size();
            std::u16string code;
            // The limit keeps brackets that lie far apart from being copied over and over. The
            // code then stays empty, and unless the font turns it into a single unit, the bracket
            // is treated as an ordinary character.
            if (hasMorePictures && end - i < 100)
                for (size_t k = i; k <= end; ++k) code += characters[k].Character;
            const std::u16string symbol = font.ConvertSpriteEncodingToUnicode(engine::ToUtf8(code));
            if (symbol.size() == 1) {
                tokens.push_back({Kind::Tag, i, end, font.GetWidth(symbol[0], size), size});
                continue;
            }
        }
        // A phrase end counts as a space, so a line can break there and the newline takes its
        // place.
        const bool isSpace = c == u' ' || c == foundation::phraseEnd;
        const Kind kind = c == u'\n' ? Kind::Newline : isSpace ? Kind::Space : c == u'-' ? Kind::Dash : Kind::Character;
        const bool isFlat = c == u'\n' || c == u'\r' || c == u'\x3';
        const float width = isFlat ? 0 : font.GetWidth(c, size);
        // One infinite or undefined width would spoil the cursor for the rest of the line, so it
        // counts as zero.
        tokens.push_back({kind, i, i, std::isfinite(width) ? width : 0, size});
    }
    return tokens;
}

namespace {

// Good for one Wrap, which moves the result out and leaves the counters used. It keeps a reference
// to the characters, so they have to outlive it.
class RichTextWrapper {
public:
    RichTextWrapper(const std::vector<CharacterWithSize>& characters, Vec2 area, ui::UIFont& font)
        : characters(characters), area(area), tokens(SplitIntoTokens(characters, font)) {}

    struct Result {
        std::u16string text;
        float score = std::numeric_limits<float>::lowest();  // of a text that overflows
    };

    Result Wrap() {
        for (size_t i = 0; i < tokens.size(); ++i) {
            const TokenWithSize& token = tokens[i];
            if (token.kind == Kind::Newline) {
                lineHeight = std::max(lineHeight, token.Height);
                totalHeight += lineHeight;
                result.text += u'\n';
                StartLine();
            } else {
                // The very first token is never broken before, however wide it is; that would only
                // put an empty line on top.
                const bool isTooWide = cursor + token.Width > area.x && !result.text.empty();
                if (token.kind == Kind::Dash) lastDash = {i, result.text.size()};
                // Noted before the token is applied, so the unit is the index at which its
                // character will stand in the result.
                if (token.kind == Kind::Space) lastSpace = {i, result.text.size()};
                if (isTooWide)
                    Break(i);
                else
                    Apply(token);
            }
        }
        const float ratio = (totalHeight + lineHeight) / area.y;
        // Height counts by its cube against the lines: one line that fills half the area scores -1
        // / 0.125 = -8, two lines that fill 0.9 of it score about -2.7 and win.
        if (ratio <= 1) result.score = -lines / (ratio * ratio * ratio);
        return std::move(result);
    }

private:
    using Kind = TokenWithSize::Kind;
    struct Place {
        size_t token, unit;  // where it stands in the result
    };

    void Apply(const TokenWithSize& token) {
        cursor += token.Width;
        lineHeight = std::max(lineHeight, token.Height);
        for (size_t i = token.StartIndex; i <= token.EndIndex; ++i) result.text += characters[i].Character;
    }

    void StartLine() {
        cursor = 0;
        lastSpace = lastDash = std::nullopt;
    }

    void Break(size_t index) {
        const TokenWithSize& token = tokens[index];
        auto widthAfter = [&](const Place& place) {
            float width = 0;
            for (size_t i = place.token + 1; i < index; ++i) width += tokens[i].Width;
            return width;
        };
        // The order is the preference: the space that no longer fits, the last space of the line,
        // behind its last dash, and only then right before the token. With a width of 5 and
        // letters of 1, "ab cdef" overflows at e; the space becomes the newline, c and d make the
        // cursor 2, and e makes it 3.
        if (token.kind == Kind::Space) {
            result.text += u'\n';
            cursor = 0;
        } else if (lastSpace) {
            result.text[lastSpace->unit] = u'\n';
            cursor = widthAfter(*lastSpace);
            Apply(token);
        } else if (token.kind == Kind::Dash || !lastDash) {
            result.text += u'\n';
            cursor = 0;
            Apply(token);
        } else {
            result.text.insert(lastDash->unit + 1, 1, u'\n');
            cursor = widthAfter(*lastDash);
            Apply(token);
        }
        totalHeight += lineHeight;
        lineHeight = 0;
        // Both places lie before the new break. If they were kept, the next overflow would break a
        // finished line again.
        lastSpace = lastDash = std::nullopt;
        ++lines;
    }

    const std::vector<CharacterWithSize>& characters;
    const Vec2 area;
    const std::vector<TokenWithSize> tokens;
    Result result;
    float cursor = 0, lineHeight = 0, totalHeight = 0;
    int lines = 1;  // without those that the text itself begins
    std::optional<Place> lastSpace, lastDash;
};

}  // namespace

std::string WrapRichText(const std::vector<CharacterWithSize>& characters, Vec2 area, ui::UIFont& font) {
    constexpr int scales = 40;
    auto wrapAt = [&](float scale) {
        auto scaled = characters;
        for (auto& character : scaled) character.Size *= scale;
        return RichTextWrapper(scaled, area, font).Wrap();
    };
    // The full size comes first and is replaced only by a strictly better score. If the text
    // overflows at every scale, the breaks found at full size are returned.
    auto best = wrapAt(1);
    for (int i = 1; i < scales; ++i) {
        auto candidate = wrapAt(static_cast<float>(i) / scales);
        if (candidate.score > best.score) best = std::move(candidate);
    }
    return engine::ToUtf8(best.text);
}

}  // namespace views
