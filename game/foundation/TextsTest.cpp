#include "game/foundation/Texts.h"

#include "engine/base/Digest.h"
#include "engine/base/Text.h"
#include "game/foundation/RightToLeft.h"
#include "game/foundation/spare/CorvanePath.h"

using namespace foundation;

TEST(TextsTest, Texts) {
    EXPECT_EQ(CreateMd5("caf\u00e9"), "333027B148FC48B3494F9B895F9C857A");
    EXPECT_EQ(Trim(" \u3000\n a\u3000b\u00A0 \u3000"), "a\u3000b");
    EXPECT_EQ(Trim("\u3000\u3000\u3000"), "") << "nobody can read it";
    EXPECT_EQ(StripEmojis("a🍓b"), "ab");
    EXPECT_EQ(ToConcatenatedString({"1", "", "3"}), "1,,3");
    EXPECT_EQ(ToConcatenatedString({"12345678901234567890"}, 10), "123456...");
    EXPECT_EQ(ToConcatenatedString({"äöü", "äöüä"}, 8), "äöü,äöüä") << "characters count, and not bytes";
    EXPECT_EQ(ToConcatenatedString({"xäöüxäöü"}, 7), "xäö...");
    EXPECT_EQ(UnescapeUnicodeSequences(R"(caf\u00e9 \u00 \uZZZZ)"), R"(café \u00 \uZZZZ)");
    EXPECT_EQ(UnescapeUnicodeSequences(R"(\u 41 \u4 1b)"), R"(A\u4 1b)") << "blanks may stand around the digits";
    EXPECT_EQ(UrlDecode("a%2Bb+c%zz%"), "a b c%zz%");
    EXPECT_EQ(ParseQueryParams("x?a=1&b&c=%20"),
              (std::map<std::string, std::string>{{"a", "1"}, {"b", ""}, {"c", " "}}));
    EXPECT_THROW(ParseQueryParams("a=1&a=2"), std::invalid_argument);
    EXPECT_EQ(Base64StringToDictionary(" " + ToBase64("{\n\"id\" = \"7\";\n\"x\" = \"a b\";}") + "\n"),
              (std::map<std::string, std::string>{{"id", "7"}, {"x", "ab"}}));
    for (const std::string& broken : {std::string("?"), ToBase64("{a = 1; a = 2;}"), ToBase64("{a = 1; b;}"),
                                      ToBase64("{a = 1; b = 234;}").substr(0, 22)})
        EXPECT_EQ(Base64StringToDictionary(broken), std::nullopt) << broken;
}

TEST(CorvanePathTest, ForwardSlashes) {
    EXPECT_EQ(CorvanePath::Combine("a\\b", "c"), "a/b/c");
    EXPECT_EQ(CorvanePath::Combine("a", "/b"), "/b");
    EXPECT_EQ(CorvanePath::Combine({"a", "/b", "c.txt"}), "a//b/c.txt");
    EXPECT_EQ(CorvanePath::GetFileNameWithoutExtension("a\\b.c"), "b");
}

// What is drawn from left to right reads right from the right.
TEST(TextsTest, LinesFromRightToLeftAreDrawnInTheirOrder) {
    for (auto& [text, drawn] : std::map<std::u16string, std::u16string>{
             {u"Ann 12", u"Ann 12"},
             {u"\u05D3\u05E0\u05D4 7a", u"7a \u05D4\u05E0\u05D3"},
             {u"(\u05D3\u05E0)", u"(\u05E0\u05D3)"},
             {u"\u05D3 12:30", u"12:30 \u05D3"},
             {u"\u0645\u064E\u0631\u062D\u0628\u0627", u"\uFE8E\uFE92\uFEA3\uFEAE\uFEE3"},  // joined as in writing
             {u"\u0633\u0644\u0627\u0645", u"\uFEE1\uFEFC\uFEB3"},
             {u"\u05D3\u05E0\n\u05E0\u05D3!", u"\u05E0\u05D3\n!\u05D3\u05E0"},
             {u"A \u05D3\u05E0 \U0001F339", u"A \u05E0\u05D3 \U0001F339"},
             {u"\U0001F339 \u05D3\u05E0!", u"!\u05E0\u05D3 \U0001F339"},
             {u"\U00100000 \u05D3\u05E0!", u"!\u05E0\u05D3 \U00100000"},  // an emoji of several signs
             {u"\u200E\u05D3\u05E0 came.", u"\u05E0\u05D3 came."},
             // A name at the beginning of a line does not turn the sentence.
             {u"Help\u2028\u05D3\u05E0 now?\n\u05D3\u05E0!", u"Help\n\u05E0\u05D3 now?\n!\u05E0\u05D3"}})
        EXPECT_EQ(InDrawnOrder(text), drawn) << engine::ToUtf8(text);
    EXPECT_TRUE(ReadsFromTheRight(u"\U0001F339\u05D3\u05E0"));
}
