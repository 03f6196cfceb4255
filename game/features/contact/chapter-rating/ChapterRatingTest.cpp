#include "engine/base/Durations.h"
#include "game/features/contact/chapter-rating/ChapterRating.h"

#include "game/analytics/Analytics.h"
#include "game/backend/LiveContent.h"
#include "game/feature/testing/TestGame.h"
#include "game/ui/Button.h"

using namespace features::chapter_rating;
using features::TestGame;

namespace {

struct ChapterRatingTest : testing::Test {
    // True if he is asked about this day.
    bool Ends(int day) {
        game.Get<ChapterRating>();
        game.Get<story::StoryEvents>().ChapterCompleted.Raise("Main", day);
        flow.Start(game.Get<story::TaskRunner>().PreTaskStarted.InvokeAll(nullptr, nullptr));  // the next day's first
        game.Seconds(1);
        return static_cast<bool>(game.View<ChapterRatingView>());
    }
    void Schedule(const std::string& meta) {
        game.Schedule({{.Id = "r1",
                        .Type = "chapter-rating",
                        .EndAt = game.Now() + engine::oneDay,
                        .Meta = Json::Parse(meta),
                        .MetaVersion = 1}});
    }
    TestGame game;
    Fiber flow;
};

}  // namespace

TEST_F(ChapterRatingTest, AnAnswerIsToldWithItsStarsAndWords) {
    game.Configure(R"({"ChapterRating": {"Enabled": true}})");
    game.Get<ChapterRating>();
    Schedule(R"({"StartChapterNo": 3, "EndChapterNo": 5})");
    EXPECT_FALSE(Ends(2));
    EXPECT_FALSE(Ends(6));
    ASSERT_TRUE(Ends(5));
    auto view = game.View<ChapterRatingView>();
    EXPECT_TRUE(view->confirm->IsButtonDisabled());
    game.Play("tap star4\ntap star2");
    const auto write = [&](const char* keys) { game.Play(fmt::format("tap form/message\n{}\nwait 0.1", keys)); };
    write("type Less tea\nkey escape");
    EXPECT_FALSE(view->Message()) << "he has thought better of it";
    write("type More cake");
    game.Play("tap star2");  // leaves the field
    write("key return\ntype and tea\nkey escape");
    game.Play("tap confirm\nwait 1");
    EXPECT_TRUE(flow.IsTerminated());
    const auto told = *game.Get<analytics::Analytics>().Last("chapterRating");
    EXPECT_EQ(told["Rating"].Int(), 2);
    EXPECT_EQ(told["ChapterNo"].Int(), 5);
    EXPECT_EQ(told["Message"].Text(), "More cake");
    EXPECT_TRUE(told["IsComplete"].Bool());

    ASSERT_TRUE(Ends(3)) << "every day is asked about anew";
    game.Play("tap star4");
    game.View<ChapterRatingView>()->Close();  // something else needs the screen
    game.Seconds(1);
    const auto closed = *game.Get<analytics::Analytics>().Last("chapterRating");
    EXPECT_EQ(closed["Rating"].Int(), 4);
    EXPECT_FALSE(closed["IsComplete"].Bool());
}

TEST_F(ChapterRatingTest, NobodyIsAskedWhileItIsSwitchedOff) {
    game.Configure(R"({"ChapterRating": {"Enabled": false}})");
    game.Get<ChapterRating>();
    Schedule("{}");
    EXPECT_FALSE(Ends(1));
}
