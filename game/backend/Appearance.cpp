#include "game/backend/Appearance.h"

#include "engine/base/Text.h"

namespace backend {

using Signs = std::initializer_list<std::pair<char32_t, char32_t>>;  // from the first to the last

static bool IsIn(char32_t sign, Signs signs) {
    return std::ranges::any_of(signs, [&](auto& some) { return sign >= some.first && sign <= some.second; });
}

// Names may have them: emojis are joined by some, and words of several scripts.
static bool HasNoLook(char32_t sign) {
    return IsIn(sign, {{0, 0x1F},
                       {0x7F, 0x9F},
                       {0xAD, 0xAD},
                       {0x34F, 0x34F},
                       {0x61C, 0x61C},
                       {0x17B4, 0x17B5},
                       {0x180B, 0x180F},
                       {0x200B, 0x200F},
                       {0x202A, 0x202E},
                       {0x2060, 0x206F},
                       {0xFE00, 0xFE0F},
                       {0xFEFF, 0xFEFF},
                       {0xFFF0, 0xFFFB},
                       {0xE0000, 0xE0FFF}});
}

static bool IsBlank(char32_t sign) {
    return IsIn(sign, {{' ', ' '},
                       {0xA0, 0xA0},
                       {0x115F, 0x1160},
                       {0x1680, 0x1680},
                       {0x2000, 0x200A},
                       {0x2028, 0x2029},
                       {0x202F, 0x202F},
                       {0x205F, 0x205F},
                       {0x2800, 0x2800},
                       {0x3000, 0x3000},
                       {0x3164, 0x3164},
                       {0xFFA0, 0xFFA0}});
}

static std::u32string SignsOf(std::string_view name) {
    const std::u16string text = engine::ToUtf16(name);
    std::u32string signs;
    for (size_t i = 0; i < text.size(); ++i)
        if (const char32_t sign = engine::CharacterAt(text, i)) signs += sign;
    return signs;
}

// A small one, or '?' for what looks like none.
static char LatinLetterLike(char32_t sign) {
    // Greek, Cyrillic and small capital ones, and mathematical ones that stand apart from their alphabet.
    constexpr std::u32string_view written = U"аеіморсѕтԁАЕІМОРСЅТαιοΑΕΙΜΝΟΡΤᴀᴄᴅᴇꜰɪʟᴍɴᴏᴘʀꜱᴛᴜıℂℭⅆⅅℯℰⅇℱℐℑⅈℒℓℳℕℴℙℛℜℝ",
                                  looks = U"aeimopcstdaeimopcstaioaeimnoptacdefilmnoprstuiccddeeefiiillmnoprrr";
    static_assert(written.size() == looks.size());
    // Wide, in circles and squares, and mathematical: one alphabet after the other.
    constexpr std::pair<char32_t, char32_t> alphabets[] = {{U'Ａ', U'Ｚ'}, {U'ａ', U'ｚ'}, {U'Ⓐ', U'ⓩ'}, {U'𝐀', U'𝚣'},
                                                           {U'🄰', U'🅉'},   {U'🅐', U'🅩'},   {U'🅰', U'🆉'}};
    if (const size_t at = written.find(sign); at != written.npos) return static_cast<char>(looks[at]);
    for (auto& [first, last] : alphabets)
        if (IsIn(sign, {{first, last}})) return static_cast<char>('a' + (sign - first) % 26);
    if (IsIn(sign, {{U'𝟎', U'𝟿'}})) return static_cast<char>('0' + (sign - U'𝟎') % 10);
    return sign < 128 ? static_cast<char>(std::tolower(static_cast<int>(sign))) : '?';
}

// Many can't tell these from each other.
static char Roughly(char letter) {
    constexpr std::string_view written = "0l1|345", read = "oiiieas";
    const size_t at = written.find(letter);
    return at == written.npos ? letter : read[at];
}

bool SeemsToBeTheTeam(std::string_view name) {
    std::string seen;
    for (const char32_t sign : SignsOf(name))
        if (!HasNoLook(sign)) seen += Roughly(LatinLetterLike(sign));
    for (const std::string_view harmless : {"badminton", "supporter"})
        for (size_t at; (at = seen.find(harmless)) != seen.npos;) seen.replace(at, harmless.size(), " ");
    return std::ranges::any_of(std::array{"admin", "moderator", "support", "officiai"},  // as Roughly has them
                               [&](auto* word) { return seen.contains(word); });
}

bool HasNothingToSee(std::string_view name) {
    return std::ranges::all_of(SignsOf(name), [](char32_t sign) { return HasNoLook(sign) || IsBlank(sign); });
}

// Other names below this domain are of machines that anybody can rent.
bool IsPictureOfGoogle(std::string_view url) {
    constexpr std::string_view begin = "https://lh", end = ".googleusercontent.com/";
    return url.starts_with(begin) && url.size() > begin.size() && IsIn(url[begin.size()], {{'0', '9'}}) &&
           url.substr(begin.size() + 1).starts_with(end);
}

}  // namespace backend
