#include "engine/base/Durations.h"
#include "engine/base/Files.h"
#include "game/analytics/Analytics.h"
#include "game/app/OnScreen.h"
#include "game/backend/LiveContent.h"
#include "game/economy/Inventory.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/games/survey/SurveySystem.h"
#include "game/features/games/survey/spare/Authoring.h"
#include "game/foundation/FullScreenManager.h"
#include "game/ui/Label.h"
#include "game/views/StackAnimation.h"

namespace features::survey {

constexpr auto authored = R"({"SurveyData": {
    "Name": {"Text": "Garden"}, "Reward": {"Items": [{"Type": "Coin", "Amount": 100}]},
    "Introduction": {"Text": "Ready?", "LocalizedTexts": [{"Language": "DE", "Text": "Bereit?"}, {"Language": "JA", "Text": ""}]},
    "Pages": [
        {"Layout": "Grid", "PageTitle": {"Text": "One"}, "Questions": [{"Question": {"Text": "Best?"}, "MaxSimultaneousAnswers": 2,
            "Answers": [{"Answer": {"Text": "A"}}, {"Answer": {"Text": "B"}}, {"Answer": {"Text": "C"}}]}]},
        {"Layout": "Grid With Text", "PageTitle": {"Text": "Two"}, "Questions": [{"Question": {"Text": "Wish?"},
            "Answers": [{"Answer": {"Text": "D"}}, {"Answer": {"Text": "E"}}]}]}]}})";

static Survey Authored() { return foundation::JsonSerializer::Decode<SurveyMetaData>(authored)->SurveyData; }

TEST(SurveyTest, OneAnswerTooManyTakesThePlaceOfTheOldest) {
    SurveyRun run(Authored());
    auto& question = run.pages[0].questions[0];
    EXPECT_FALSE(run.pages[0].IsAnswered());
    for (const int answer : {0, 1, 2}) question.Toggle(answer);
    EXPECT_EQ(question.chosen, (std::vector{1, 2}));
    question.Toggle(1);
    EXPECT_TRUE(run.pages[0].IsAnswered());
    question.Toggle(2);
    EXPECT_FALSE(run.pages[0].IsAnswered()) << "nothing is left";

    auto& wish = run.pages[1].questions[0];
    wish.Toggle(0);
    wish.Toggle(SurveyQuestionResult::ownWords);
    wish.written = "A \"fox\"";
    question.Toggle(0);
    EXPECT_EQ(run.AnswersText(), R"([{"question":"Ready?","answers":["No"]},{"question":"Best?","answers":["A"]},)"
                                 R"({"question":"Wish?","answers":["A \"fox\""]}])");
}

TEST(SurveyTest, ATextIsInThePlayersLanguageIfItIsThere) {
    const auto text = Authored().Introduction;
    EXPECT_EQ(text.In("DE"), "Bereit?");
    EXPECT_EQ(text.In("FR"), "Ready?");
    EXPECT_EQ(text.In("JA"), "") << "whoever leaves one empty wants it so";
}

TEST(SurveyTest, ShufflingLosesNoAnswer) {
    Survey survey = Authored();
    survey.ShufflePages = survey.Pages[0].Questions[0].ShuffleAnswers = true;
    std::set<std::string> orders;
    for (int i = 0; i < 100; ++i) {
        const SurveyRun run(survey);
        const auto& page = run.pages[run.pages[0].title.Original == "One" ? 0 : 1];
        std::string order;
        for (auto& answer : page.questions[0].source.Answers) order += answer.Answer.Original;
        orders.insert(order);
    }
    EXPECT_EQ(orders, (std::set<std::string>{"ABC", "ACB", "BAC", "BCA", "CAB", "CBA"}));
}

TEST(SurveyTest, AuthorsKnowTheLanguagesAndAnyOrder) {
    const std::string file = testing::TempDir() + "SupportedLanguages.json";
    engine::Files::Write(file, R"(["EN", "DE", "JA"])");
    EXPECT_EQ(AvailableLanguages(file), (std::vector<std::string>{"EN", "DE", "JA"}));
    engine::Files::Write(file, "{}");
    EXPECT_THROW(AvailableLanguages(file), std::runtime_error);
    std::set<std::vector<int>> orders;
    for (int i = 0; i < 100; ++i) orders.insert(RandomOrder(3));
    EXPECT_EQ(orders.size(), 6u);
    EXPECT_TRUE(RandomOrder(-1).empty());
}

class SurveyInTheGameTest : public testing::Test {
protected:
    SurveyInTheGameTest() { Begin(); }
    void Begin() {
        game.Configure(R"({"Survey": {"Enabled": true},
            "Placements": {"MapIdle": {"Skippable": [{"ID": "SurveyPlacement", "Enabled": true}]}}})");
        system = &game.Get<SurveySystem>();
        game.Schedule({{.Id = "s1", .Type = "survey", .EndAt = end, .Meta = Json::Parse(authored), .MetaVersion = 2}});
        game.ShowMap();
    }
    void Restart() {
        game.Away(60);
        Begin();
    }
    SurveyPageView& Page(const char* title) {
        auto& view = game.Await<SurveyPageView>();
        EXPECT_EQ(view.titleLabel->text, title);
        game.Seconds(0.5f);
        return view;
    }
    int Coins() { return game.Get<InventoryService>().Coins(); }
    Json Told() { return *game.Get<analytics::Analytics>().Last("surveyResult"); }

    TestGame game;
    const int64_t end = game.Now() + oneDay;
    SurveySystem* system = nullptr;
};

TEST_F(SurveyInTheGameTest, WhoeverAnswersAllOfItIsThankedOnce) {
    game.Get<views::ViewStackAnimationSystem>();
    game.Play("tap ok\nwait 1");
    auto& first = Page("One");
    first.NextClicked();
    game.Seconds(1);
    EXPECT_EQ(&Page("One"), &first) << "nothing is answered yet";
    game.Play("tap info\nwait 1");
    EXPECT_EQ(first.GetObject().FindChild("dialog")->transform.LocalScale().x, 0) << "it does not look out behind";
    game.Play("tap ok\nwait 1\ntap Answer2\ntap next\nwait 1");
    Page("Two");
    game.Play("tap back\nwait 1");
    Page("One");
    game.Play("tap next\nwait 1\ntap Answer1\ntap next\nwait 1");  // the earlier answer is still there
    EXPECT_EQ(Coins(), 100) << "given before it is shown";
    EXPECT_EQ(Told()["SurveyAnswers"].Text(),
              R"([{"question":"Ready?","answers":["Yes"]},{"question":"Best?","answers":["B"]},)"
              R"({"question":"Wish?","answers":["D"]}])");
    EXPECT_TRUE(Told()["IsComplete"].Bool());
    Restart();
    game.Seconds(2);
    EXPECT_FALSE(game.View<SurveyIntroductionView>());
    EXPECT_EQ(Coins(), 100);
}

TEST_F(SurveyInTheGameTest, WhoeverClosesItGetsNothingAndIsLeftInPeace) {
    game.Play("tap ok\nwait 1\ntap Answer1\ntap close\nwait 1");
    EXPECT_FALSE(Told()["IsComplete"].Bool());
    EXPECT_EQ(Coins(), 0);
    Restart();
    game.Seconds(2);
    EXPECT_FALSE(game.View<SurveyIntroductionView>());
}

TEST_F(SurveyInTheGameTest, WhoeverDeclinesIsLeftInPeace) {
    game.Await<SurveyIntroductionView>();
    app::FindActive("SurveyIntroductionView(Clone)/panel/close")->Send("OnClick");
    game.Seconds(1);
    ASSERT_TRUE(game.View<SurveyIntroductionView>()) << "this tap was meant for the map";
    game.Play("tap SurveyIntroductionView(Clone)/panel/close\nwait 1");
    EXPECT_FALSE(Told()["IsComplete"].Bool());
    Restart();
    game.Seconds(2);
    EXPECT_FALSE(game.View<SurveyIntroductionView>());
}

TEST_F(SurveyInTheGameTest, WhoeverIsInterruptedIsAskedAgain) {
    game.Play("tap ok\nwait 1\ntap Answer1\ntap next\nwait 1");
    Restart();
    game.Await<SurveyIntroductionView>();
    for (const char* progress : {"wait 1", "tap ok\nwait 1\ntap Answer1\ntap next\nwait 1"}) {
        game.Play(progress);
        Fiber away(game.Get<FullScreenManager>().ChangeToSameScreen());
        game.Seconds(2);
        game.Await<SurveyIntroductionView>();
    }
    EXPECT_EQ(Coins(), 0);
}

}  // namespace features::survey
