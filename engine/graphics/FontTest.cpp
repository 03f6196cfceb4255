/*
 * Checks fonts and textures from outside, by the numbers and pixels that they give back. The font
 * tests open real font files from the system's folders, so those must be installed. Groups of
 * signs go through JoinEmoji or JoinLetters first, which put one code in place of each group; the
 * font is then asked for that code.
 */
#include "engine/graphics/Font.h"

#include "engine/base/Clock.h"
#include "engine/base/Emoji.h"
#include "engine/base/LetterGroups.h"

namespace engine {
namespace {

constexpr const char* latin = "/usr/share/fonts/truetype/quicksand/Quicksand-Bold.ttf";
constexpr const char* wide = "/usr/share/fonts/truetype/noto/NotoSans-Bold.ttf";

TEST(Font, GlyphsScaleAndComeFromTheFontBehind) {
    auto alone = Font::Open(latin), both = Font::Open(latin, {wide});
    const Glyph a = both->Character(u'A', 40), twice = both->Character(u'A', 80);
    EXPECT_TRUE(a.found);
    EXPECT_NEAR(a.advance * 2, twice.advance, 0.1f);
    EXPECT_GT(a.max.y, 20);
    EXPECT_NEAR(a.min.y, 0, 1.5f);
    EXPECT_GT(both->LineHeight(40), both->Ascent(40));

    EXPECT_FALSE(alone->Character(u'Ж', 40).found);
    EXPECT_GT(alone->Character(u'Ж', 40).advance, 0);  // a box stands for it
    EXPECT_TRUE(both->Character(u'Ж', 40).found);
    EXPECT_EQ(both->Character(0xD83D, 40).advance, 0);  // half of an emoji
    for (char16_t invisible : {u'\t', u'\x200B', u'\x202E', u'\xFE0F'})
        EXPECT_EQ(both->Character(invisible, 40).advance, 0) << int(invisible);
}

TEST(Font, EmojiAreSmallPictures) {
    auto font = Font::Open(latin, {"/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf"});
    // Three units of UTF-16: index 1 begins the pair and gives 0x10000 + (0x3D << 10) + 0x200 =
    // 0x1F600; index 2 is its second half and must have no width.
    const std::u16string text = u"a\xD83D\xDE00";
    EXPECT_EQ(CharacterAt(text, 1), 0x1F600u);
    EXPECT_EQ(font->Character(CharacterAt(text, 2), 40).advance, 0);
    const Glyph face = font->Character(CharacterAt(text, 1), 40);
    EXPECT_TRUE(face.found && face.isPicture);
    EXPECT_NEAR(face.max.y - face.min.y, 40, 1);
    // The area is in uvs; times the page's size it becomes pixels. Both count rows from the top,
    // so y needs no turning.
    const Vec2 middle = face.area.Center() * Vec2(font->Page()->width, font->Page()->height);
    const Pixel pixel = font->Page()->Pixels()[static_cast<int>(middle.y) * font->Page()->width + int(middle.x)];
    EXPECT_GT(pixel.r, pixel.b + 50) << "yellow";
}

TEST(Font, AnEmojiOfSeveralSignsIsOnePicture) {
    auto font = Font::Open(latin, {"/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf"});
    // Requests the whole text before the glyph, as a Request may move places. Two areas that
    // differ are two pictures on the page.
    const auto shown = [&](std::u16string_view text, char32_t code) {
        font->Request(text, 40);
        return font->Character(code, 40).area;
    };
    for (auto* emoji :
         {u"👨‍👩‍👧", u"👩🏽‍🚀", u"👍🏿", u"🇫🇷", u"🏴󠁧󠁢󠁳󠁣󠁴󠁿", u"3️⃣", u"❤️"}) {
        const std::u16string joined = JoinEmoji(emoji), twice = std::u16string(emoji) + emoji;
        ASSERT_EQ(joined.size(), 2) << ToUtf8(emoji);
        EXPECT_EQ(JoinEmoji(twice), joined + joined) << ToUtf8(emoji);
        const char32_t code = CharacterAt(joined, 0), first = CharacterAt(emoji, 0);
        EXPECT_TRUE(font->Character(code, 40).isPicture) << ToUtf8(emoji);
        // A group must not show merely its first sign: for the family, the man alone. The heart is
        // left out of this comparison.
        if (first != u'❤') EXPECT_NE(shown(joined, code), shown(emoji, first)) << ToUtf8(emoji);
    }
    EXPECT_EQ(font->Character(0xE0067, 40).advance, 0) << "a letter of a flag, without one";
    // A joined group without a picture of its own still becomes one code, and then has the width
    // of its first sign.
    const std::u16string unknown = JoinEmoji(u"😀‍🍎");
    ASSERT_EQ(unknown.size(), 2);
    EXPECT_EQ(font->Character(CharacterAt(unknown, 0), 40).advance, font->Character(0x1F600, 40).advance);
    for (auto* text : {u"Ann 3 😀🍎", u"क्‍ष", u"🇫"}) EXPECT_EQ(JoinEmoji(text), text) << ToUtf8(text);
}

TEST(Font, MarksStandWithTheirLetter) {
    const std::string folder = "/usr/share/fonts/truetype/noto/";
    auto font = Font::Open(latin, {folder + "NotoSansDevanagari-Bold.ttf", folder + "NotoSansThai-Bold.ttf"});
    struct {
        const char16_t *letter, *marked;
    } const cases[] = {{u"ท", u"ทิ"}, {u"น", u"น้"}, {u"นี", u"นี้"}, {u"र", u"रे"}, {u"e", u"e\u0301"}};
    for (auto& [letter, marked] : cases) {
        const std::u16string joined = JoinLetters(marked);
        ASSERT_EQ(joined.size(), 1) << ToUtf8(marked);
        EXPECT_EQ(JoinLetters(std::u16string(marked) + u' ' + marked), joined + u' ' + joined);
        // The letter goes through JoinLetters, too: in the third case it already carries a vowel
        // sign and is two units long.
        const Glyph alone = font->Character(JoinLetters(letter)[0], 40), group = font->Character(joined[0], 40);
        EXPECT_NEAR(group.advance, alone.advance, 1) << ToUtf8(marked);
        EXPECT_GT(group.max.y, alone.max.y + 3) << ToUtf8(marked);
        EXPECT_LT(group.max.x, alone.max.x + 6) << ToUtf8(marked);
    }
    const auto width = [&](std::u16string_view letters) {
        return font->Character(JoinLetters(letters)[0], 40).advance;
    };
    EXPECT_LT(width(u"क्ष"), width(u"क") + width(u"ष") - 5) << "two letters have become one";
    for (auto* text : {u"Ann é", u"日本", u"ไทย", u"नमक"}) EXPECT_EQ(JoinLetters(text), text) << ToUtf8(text);
}

TEST(Font, APageGrowsAndIsFilledAnewOnceItIsFull) {
    Clock::MakeVirtual();
    auto font = Font::Open(latin);
    int rebuilt = 0;
    On on{font->Rebuilt, [&] { ++rebuilt; }};
    std::u16string letters;
    for (char16_t c = u'!'; c <= u'~'; ++c) letters += c;
    int size = 100;
    const int largest = font->Page()->width;
    // Each new size asks for 94 new glyphs, so the page fills up. size goes on from one call to
    // the next; after the loop it is one past the last size requested, hence the --size below.
    auto fillUntil = [&](auto isDone) {
        for (rebuilt = 0; !isDone() && size < 300; ++size) {
            Clock::Advance(0.02f);
            font->Request(letters, size);
        }
    };
    // On the way to its full height the page must have been emptied at least once; when it is full
    // grown, the Request that overfills it may empty it only once.
    fillUntil([&] { return font->Page()->height == largest; });
    EXPECT_GT(rebuilt, 0);
    fillUntil([&] { return rebuilt > 0; });
    EXPECT_EQ(rebuilt, 1);
    --size;
    for (char16_t c : letters) EXPECT_GT(font->Character(c, size).advance, 0);
    // More than a page in one frame: what fits is there, and nothing turns in circles.
    for (int i = 0; i < 20; ++i) font->Request(letters, 300 + i);
    // rebuilt still holds the 1 from above, so the twenty requests may empty the page once more at
    // most.
    EXPECT_LE(rebuilt, 2);
    EXPECT_FALSE(font->Character(u'W', 500).found && font->Character(u'M', 499).found &&
                 font->Character(u'Q', 498).found);
}

TEST(Texture, PicturesFromOutsideAreReadOrRefused) {
    Texture texture(3, 2);
    // Six pixels for 3 by 2, in the order blue, green, red, alpha, with colours already multiplied
    // by alpha: the first is red at half strength.
    texture.Change(0, 2, [](auto& pixels) { pixels = {{0, 0, 128, 128}, {}, {1, 2, 3, 255}, {}, {}, {0, 0, 0, 0}}; });
    for (const std::string& bytes : {texture.EncodePng(), texture.EncodePacked()}) {
        auto read = Texture::Decode(bytes);
        ASSERT_TRUE(read);
        EXPECT_EQ(read->width, 3);
        EXPECT_EQ(read->Pixels(), texture.Pixels());
        for (size_t length : {size_t(0), size_t(5), bytes.size() / 2})
            EXPECT_FALSE(Texture::Decode(bytes.substr(0, length)));
    }
    EXPECT_FALSE(Texture::Decode("\xFF\xD8 no picture"));
}

}  // namespace
}  // namespace engine
