#include "game/views/MultiLabel.h"

#include "engine/base/Clock.h"
#include "engine/graphics/Font.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "game/ui/Fonts.h"

namespace views {
namespace {

// Every character is half its size wide.
class MultiLabels : public testing::Test {
protected:
    MultiLabels() {
        engine::Clock::MakeVirtual();
        font.engineFont = *even;
    }
    ~MultiLabels() override { engine::Scene::Clear(); }

    UIMultiLabel& Add(const std::string& text, Vec2 size) {
        Object& object = Object::Create("text");
        object.Add<UIElement>().mSize = size;
        auto& label = object.Add<UIMultiLabel>();
        label.defaultFont = font;
        label.AddTagStyle("big", 40);
        label.SetText(text);
        return label;
    }
    static void Frames(int count) {
        for (int i = 0; i < count; ++i) engine::Application::Step(0.02f);
    }
    static std::string Shown(const UIMultiLabel& label) {
        std::string result;
        for (auto& line : label.LabelLines()) {
            for (auto& run : line) {
                const Vec2 at = run->Element()->LocalPosition();
                result += fmt::format("{}({:g} {:g}) ", run->text, at.x, at.y);
            }
            result += "| ";
        }
        return result;
    }
    std::unique_ptr<engine::Font> even = engine::Font::MakeEven();
    UIDynamicFont font;
};

std::string Written(const SplitText& lines) {
    std::string result;
    for (auto& line : lines) {
        for (auto& run : line) {
            result += run.Text;
            for (auto& tag : run.Tags) result += "^" + tag;
            result += ";";
        }
        result += "|";
    }
    return result;
}

TEST_F(MultiLabels, ReadTheirMarkup) {
    const std::tuple<const char*, const char*, bool> cases[] = {
        {"plain", "plain;|", false},
        {"", "|", false},
        {"a<b>b<c>c</c></b>d", "a;b^b;c^b^c;d;|", false},
        {"a\n\nb\n", "a;|;|b;|", false + 0},
        {"<b>a\n</b>b", "a^b;|b;|", false},
        {"a</b>c<b>d", "a;c;d^b;|", true},
        {"<a><b>x</a>y", "x^a^b;y^a^b;|", true},
        {"1 < 2 > <> <a b> </>", "1 < 2 > <> <a b> </>;|", false},
        {"<\xC3\xA4>x", "x^\xC3\xA4;|", true},
        {"<♥> <庭>x</庭> <😀> <…>", "<♥> ;x^庭; <😀> <…>;|", false},
    };
    for (auto& [text, wanted, isWrong] : cases) {
        bool hasErrors = false;
        std::string found = Written(GetSplitText(text, &hasErrors));
        if (std::string_view(text).ends_with('\n')) found.pop_back();
        EXPECT_EQ(found, wanted) << text;
        EXPECT_EQ(hasErrors, isWrong) << text;
    }
}

TEST_F(MultiLabels, BreakLinesWhereTheyFillTheAreaBest) {
    auto wrap = [&](const char* text, Vec2 area) {
        std::string wrapped =
            WrapRichText(GetSplitTextWithSizes(text, [](auto& tag) { return tag == "big" ? 40.f : 20.f; }), area, font);
        std::ranges::replace(wrapped, '\n', '|');
        return wrapped;
    };
    EXPECT_EQ(wrap("aaa bbb ccc", {75, 40}), "aaa bbb|ccc");
    EXPECT_EQ(wrap("aaa bbb ccc", {1000, 20}), "aaa bbb ccc");
    EXPECT_EQ(wrap("aaa-bbb", {50, 40}), "aaa-|bbb");
    EXPECT_EQ(wrap("おにわ\u200Bへ行こう", {50, 40}), "おにわ|へ行こう") << "where a phrase ends";
    EXPECT_EQ(wrap("<verylongtagname>aaa</verylongtagname>", {31, 20}), "<verylongtagname>aaa</verylongtagname>");
    EXPECT_EQ(wrap("", {100, 0}), "");
    EXPECT_FALSE(wrap(std::string(3000, '<').c_str(), {100, 100}).empty());
}

TEST_F(MultiLabels, StandOnOneBaselineAndShrinkToFit) {
    UIMultiLabel& label = Add("ab<big>c</big>\nd", {200, 100});
    // Sizes 20 and 40: baselines at 16 and 32 below the top of their lines.
    EXPECT_EQ(Shown(label), "ab(-10 4) c(10 10) | d(0 -20) | ");
    label.SetPivot(UIPivot::TopLeft);
    EXPECT_EQ(Shown(label), "ab(-90 24) c(-70 30) | d(-95 0) | ");
    GetElement(label.GetObject())->SetSize({20, 100});
    EXPECT_EQ(label.LabelLines()[0][0]->textHeight, 10);
    Frames(2);
    EXPECT_EQ(label.LabelLines()[0][0]->Size(), Vec2(10, 10));

    label.SetText("x<new>y");
    EXPECT_TRUE(label.DoesTextHaveErrors());
    EXPECT_EQ(label.tagStyles.size(), 2u);
    EXPECT_FALSE(label.tagStyles[0].Used);
    EXPECT_TRUE(label.tagStyles[1].Used);
    Frames(1);
    EXPECT_EQ(label.GetObject().FindAllBelow<UISingleLabel>(engine::Inactive::Include).size(), 2u);
}

TEST_F(MultiLabels, StylesAndAlphaReachTheirRuns) {
    UIFontStyle red;
    red.startColor = {1, 0, 0, 0.5f};
    red.effect = LabelEffect::Outline;
    red.sizing = UIFontStyle::Sizing::LocalSpace;
    red.fontSize = 2;
    UIMultiLabel& label = Add("a<big>b</big>", {200, 100});
    label.tagStyles[0].FontStyle = red;
    label.SetAlpha(0.5f);
    EXPECT_EQ(label.LabelLines()[0][0]->color.a, 0.5f);
    EXPECT_EQ(label.LabelLines()[0][1]->color, (Color{1, 0, 0, 0.25f}));
    label.SetText("<big>b</big>a");
    EXPECT_EQ(label.LabelLines()[0][1]->effectStyle, LabelEffect::None);
    EXPECT_EQ(label.LabelLines()[0][1]->GetTransform().LocalScale(), Vec3(1));
    EXPECT_EQ(label.LabelLines()[0][1]->color, (Color{1, 1, 1, 0.5f}));
}

TEST_F(MultiLabels, TypeOneRunAfterTheOther) {
    UIMultiLabel& label = Add("abc<big>def</big>\n\nghi\n", {400, 200});
    Frames(1);
    EXPECT_EQ(label.UiMultiLabelTypewriter.NormalizedTypingProgress(), 1);  // without the effect: all at once
    label.useTypewriterEffect = true;
    label.SetText(label.Text());
    auto progress = [&](int line, int run) { return label.LabelLines()[line][run]->typingProgress; };
    Frames(4);
    EXPECT_GT(progress(0, 0), 0);
    EXPECT_LT(progress(0, 0), 1);
    EXPECT_EQ(progress(0, 1), 0);
    Frames(6);
    EXPECT_EQ(progress(0, 0), 1);
    EXPECT_GT(progress(0, 1), 0);
    EXPECT_EQ(progress(2, 0), 0);
    Frames(30);  // past an empty line, and a last one without any run
    EXPECT_EQ(label.UiMultiLabelTypewriter.NormalizedTypingProgress(), 1);

    label.SetText("abc<big>def</big>\nghi");
    EXPECT_EQ(progress(0, 0), 0);  // also in the frame that is drawn now
    Frames(12);
    label.useTypewriterEffect = false;
    label.SetText("x");  // fewer runs than were typed
    label.useTypewriterEffect = true;
    label.UiMultiLabelTypewriter.SetNormalizedTypingProgress(0);
    Frames(3);
    EXPECT_EQ(progress(0, 0), 1);

    label.sizingMode = MultiLabelSizingMode::WordWrap;
    label.SetText("one two three four");
    Frames(3);
    GetElement(label.GetObject())->SetSizeAndDoLayout({60, 300});
    ASSERT_GT(label.LabelLines().size(), 1u);
    EXPECT_EQ(progress(1, 0), 0) << "a line that another window brings waits for its turn";
}

}  // namespace
}  // namespace views
