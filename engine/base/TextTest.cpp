/*
 * Checks the conversions with characters of one to four bytes and with broken input, then the cuts
 * at character boundaries.
 */
#include "engine/base/Text.h"

using namespace engine;

TEST(TextTest, Utf16AndBack) {
    const std::string text = "a\xC3\xA9\xE3\x81\x82\xF0\x9F\x8D\x93";  // 1 to 4 bytes long
    EXPECT_EQ(ToUtf16(text), u"aéあ🍓");
    EXPECT_EQ(ToUtf8(ToUtf16(text)), text);
    for (std::string broken : {"\xC3", "\xF0\x9F\x8D", "\x80", "\xED\xA0\x80"})
        EXPECT_EQ(ToUtf16(broken + "b").back(), u'b') << "what follows is kept";
    EXPECT_EQ(ToUtf8(u"\xD83C"), "\xEF\xBF\xBD");
}

TEST(TextTest, CutsKeepCharactersWhole) {
    EXPECT_EQ(FirstCharacters("aé😀b", 3), "aé😀");
    EXPECT_EQ(FirstCharacters("aé", 9), "aé");
    EXPECT_EQ(FirstCharacters("aé", 0), "");
    // Bytes that only go on never use up the count, so the limit of 4 * 3 = 12 bytes has to end
    // the cut.
    EXPECT_LE(FirstCharacters("a" + std::string(4'000'000, '\x80'), 3).size(), 12u);
    std::string text = "aé😀";
    RemoveLastCharacter(text);
    EXPECT_EQ(text, "aé");
    // The third call meets an empty text, which must stay empty.
    for (int i = 0; i < 3; ++i) RemoveLastCharacter(text);
    EXPECT_EQ(text, "");
}
