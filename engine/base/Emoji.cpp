/*
 * Finds the emoji in a UTF-16 text that take several signs and swaps each for one character of a
 * private plane. The text is first split into whole signs with the place where each starts, then
 * CountSigns tells how many of them form the next emoji. Groups of two or more go to one table
 * that lasts until the program ends; joining and looking up share it, so a joined character leads
 * back to its signs.
 */
#include "engine/base/Emoji.h"

#include "engine/base/JoinedSigns.h"
#include "engine/base/Text.h"

namespace engine {

namespace {

constexpr char32_t joiner = 0x200D, asPicture = 0xFE0F, keyCap = 0x20E3;

bool IsBetween(char32_t code, char32_t from, char32_t to) { return code >= from && code <= to; }
bool IsOfFlag(char32_t code) { return IsBetween(code, 0x1F1E6, 0x1F1FF); }
bool IsEmoji(char32_t code) {
    constexpr std::u32string_view others = U"©®‼⁉™ℹ〰〽㊗㊙";
    return IsBetween(code, 0x2190, 0x2BFF) || IsBetween(code, 0x1F000, 0x1FAFF) || others.contains(code);
}
bool IsAddition(char32_t code) {  // a skin's colour, or one of the letters that name a region's flag
    return code == asPicture || IsBetween(code, 0x1F3FB, 0x1F3FF) || IsBetween(code, 0xE0020, 0xE007F);
}

// Of that with which the text begins: 1 if it is no emoji of several.
size_t CountSigns(std::u32string_view text) {
    // Past the end this gives 0, which matches none of the checks below. The text itself must not
    // be empty, as its first sign is read directly.
    const auto at = [&](size_t i) { return i < text.size() ? text[i] : 0; };
    if (std::u32string_view(U"0123456789#*").contains(text[0])) {
        const size_t end = at(1) == asPicture ? 2 : 1;
        return at(end) == keyCap ? end + 1 : 1;
    }
    if (IsOfFlag(text[0])) return IsOfFlag(at(1)) ? 2 : 1;
    if (!IsEmoji(text[0])) return 1;
    // Each round takes one emoji with its additions and goes on only if a joiner and another emoji
    // follow. Emoji, joiner, emoji gives 1, then 3; a joiner with no emoji behind it stays outside
    // the group.
    for (size_t count = 1;; count += 2) {
        while (IsAddition(at(count))) ++count;
        if (at(count) != joiner || !IsEmoji(at(count + 1))) return count;
    }
}

struct Signs {
    std::u32string codes;
    std::vector<size_t> starts;  // of each in the text, and the text's end
};
Signs SplitSigns(std::u16string_view text) {
    Signs signs;
    for (size_t i = 0; i < text.size(); ++i) {
        const char32_t sign = CharacterAt(text, i);
        // Such a unit adds no sign. It still belongs to the sign before it, whose stretch lasts
        // until the next start.
        if (sign == 0 && text[i] != 0) continue;
        signs.codes += sign;
        signs.starts.push_back(i);
    }
    signs.starts.push_back(text.size());
    return signs;
}

JoinedSigns& Known() {
    static JoinedSigns known(0x100000, 0x10FFFD);
    return known;
}

}  // namespace

std::u16string JoinEmoji(std::u16string_view text) {
    const auto mayJoin = [](char16_t unit) {
        return unit == joiner || unit == asPicture || unit == keyCap || (unit >= 0xD800 && unit < 0xE000);
    };
    // Each group of several signs contains at least one of these units, so a text without them
    // needs no splitting.
    if (std::ranges::none_of(text, mayJoin)) return std::u16string(text);
    const auto [signs, starts] = SplitSigns(text);
    std::u16string joined;
    for (size_t i = 0, count; i < signs.size(); i += count) {
        count = CountSigns(std::u32string_view(signs).substr(i));
        const auto emoji = count > 1 ? Known().Join(signs.substr(i, count)) : std::nullopt;
        if (!emoji) {
            joined += text.substr(starts[i], starts[i + count] - starts[i]);
            continue;
        }
        // Written as a UTF-16 pair: 0x100001 leaves 0xF0001, which gives 0xDBC0 and 0xDC01.
        const char32_t offset = *emoji - 0x10000;
        joined += {static_cast<char16_t>(0xD800 + (offset >> 10)), static_cast<char16_t>(0xDC00 + (offset & 0x3FF))};
    }
    return joined;
}

size_t CountLastSigns(std::u16string_view text) {
    const std::u32string signs = SplitSigns(text).codes;
    size_t count = 0;
    for (size_t i = 0; i < signs.size(); i += count) count = CountSigns(std::u32string_view(signs).substr(i));
    return count;
}

std::u32string_view SignsOf(char32_t joined) { return Known().SignsOf(joined); }

}  // namespace engine
