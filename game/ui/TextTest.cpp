/*
 * Checks text from the breaking of lines up to labels on a screen. Most tests use a font whose
 * characters are all half as wide as their size, so that widths, sizes and line ends can be worked
 * out by hand. The first ones call the font directly, and others cover bitmap fonts, codes in
 * brackets and animations. The Labels tests add a label to a screen, let frames pass and then read
 * the vertices it would draw.
 */
#include "engine/base/LetterGroups.h"
#include "engine/graphics/Font.h"
#include "game/ui/Fonts.h"
#include "game/ui/Label.h"
#include "game/ui/UITestTypes.h"
#include "game/ui/spare/LabelMaterial.h"
#include "game/ui/spare/TextAnimations.h"
#include "game/ui/spare/TextEncoding.h"

namespace ui {
namespace {

// Every character is half its size wide.
struct Letters {
    // The font refers to this one, so it is declared first and destroyed last.
    std::unique_ptr<engine::Font> even = engine::Font::MakeEven();
    UIDynamicFont font;
    Letters() { font.engineFont = *even; }
    static std::string Shown(std::u16string_view text) {
        std::string result = engine::ToUtf8(text);
        std::ranges::replace(result, '\n', '|');
        return result;
    }
};

TEST(Text, WrapsAtSpacesAndDashes) {
    Letters letters;
    const std::tuple<const char16_t*, float, const char*> cases[] = {
        {u"ab cd ef", 5, "ab cd|ef"},
        {u"ab-cdef", 5, "ab-|cdef"},
        {u"abcdefgh", 3, "abc|def|gh"},
        {u"ab cd-efghij", 6, "ab|cd-efg|hij"},  // all behind the space counts on the new line
        {u"ab 12 500 cd", 7, "ab|12 500|cd"},   // one number
        {u"ab 12 50 cd", 7, "ab 12|50 cd"},
        {u"ab\r\ncd ef", 5, "ab|cd ef"},
        {u"ab\ncdefg", 3, "ab|cde|fg"},  // never reaches back over a line's end
        {u"a", 0, "a"},
        {u"", 5, ""},
        {u"a\xD83D\xDE00"
         u"b",
         1, "a|\xF0\x9F\x98\x80|b"},                     // an emoji is not torn apart
        {u"あそぼう。またね", 4, "あそぼ|う。また|ね"},  // no line begins with a full stop
        {u"はい「どうぞ」。", 3, "はい|「どう|ぞ」。"},
        {u"。。。。", 3, "。。。|。"},
        {u"あたらしい\u200Bおにわ\u200Bへ", 6, "あたらしい|おにわへ"},  // where a phrase ends
    };
    // At size 2 a character is 1 wide, so each width is a number of characters.
    for (auto& [text, width, wanted] : cases)
        EXPECT_EQ(Letters::Shown(letters.font.WordWrapText(text, width, 2)), wanted) << wanted;
}

TEST(Text, MarksOfThaiShowWhereNoLineEnds) {
    Letters letters;
    // The result holds joined letters, so the expected text is joined as well before the two are
    // compared.
    for (auto& [text, wanted] : {std::pair(u"วันจันทร์", u"วัน\nจัน\nทร์"), {u"กันเพื่อน", u"กัน\nเพื่อ\nน"}})
        EXPECT_EQ(letters.font.WordWrapText(engine::JoinLetters(text), 3, 2), engine::JoinLetters(wanted))
            << engine::ToUtf8(wanted);
}

TEST(Text, LeavesOutWhatNoFontHas) {
    // Needs this font file on the machine that runs the test. The signs around the name have no
    // glyph in it and must leave neither a gap nor a quad.
    auto latin = engine::Font::Open("/usr/share/fonts/truetype/quicksand/Quicksand-Bold.ttf");
    UIDynamicFont font;
    font.engineFont = *latin;
    MeshData name, ornate;
    EXPECT_EQ(font.Print(u"\uA9C1Rose\uA9C2", 40, {}, &ornate), font.Print(u"Rose", 40, {}, &name));
    EXPECT_EQ(ornate.verts, name.verts);
}

TEST(Text, IsMeasuredAndAligned) {
    Letters letters;
    letters.font.lineSpacingModifier = 0.25f;
    PrintOptions options;
    options.area = {200, 100};
    EXPECT_EQ(letters.font.Print(u"ab\nabc", 40, options, nullptr), Vec2(60, 90));

    options.alignment = Alignment::Right;
    options.vAlignment = VAlignment::Bottom;
    MeshData mesh;
    letters.font.Print(u"ab ", 40, options, &mesh);
    UIBounds bounds;
    for (auto& vertex : mesh.verts) bounds.Encapsulate(Vec2(vertex));
    EXPECT_NEAR(bounds.max.x, 200, 1e-3f);  // the space at the end does not count
    // One line of 40 in an area 100 high moves down by 60.
    EXPECT_NEAR(bounds.min.y, -92, 1e-3f);
    EXPECT_THROW(letters.font.Print(u"ab", 40, options, &mesh, FontTransformation(3)), std::invalid_argument);
}

TEST(Text, TypesCharacterByCharacter) {
    Letters letters;
    PrintOptions options;
    options.typeWriterLookahead = 2;
    options.typeWriterProgress = 0.5f;
    MeshData mesh;
    letters.font.Print(u"0123456789", 20, options, &mesh);
    // Characters 0 to 3 are shown in full and two more in part. Each has four vertices, so 4 * 4
    // is the lower left corner of character 4 and 3 further is its lower right.
    ASSERT_EQ(mesh.verts.size(), 6 * 4u);
    for (auto [character, alpha] : {std::pair{0, 1.f}, {3, 1.f}, {4, 2 / 3.f}, {5, 1 / 3.f}})
        EXPECT_NEAR(mesh.colors[character * 4].a, alpha, 1e-4f) << character;
    // What just appears is up to twice its size.
    EXPECT_NEAR(mesh.verts[4 * 4 + 3].x - mesh.verts[4 * 4].x, 10 * (2 - 2 / 3.f), 1e-3f);

    // This makes Print divide by 0, and the infinite quotients leave nothing half visible. stopAt
    // is 4.5, so 5 characters are shown.
    options.typeWriterLookahead = -1;
    mesh.Clear();
    letters.font.Print(u"0123456789", 20, options, &mesh);
    for (auto& color : mesh.colors) EXPECT_EQ(color.a, 1);
    EXPECT_LT(mesh.verts.size(), 10 * 4u);
    EXPECT_GT(mesh.verts.size(), 3 * 4u);
}

TEST(Text, ShrinksUntilItFits) {
    Letters letters;
    auto fit = [&](const char16_t* text, Vec2 area, float largest, bool wraps) {
        PrintOptions options;
        options.area = area;
        auto fitted = letters.font.FitText(text, options, largest, wraps);
        const Vec2 printed = letters.font.Print(fitted.text, fitted.size, options, nullptr);
        // FitText rounds the extent down and the area up, hence the 1 to spare.
        EXPECT_LE(printed.x, area.x + 1) << fitted.size;
        EXPECT_LE(printed.y, area.y + 1) << fitted.size;
        return fitted;
    };
    EXPECT_EQ(fit(u"abcd", {100, 100}, 30, false).size, 30);
    // A largest size of 0 sets no limit of its own, so the height decides.
    EXPECT_EQ(fit(u"abcd", {100, 20}, 0, false).size, 20);
    EXPECT_NEAR(fit(u"abcdefghij", {100, 100}, 40, false).size, 20, 0.5f);
    const auto wrapped = fit(u"a long text that needs several lines to be read at all", {200, 100}, 60, true);
    EXPECT_GT(wrapped.size, 17);
    EXPECT_TRUE(wrapped.text.contains(u'\n'));
    EXPECT_EQ(Letters::Shown(fit(u"abcd abcd abcd ab", {290, 100}, 40, true).text), "abcd abcd|abcd ab")
        << "no word is left alone";
    EXPECT_EQ(Letters::Shown(fit(u"Well done! See you next time.", {450, 100}, 40, true).text),
              "Well done!|See you next time.")
        << "a line rather ends with its sentence";
    // No sentence ends within the text, so the comma gets its turn: 8 of 15 characters are 0.53.
    EXPECT_EQ(Letters::Shown(fit(u"Play on, and get a gift!", {400, 100}, 40, true).text), "Play on,|and get a gift!");
    EXPECT_EQ(
        Letters::Shown(fit(u"No bees, no honey. No honey, no buns. No buns, no cake.", {440, 130}, 40, true).text),
        "No bees, no honey.|No honey, no buns.|No buns, no cake.");
    // The second sentence has 32 characters where a line holds 22. Breaking after "Oh!" would take
    // three lines, and two are enough.
    EXPECT_EQ(Letters::Shown(fit(u"Oh! This takes one of all the lives.", {450, 100}, 40, true).text),
              "Oh! This takes one|of all the lives.")
        << "but not with a short one";
    // The first phrase is 160 wide, so BreakEvenly tries no width below 161.6 and cannot cut into
    // it.
    EXPECT_EQ(Letters::Shown(fit(u"とても\rむずかしい\u200Bレベル", {200, 100}, 40, true).text),
              "とてもむずかしい|レベル")
        << "nor does an even line end within a phrase";
    EXPECT_EQ(Letters::Shown(fit(u"やりました！\r\u200B次の\u200Bレベルへ行こう！", {250, 100}, 40, true).text),
              "やりました！|次のレベルへ行こう！");
    EXPECT_EQ(Letters::Shown(fit(u"コインが\u200B1 000まいたまると\u200Bあけられます！", {250, 200}, 40, true).text),
              "コインが|1 000まいたまると|あけられます！")
        << "a blank within a number ends no phrase";
    // Without phrase marks katakana still count as a word, which shrinks here instead of being
    // broken.
    EXPECT_EQ(Letters::Shown(fit(u"プレイヤー", {90, 100}, 40, true).text), "プレイヤー");
    const auto thai = fit(u"ทายาทของเราเดินทางมาหาเพลงเพราะ", {330, 200}, 40, true);
    EXPECT_GT(thai.size, 31) << "a sentence has no blanks";
    for (size_t end = thai.text.find(u'\n'); end != thai.text.npos; end = thai.text.find(u'\n', end + 1)) {
        // The first group of vowels is written before its consonant and the second behind it, so a
        // line must neither end with the one nor begin with the other.
        EXPECT_FALSE(std::u16string_view(u"เแโใไ").contains(thai.text[end - 1]));
        EXPECT_FALSE(std::u16string_view(u"ะา").contains(thai.text[end + 1]));
    }
    EXPECT_EQ(fit(u"ab", {0, 50}, 40, true).size, 0);
    // A word this long cannot be shrunk whole, so it has to be broken and still fit.
    fit(std::u16string(5000, u'x').c_str(), {100, 50}, 40, true);
    std::u16string excited;
    for (int i = 0; i < 60; ++i) excited += u"! ";
    // The 60 sentence ends exceed the 8 that BreakAtSentences is willing to try.
    fit(excited.c_str(), {600, 200}, 45, true);  // ends
    EXPECT_EQ(Letters::Shown(fit(u"Who is there? דנה is there now.", {450, 100}, 40, true).text),
              "Who is there?|הנד is there now.")
        << "also where a line begins with a name that is read from the right";
}

// Its digits are as uneven as those of the game's own font.
struct UnevenFont : UIFont {
    Handle<Material> GetMaterial() override { return nullptr; }
    std::optional<GlyphInfo> GetGlyphInfo(char32_t character, float size, bool) override {
        const float width = size * (character == '1' ? 0.36f : character == '4' ? 0.71f : 0.55f);
        return GlyphInfo{.advance = width, .width = width, .height = size, .max = {width, size}};
    }
    float GetAscentFromFontSize(float size) override { return size; }
    float GetLineHeightFromFontSize(float size) override { return size; }
    bool IsValid() const override { return true; }
};

TEST(Text, OfAClockKeepsItsSizeWhileTheSecondsPass) {
    UnevenFont font;
    const auto sizeOf = [&](const char16_t* text) { return font.FitText(text, {.area = {80, 34}}, 28, false).size; };
    // Four digits of 0.71 and four signs of 0.55 make 5.04 times the size, or 141 at 28. In 80
    // that leaves a size of about 15.9. The other clocks are measured with the same 4s.
    const float size = sizeOf(u"23:44:44");
    EXPECT_LT(size, 28);
    for (auto* text : {u"23:11:11", u"23:50:49", u"23:00:00"}) EXPECT_EQ(sizeOf(text), size);
    EXPECT_GT(sizeOf(u"23 11 11"), size) << "no clock";
}

TEST(Text, DrawnGlyphsAreFoundOnAPictureWithoutItsMargins) {
    UIAtlas atlas;
    atlas.sprites = {{.name = "digits",  // 100 x 50, of which 10 were empty at each side
                      .outer = {200, 300, 80, 30},
                      .paddingLeft = 10 / 80.f,
                      .paddingRight = 10 / 80.f,
                      .paddingTop = 10 / 30.f,
                      .paddingBottom = 10 / 30.f}};
    UIBitmapFont font;
    font.atlas = &atlas;
    font.spriteName = "digits";
    font.size = 20;
    font.base = 15;
    font.glyphs = {{.index = '1', .x = 40, .y = 12, .width = 15, .height = 20, .offsetX = 1, .offsetY = 2},
                   {.index = '2', .x = 5, .y = 0, .width = 15, .height = 20, .offsetX = 1, .offsetY = 2}};
    struct Case {
        char character;
        Rect uv;
        Vec2 min, max;
    };
    // Printed at 40, the font is doubled. '1' starts at x = 40 in the full picture, which is 30
    // behind the empty margin, so 230 in the atlas; its top is (15 - 2) * 2 = 26. '2' reaches 5
    // into the left margin and 10 into the upper one. These parts are cut off, so the quad starts
    // at (1 + 5) * 2 = 12 and its top drops from 26 to 6.
    for (auto& [character, uv, min, max] :
         {Case{'1', {230, 302, 15, 20}, {2, -14}, {32, 26}}, {'2', {200, 300, 10, 10}, {12, -14}, {32, 6}}}) {
        const auto glyph = font.GetGlyphInfo(static_cast<char32_t>(character), 40, false);
        ASSERT_TRUE(glyph);
        EXPECT_EQ(glyph->uv, uv) << character;
        EXPECT_EQ(glyph->min, min) << character;
        EXPECT_EQ(glyph->max, max) << character;
    }
    EXPECT_FALSE(font.GetGlyphInfo(U'3', 40, false));

    Texture page(100, 50);
    font.atlas = nullptr;
    EXPECT_FALSE(font.IsValid());
    font.texture = page;
    EXPECT_TRUE(font.IsValid() && font.GetMaterial()->texture == &page);
    // Glyphs are placed from the top but textures from the bottom: a glyph from 0 to 20 in a
    // height of 50 starts at 1 - 20 / 50 = 0.6.
    EXPECT_EQ(font.GetGlyphInfo(U'2', 40, false)->uv, (Rect{0.05f, 0.6f, 0.15f, 0.4f})) << "on a texture of its own";
    // Glyph places stay in pixels of the whole texture, counted from the upper left corner of the
    // part. So x moves by 0.5, while y stays, as the part ends at the same top.
    font.uvRect = {0.5f, 0.5f, 0.5f, 0.5f};
    EXPECT_EQ(font.GetGlyphInfo(U'2', 40, false)->uv, (Rect{0.55f, 0.6f, 0.15f, 0.4f})) << "or on a part of it";
}

TEST(Text, CodesInBrackets) {
    using Encoding = UITextEncoding;
    EXPECT_EQ(Encoding::StripSymbols("[FF0000]red[-] plain"), "red plain");
    // A backslash and an n become a line end. "[FF00]" has too few digits for a colour and stays
    // as text.
    EXPECT_EQ(Encoding::StripSymbols("\\nab[FF00]["), "\nab[FF00][");
    EXPECT_EQ(Encoding::EncodeColor({1, 0, 0, 0.5f}), "FF0000");
    EXPECT_EQ(Encoding::ColorToString({0, 1.5f, -1, 0.5f}), "00FF0080");
    std::vector<Color> colors{{0, 0, 0, 0.5f}};
    // The result is the number of characters read. A colour code adds to the list and takes over
    // the alpha before it, and "[-]" removes the last entry. The first entry stays, however many
    // "[-]" follow.
    EXPECT_EQ(Encoding::ParseSymbol("[GGGGGG]", 0, &colors), 8);
    EXPECT_NEAR(colors.back().r, 1, 1e-5f);
    EXPECT_EQ(colors.back().a, 0.5f);
    EXPECT_EQ(Encoding::ParseSymbol("[-]", 0, &colors), 3);
    EXPECT_EQ(Encoding::ParseSymbol("[-]", 0, &colors), 3);
    EXPECT_EQ(colors.size(), 1u);

    using Blocks = std::vector<Encoding::Block>;
    using Type = Encoding::SymbolType;
    // A block holds its type, start and length. A colour starts at its first digit, behind the
    // bracket and the #.
    EXPECT_EQ(Encoding::CreateSymbolList("ab[#FF0000]cd"),
              (Blocks{{Type::Text, 0, 2}, {Type::SetColor, 4, 6}, {Type::Text, 11, 2}}));
    // The list ends at an unknown code, and the text behind it is left out.
    EXPECT_EQ(Encoding::CreateSymbolList("a[x]b"), (Blocks{{Type::Text, 0, 1}}));
    EXPECT_EQ(Encoding::CreateSymbolList("[i]"), (Blocks{{Type::Text, 0, 0}, {Type::Italic, 2, 0}}));
    EXPECT_TRUE(Encoding::CreateSymbolList("").empty());
}

TEST(FontAnimations, WavesRunThroughTheText) {
    SineWaveAnimationConfig wave;
    FontTransformation characters(12);
    wave.ProcessFrame(characters, 1);
    EXPECT_NEAR(characters[5].PositionShift.y, 10, 1e-3f);
    EXPECT_NEAR(characters[10].PositionShift.y, 0, 1e-3f);
    EXPECT_EQ(characters[11].PositionShift, Vec2(0, 0));

    MultiplyColorAnimationConfig fade;
    fade.duration = 2;
    fade.speed = 4;
    fade.color = {0, 1, 1, 1};
    // Character 2 starts 2 / 4 = 0.5 seconds late, so it is a quarter through the 2 seconds when
    // the first is halfway.
    fade.ProcessFrame(characters, 1);
    EXPECT_NEAR(characters[0].ColorMultiplier.r, 0.5f, 1e-5f);
    EXPECT_NEAR(characters[2].ColorMultiplier.r, 0.75f, 1e-5f);
    fade.duration = -1;
    // Runs over the same characters again. The 1 expected for the first shows that the multiplier
    // is set and not multiplied onto the 0.5 from before.
    fade.ProcessFrame(characters, 0.25f);
    EXPECT_NEAR(characters[0].ColorMultiplier.r, 1, 1e-5f);
    EXPECT_NEAR(characters[2].ColorMultiplier.r, 0.75f, 1e-5f) << "it has not started yet";
}

class Labels : public testtypes::Screen {
protected:
    // At a text height of 50 each character is 25 wide, which the sizes in these tests build on.
    UILabel& Add(const std::string& text, Vec2 size) {
        auto& element = Make("label", {0, 0, size.x, size.y});
        auto& label = element.GetObject().Add<UILabel>();
        label.font = letters.font;
        label.text = text;
        label.textHeight = 50;
        return label;
    }
    static std::vector<engine::MeshVertex> Vertices(UILabel& label) {
        std::vector<engine::Submesh> submeshes;
        label.Collect(submeshes);
        return submeshes.empty() ? std::vector<engine::MeshVertex>() : submeshes[0].mesh->vertices;
    }
    Letters letters;
};

TEST_F(Labels, DrawShadowAndOutlineBelowTheText) {
    UILabel& label = Add("ab", {200, 60});
    label.effectStyle = LabelEffect::ShadowAndOutline;
    label.effectColor = {0, 0, 1, 0.5f};
    label.strokeColor = {1, 0, 0, 1};
    label.SetColor({0, 1, 0, 1});
    Frames(1);
    const auto vertices = Vertices(label);
    // Two letters make 8 vertices, drawn ten times: the shadow first, then eight copies for the
    // outline, and from 72 on the letters themselves, on top.
    ASSERT_EQ(vertices.size(), 10 * 8u);
    EXPECT_EQ(vertices[0].color, (engine::Pixel{64, 0, 0, 64}));
    EXPECT_EQ(vertices[8].color, (engine::Pixel{0, 0, 255, 255}));
    EXPECT_EQ(vertices[72].color, (engine::Pixel{0, 255, 0, 255}));
    const Vec3 shift = vertices[0].position - vertices[72].position;
    EXPECT_NEAR(shift.x, 0.5f, 1e-4f);
    EXPECT_NEAR(shift.y, -0.5f, 1e-4f);

    label.SetAlpha(0.5f);
    Frames(1);
    const auto faded = Vertices(label);
    float through = 1;  // of what lies behind the outline's eight copies
    // Eight layers let half of the light through if each has an alpha of about 0.083, which is 21
    // of 255.
    for (size_t copy = 1; copy <= 8; ++copy) through *= 1 - static_cast<float>(faded[copy * 8].color.a) / 255;
    EXPECT_NEAR(through, 0.5f, 0.02f) << "it would turn dark while it fades";
}

TEST_F(Labels, FollowTheirTextOrFitIt) {
    UILabel& automatic = Add("abcd", {10, 10});
    automatic.autoSize = true;
    automatic.maxSize = {80, 0};
    automatic.MarkAsChanged();
    Frames(1);
    // At 50 the text would be 100 wide. The 80 allowed bring it down to 40.
    EXPECT_EQ(automatic.Size(), Vec2(80, 40)) << "as high as the smaller text";
    automatic.SetAlpha(0.5f);
    Frames(1);
    EXPECT_EQ(automatic.Size(), Vec2(80, 40));
    EXPECT_EQ(automatic.ShownSize(), 40);
    automatic.SetText("ab");
    // No frame has passed since SetText, so the size has to be up to date at once.
    EXPECT_EQ(automatic.Size(), Vec2(50, 50));

    UILabel& column = Add("ab", {50, 50});
    column.multiLine = true;
    column.fitText = false;
    Frames(1);
    const float top = column.Element()->LocalPosition().y + column.Size().y / 2;
    column.SetText("ab cd ef");
    Frames(1);
    // Two letters fill the width of 50, so each word gets a line. The label grows downwards and
    // its upper edge stays.
    EXPECT_EQ(column.Size(), Vec2(50, 150));
    EXPECT_NEAR(column.Element()->LocalPosition().y + column.Size().y / 2, top, 1e-3f);
}

TEST_F(Labels, BeginTheirLinesWhereTheyAreReadFrom) {
    UILabel& label = Add("", {120, 100});
    label.multiLine = true;
    label.SetPivot(UIPivot::Left);
    const auto endsOfLines = [&](const char* text) {
        label.SetText(text);
        Frames(1);
        std::map<float, Vec2> ends;  // by height
        for (auto& vertex : Vertices(label)) {
            // Collects the leftmost and rightmost x at each height. The heights are negated, so
            // the map begins with the top edge of the first line and ends with the bottom edge of
            // the last.
            auto& end = ends.try_emplace(-vertex.position.y, vertex.position.x, vertex.position.x).first->second;
            end = {std::min(end.x, vertex.position.x), std::max(end.y, vertex.position.x)};
        }
        return std::pair(ends.begin()->second, ends.rbegin()->second);
    };
    const auto [first, second] = endsOfLines("abcd ef");
    EXPECT_NEAR(first.x, second.x, 0.1f);
    EXPECT_GT(first.y, second.y + 40);
    // Hebrew is read from the right, so here the right ends meet, while the longer line still
    // begins at the label's left edge.
    const auto [above, below] = endsOfLines("אבגד הו");
    EXPECT_NEAR(above.x, first.x, 0.1f);
    EXPECT_NEAR(above.y, below.y, 0.1f);
    EXPECT_NEAR(label.EndOfText().x, below.x, 0.1f) << "he writes on there";
}

TEST_F(Labels, TypeThirtyCharactersASecond) {
    UILabel& label = Add("0123456789", {500, 60});
    label.typingLookahead = 0;
    label.typingOnStart = true;
    // typingOnStart was set after the label had been added, so the label is turned off and on to
    // start with it.
    label.SetEnabled(false);
    label.SetEnabled(true);
    Frames(1);
    EXPECT_LT(Vertices(label).size(), 3 * 4u);
    Frames(10);
    EXPECT_NEAR(Vertices(label).size() / 4.0, 6.5, 1.5);
    label.CanIncrementTypingProgress = false;
    Frames(2);
    EXPECT_TRUE(Vertices(label).empty());
    label.CanIncrementTypingProgress = true;
    Frames(30);
    EXPECT_EQ(Vertices(label).size(), 40u);
}

TEST_F(Labels, HearOfRebuiltFontsWheneverTheyGotThem) {
    UILabel& label = Add("ab", {100, 50});
    Frames(1);
    Letters others;
    label.font = others.font;
    label.SetText("abc");
    Frames(1);
    // The label has to listen to the font it has now and no longer to the one before.
    others.even->Rebuilt.Raise();
    EXPECT_TRUE(label.IsMarkedForChange());
    Frames(1);
    letters.even->Rebuilt.Raise();
    EXPECT_FALSE(label.IsMarkedForChange());
    // The label outlives this test's own font otherwise, as the screen is taken down later than
    // others.
    label.GetObject().DestroyNow();
}

TEST_F(Labels, AreLaidOutAnewWhenTheirFontHasChanged) {
    UILabel& label = Add("ab\nab", {200, 100});
    Frames(1);
    EXPECT_EQ(label.ShownSize(), 50);
    letters.font.lineSpacingModifier = 1;
    letters.font.MarkAsDirty();
    Frames(1);
    // With a modifier of 1 the second line starts two sizes below the first, so both take three
    // sizes, and 100 / 3 fits.
    EXPECT_NEAR(label.ShownSize(), 100 / 3.f, 0.5f);
}

TEST_F(Labels, MayHaveAMaterialOfTheirOwnAsMayTheirCopies) {
    UILabel& label = Add("ab", {100, 50});
    Frames(1);
    const size_t count = Vertices(label).size();
    Material shining("Shining");
    Object& object = label.GetObject();
    // Turned off so that the new component has its label and material before it becomes active.
    object.SetActive(false);
    auto& own = object.Add<UILabelFontMaterialOverrider>();
    own.label = label;
    own.fontOverrideMaterial = shining;
    object.SetActive(true);
    Object& copy = object.Copy();
    // With the original gone, the copy can only draw by what it holds itself.
    object.DestroyNow();
    Frames(1);
    std::vector<engine::Submesh> drawn;
    copy.Get<UILabel>()->Collect(drawn);
    ASSERT_EQ(drawn.size(), 1u);
    EXPECT_EQ(drawn[0].mesh->vertices.size(), count);
    EXPECT_EQ(drawn[0].material, &shining);
    EXPECT_EQ(shining.texture, letters.font.GetMaterial()->texture);
    // Goes before the material, which ends with this test.
    copy.DestroyNow();
}

}  // namespace
}  // namespace ui
