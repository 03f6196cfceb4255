#include "game/foundation/RightToLeft.h"

#include <fribidi/fribidi.h>

#include "engine/base/Text.h"

namespace foundation {

static bool IsFromTheRight(char16_t unit) {
    return (unit >= 0x0590 && unit < 0x0900) || (unit >= 0xFB1D && unit < 0xFE00) || (unit >= 0xFE70 && unit < 0xFEFF);
}

static std::vector<FriBidiChar> SignsOf(std::u16string_view text) {
    const std::string bytes = engine::ToUtf8(text);
    std::vector<FriBidiChar> signs(bytes.size() + 1);
    signs.resize(fribidi_charset_to_unicode(FRIBIDI_CHAR_SET_UTF8, bytes.data(),
                                            static_cast<FriBidiStrIndex>(bytes.size()), signs.data()));
    return signs;
}

// The direction is found out with the first letter.
static std::u16string DrawnLine(std::u16string_view line, FriBidiParType& direction) {
    std::u16string letters(line);
    std::erase_if(
        letters, [](char16_t unit) { return IsFromTheRight(unit) && fribidi_get_bidi_type(unit) == FRIBIDI_TYPE_NSM; });
    // Emoji of several signs are characters of a private plane, which would count as letters from the left.
    constexpr FriBidiChar privatePlane = 0x100000, plainEmoji = 0x1F600;
    const auto written = SignsOf(letters);
    auto ordered = written, drawn = written;
    std::ranges::replace_if(ordered, [](FriBidiChar sign) { return sign >= privatePlane; }, plainEmoji);
    std::vector<FriBidiStrIndex> origins(written.size());
    if (!fribidi_log2vis(ordered.data(), static_cast<FriBidiStrIndex>(ordered.size()), &direction, drawn.data(),
                         nullptr, origins.data(), nullptr))
        return letters;
    for (size_t i = 0; i < drawn.size(); ++i)
        if (drawn[i] == plainEmoji) drawn[i] = written[origins[i]];
    std::erase(drawn, FRIBIDI_CHAR_FILL);  // where two letters have become one
    std::erase(drawn, fromTheLeft);
    std::string text(drawn.size() * 4 + 1, 0);
    text.resize(fribidi_unicode_to_charset(FRIBIDI_CHAR_SET_UTF8, drawn.data(),
                                           static_cast<FriBidiStrIndex>(drawn.size()), text.data()));
    return engine::ToUtf16(text);
}

bool ReadsFromTheRight(std::u16string_view paragraph) {
    const auto signs = SignsOf(paragraph);
    std::vector<FriBidiCharType> types(signs.size());
    fribidi_get_bidi_types(signs.data(), static_cast<FriBidiStrIndex>(signs.size()), types.data());
    return fribidi_get_par_direction(types.data(), static_cast<FriBidiStrIndex>(types.size())) == FRIBIDI_PAR_RTL;
}

std::u16string InDrawnOrder(std::u16string_view text) {
    std::u16string drawn;
    if (std::ranges::none_of(text, IsFromTheRight)) {
        drawn = text;
        std::ranges::replace(drawn, wrap, u'\n');
        return drawn;
    }
    FriBidiParType direction = FRIBIDI_PAR_ON;
    for (size_t start = 0, end; start <= text.size(); start = end + 1) {
        end = std::min(text.find_first_of(std::u16string{u'\n', wrap}, start), text.size());
        if (start > 0) drawn += u'\n';
        drawn += DrawnLine(text.substr(start, end - start), direction);
        if (end < text.size() && text[end] == u'\n') direction = FRIBIDI_PAR_ON;
    }
    return drawn;
}

}  // namespace foundation
