/*
 * Replaces a letter and its marks by one character of a private area. JoinLetters cuts the text
 * into groups with LengthOfGroup and asks the one JoinedSigns table for a character for each group
 * longer than one unit. LettersOf asks the same table for the way back.
 */
#include "engine/base/LetterGroups.h"

#include "engine/base/JoinedSigns.h"
#include "engine/base/Unicode.h"

namespace engine {

namespace {

constexpr char16_t first = 0xEA00, last = 0xF8FF;
constexpr size_t longest = 8;

bool IsOfIndia(char16_t unit) { return unit >= 0x0900 && unit < 0x0D80; }
bool IsOfThailand(char16_t unit) { return unit >= 0x0E00 && unit < 0x0F00; }  // or Laos
bool IsMark(char16_t unit) {
    if (unit < 0x0300) return false;
    if (unit == u'ำ' || unit == u'ຳ') return true;  // half of it stands above the letter
    return (unit < 0x0370 || IsOfIndia(unit) || IsOfThailand(unit)) && IsCombining(unit);
}
bool JoinsNext(char16_t unit) { return IsOfIndia(unit) && (unit & 0x7F) == 0x4D; }  // the virama of each script
bool IsJoiner(char16_t unit) { return unit == 0x200C || unit == 0x200D; }

size_t LengthOfGroup(std::u16string_view text) {
    // Control characters, spaces, marks without a letter, surrogate halves and characters already
    // in the private area stand alone. The text must not be empty.
    if (text[0] <= ' ' || IsMark(text[0]) || (text[0] >= 0xD800 && text[0] <= last)) return 1;
    bool joins = false;
    size_t length = 1;
    for (; length < std::min(text.size(), longest); ++length) {
        const char16_t unit = text[length];
        // After a virama the next Indic letter belongs to the group too: U+0915 U+094D U+0937
        // gives length 3, as the virama sets joins and the last letter clears it.
        if (!IsMark(unit) && !(joins && (IsJoiner(unit) || IsOfIndia(unit)))) break;
        joins = JoinsNext(unit) || (joins && IsJoiner(unit));
    }
    return length;
}

JoinedSigns& Known() {
    static JoinedSigns known(first, last);
    return known;
}

}  // namespace

std::u16string JoinLetters(std::u16string_view text) {
    if (std::ranges::none_of(text, IsMark)) return std::u16string(text);
    std::u16string joined;
    for (size_t length; !text.empty(); text.remove_prefix(length)) {
        length = LengthOfGroup(text);
        const auto letters = text.substr(0, length);
        const auto group = length > 1 ? Known().Join({letters.begin(), letters.end()}) : std::nullopt;
        joined += group ? std::u16string(1, static_cast<char16_t>(*group)) : std::u16string(letters);
    }
    return joined;
}

std::u32string_view LettersOf(char32_t joined) { return Known().SignsOf(joined); }

}  // namespace engine
