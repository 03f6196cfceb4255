#include "game/feature/testing/TestGame.h"
#include "game/home/HomeStory.h"
#include "game/persistence/UserSettings.h"
#include "game/story/spare/StartChapter.h"

using namespace story;

TEST(StartChapterTest, OnlyANewPlayerBeginsElsewhereAndIsNotTold) {
    features::TestGame game;
    game.Get<home::HomeStory>();
    game.ShowMap();
    auto& stories = game.Get<StorylineProgressionCollection>();
    auto& main = stories.GetMainStorylineProgression();
    const auto start = [&](int first) {
        return StartChapter(game.Get<persistence::UserSettings>(), stories, game.Get<StoryProgressCheater>(), first);
    };
    start(0).Activate();
    EXPECT_EQ(main.CurrentChapter(), 1);
    EXPECT_FALSE(start(0).ShouldHideChapterNumber());

    auto third = start(3);
    third.Activate();
    EXPECT_EQ(main.CurrentChapter(), 3);
    EXPECT_TRUE(third.ShouldHideChapterNumber() && third.ShouldHidePlaces() && third.ShouldHidePlace(""));
    EXPECT_FALSE(third.ShouldHidePlace("Pond"));
    start(2).Activate();
    EXPECT_EQ(main.CurrentChapter(), 3) << "he is on his way";
}
