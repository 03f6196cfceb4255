/*
 * Converts between UTF-8 and UTF-16 and cuts UTF-8 between characters. Both converters decode one
 * code point at a time, put U+FFFD where a sequence is broken, and carry on behind it. The cutting
 * functions do not decode: they only look for bytes that begin a character.
 */
#include "engine/base/Text.h"

namespace engine {

std::u16string ToUtf16(std::string_view text) {
    std::u16string result;
    result.reserve(text.size());
    for (size_t i = 0; i < text.size();) {
        const auto first = static_cast<unsigned char>(text[i++]);
        // How many bytes follow the first; -1 stands for 0x80 to 0xC1, which cannot begin a
        // character.
        const int more = first < 0x80                    ? 0
                         : first >= 0xF0 && first < 0xF5 ? 3
                         : first >= 0xE0                 ? 2
                         : first >= 0xC2                 ? 1
                                                         : -1;
        // Keeps the payload bits of the first byte: for C3 A9 that is C3 & 1F = 3, and the loop
        // makes 3 << 6 | 29 = E9, which is é.
        char32_t code = more <= 0 ? first : first & (0x3F >> more);
        bool isBroken = more < 0 || first >= 0xF5;
        for (int k = 0; k < more && !isBroken; ++k) {
            // A byte that does not continue the character is left unread, so that it is taken as
            // the next first byte.
            isBroken = i >= text.size() || (static_cast<unsigned char>(text[i]) & 0xC0) != 0x80;
            if (!isBroken) code = code << 6 | (static_cast<unsigned char>(text[i++]) & 0x3F);
        }
        if (isBroken || (code >= 0xD800 && code < 0xE000)) code = 0xFFFD;
        if (code < 0x10000) {
            result += static_cast<char16_t>(code);
        } else {
            // U+1F353 less 0x10000 is 0xF353: its upper bits 0x3C give 0xD83C, its lower ten 0x353
            // give 0xDF53.
            result += static_cast<char16_t>(0xD800 + ((code - 0x10000) >> 10));
            result += static_cast<char16_t>(0xDC00 + ((code - 0x10000) & 0x3FF));
        }
    }
    return result;
}

std::string ToUtf8(std::u16string_view text) {
    std::string result;
    for (size_t i = 0; i < text.size(); ++i) {
        char32_t code = text[i];
        if (code >= 0xD800 && code < 0xDC00 && i + 1 < text.size() && text[i + 1] >= 0xDC00 && text[i + 1] < 0xE000) {
            code = 0x10000 + ((code - 0xD800) << 10) + (text[++i] - 0xDC00);
        } else if (code >= 0xD800 && code < 0xE000) {
            code = 0xFFFD;
        }
        if (code < 0x80) {
            result += static_cast<char>(code);
        } else {
            const int more = code < 0x800 ? 1 : code < 0x10000 ? 2 : 3;
            static constexpr int marks[] = {0, 0xC0, 0xE0, 0xF0};
            result += static_cast<char>(marks[more] | code >> (6 * more));
            for (int k = more - 1; k >= 0; --k) result += static_cast<char>(0x80 | (code >> (6 * k) & 0x3F));
        }
    }
    return result;
}

char32_t CharacterAt(std::u16string_view text, size_t index) {
    auto isHalf = [&](size_t at, char16_t first) {
        return at < text.size() && text[at] >= first && text[at] < first + 0x400;
    };
    // The index must lie within the text. A half without its partner is returned as it is.
    if (isHalf(index, 0xD800) && isHalf(index + 1, 0xDC00))
        return 0x10000 + ((text[index] - 0xD800) << 10) + (text[index + 1] - 0xDC00);
    return isHalf(index, 0xDC00) && index > 0 && isHalf(index - 1, 0xD800) ? 0 : text[index];
}

namespace {
bool BeginsCharacter(char unit) { return (unit & 0xC0) != 0x80; }
}  // namespace

std::string FirstCharacters(std::string_view text, int count) {
    constexpr size_t mostBytes = 4;  // of one: what only goes on and never begins is rubbish
    text = text.substr(0, mostBytes * static_cast<size_t>(std::max(count, 0)));
    size_t end = 0;
    // Only bytes that begin a character use up the count, so those that go on stay with theirs.
    for (; end < text.size(); ++end)
        if (BeginsCharacter(text[end]) && count-- <= 0) break;
    return std::string(text.substr(0, end));
}

void RemoveLastCharacter(std::string& text) {
    while (!text.empty() && !BeginsCharacter(text.back())) text.pop_back();
    if (!text.empty()) text.pop_back();
}

}  // namespace engine
