#include "game/foundation/RightToLeft.h"

#include <fribidi/fribidi.h>

#include "engine/base/Text.h"

namespace foundation {

static bool IsFromTheRight(char16_t unit) {
    return (unit >= 0x0590 && unit < 0x0900) || (unit >= 0xFB1D && unit < 0xFE00) || (unit >= 0xFE70 && unit < 0xFEFF);
}

// The direction is found out with the first letter.
static std::u16string DrawnLine(std::u16string_view line, FriBidiParType& direction) {
    std::u16string letters(line);
    std::erase_if(
        letters, [](char16_t unit) { return IsFromTheRight(unit) && fribidi_get_bidi_type(unit) == FRIBIDI_TYPE_NSM; });
    std::string text = engine::ToUtf8(letters);
    std::vector<FriBidiChar> written(text.size() + 1), drawn(written.size());
    const auto count = fribidi_charset_to_unicode(FRIBIDI_CHAR_SET_UTF8, text.data(),
                                                  static_cast<FriBidiStrIndex>(text.size()), written.data());
    if (!fribidi_log2vis(written.data(), count, &direction, drawn.data(), nullptr, nullptr, nullptr)) return letters;
    drawn.resize(count);
    std::erase(drawn, FRIBIDI_CHAR_FILL);  // where two letters have become one
    std::erase(drawn, fromTheLeft);
    text.resize(drawn.size() * 4 + 1);
    text.resize(fribidi_unicode_to_charset(FRIBIDI_CHAR_SET_UTF8, drawn.data(),
                                           static_cast<FriBidiStrIndex>(drawn.size()), text.data()));
    return engine::ToUtf16(text);
}

bool ReadsFromTheRight(std::u16string_view paragraph) {
    std::vector<FriBidiCharType> types;
    for (char16_t letter : paragraph) types.push_back(fribidi_get_bidi_type(letter));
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
