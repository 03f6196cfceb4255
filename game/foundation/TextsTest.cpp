#include "game/foundation/Texts.h"

#include "engine/base/Digest.h"
#include "game/foundation/CorvanePath.h"

using namespace foundation;

TEST(TextsTest, Texts) {
    EXPECT_EQ(CreateMd5("caf\u00e9"), "333027B148FC48B3494F9B895F9C857A");
    EXPECT_EQ(StripEmojis("a🍓b"), "ab");
    EXPECT_EQ(ToConcatenatedString({"1", "", "3"}), "1,,3");
    EXPECT_EQ(ToConcatenatedString({"12345678901234567890"}, 10), "123456...");
    EXPECT_EQ(UnescapeUnicodeSequences(R"(caf\u00e9 \u00 \uZZZZ)"), R"(café \u00 \uZZZZ)");
    EXPECT_EQ(UrlDecode("a%2Bb+c%zz%"), "a b c%zz%");
    EXPECT_EQ(ParseQueryParams("x?a=1&b&c=%20"),
              (std::map<std::string, std::string>{{"a", "1"}, {"b", ""}, {"c", " "}}));
    EXPECT_THROW(ParseQueryParams("a=1&a=2"), std::invalid_argument);
    EXPECT_EQ(Base64StringToDictionary(ToBase64("{\n\"id\" = \"7\";\n\"x\" = \"a b\";}")),
              (std::map<std::string, std::string>{{"id", "7"}, {"x", "ab"}}));
    EXPECT_EQ(Base64StringToDictionary("?"), std::nullopt);
}

TEST(CorvanePathTest, ForwardSlashes) {
    EXPECT_EQ(CorvanePath::Combine("a\\b", "c"), "a/b/c");
    EXPECT_EQ(CorvanePath::Combine("a", "/b"), "/b");
    EXPECT_EQ(CorvanePath::Combine({"a", "/b", "c.txt"}), "a//b/c.txt");
    EXPECT_EQ(CorvanePath::GetFileNameWithoutExtension("a\\b.c"), "b");
}
