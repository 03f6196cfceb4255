/*
 * Checks the counts of AdTargeting by raising films, loads and changes of the clock, and then
 * reading what it would tell the service. One test looks into the saved days directly, and the
 * last one restarts the game to see that the answers come from the save.
 */
#include "engine/base/Durations.h"
#include "game/features/ads/reports/AdTargeting.h"

#include "game/feature/testing/TestGame.h"

namespace features::ads {
namespace {

TEST(AdTargetingTest, TellsOfTheLastSevenDaysOfPlay) {
    TestGame game;
    const auto told = [&](const char* what) { return game.Get<AdTargeting>().AboutFilms()[what].Number(); };
    EXPECT_EQ(told("levelsCompletedSinceLastAdWatched"), -1);
    EXPECT_EQ(told("maxECPMValue"), -1);
    // Nine days with one film each, of which the last seven are kept: 7 and not 9. AdTargeting is
    // asked for each time before the film, so that it is there to count it.
    for (int day = 0; day < 9; ++day) {
        game.Get<AdTargeting>();
        game.Get<Films>().Watched.Raise({});
        game.Away(oneDay);
    }
    EXPECT_EQ(told("adsWatchedLast7ActiveDays"), 7);
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(4);
    EXPECT_EQ(told("levelsCompletedSinceLastAdWatched"), 4);
    // Makes 10 and 30 for a thousand, while the 0 is left out: the average is 20 and not 13.3. No
    // format is given, so this relies on a film being the default.
    for (double revenue : {0.01, 0.0, 0.03})
        game.Get<AdNetwork>().Happened.Raise(AdEvent::Loaded, {.Revenue = revenue});
    EXPECT_FLOAT_EQ(told("lifetimeAverageECPMValue"), 20);
    EXPECT_FLOAT_EQ(told("maxECPMValue"), 30);
}

TEST(AdTargetingTest, ItsDaysAreThoseOfTheService) {
    TestGame game;
    auto& targeting = game.Get<AdTargeting>();
    // The offsets lie 26 hours apart, so whatever the time, local dates would give at least two
    // days. By UTC it is one.
    for (const int hours : {-13, 0, 13}) {
        engine::Clock::SetUtcOffsetSeconds(hours * 3600);
        game.Get<Films>().Watched.Raise({});
    }
    engine::Clock::SetUtcOffsetSeconds(0);
    EXPECT_EQ(targeting.state->Entries.size(), 1);
    const DateTime today = targeting.state->Entries.front().Day;
    // Tomorrow, today, tomorrow: the first adds an entry, and the other two have to find theirs
    // again, though today is no longer the last in the list.
    for (const int clock : {1, 0, 1}) targeting.state->Today(today.AddSeconds(clock * oneDay));
    EXPECT_EQ(targeting.state->Entries.size(), 2) << "a clock that was ahead makes no day count twice";
}

TEST(AdTargetingTest, TellsHowManyLevelsComeAfterTheNextOne) {
    TestGame game;
    auto& levels = game.Get<levelplay::MainLevelsManager>();
    // The last level by its index, which counts from 0.
    levels.SetCurrentLevel(levels.NumberOfAvailableLevels() - 1);
    EXPECT_EQ(game.Get<AdTargeting>().AboutProgress()["levelsLeftInMainProgression"].Int(), 0);
}

// The service asks before the map comes, and with it the story.
TEST(AdTargetingTest, TellsOfTheSameChapterAtTheStartAndLater) {
    TestGame game;
    // Returns a copy of the field, as the object it is taken from is gone after the call.
    const auto told = [&](const char* what) { return game.Get<AdTargeting>().AboutProgress()[what]; };
    EXPECT_EQ(told("osMajorVersion").Text(), "14") << "as players know it";
    EXPECT_EQ(told("chapterNo").Int(), 1) << "where he is about to begin";
    auto& stories = game.Get<story::StorylineProgressionCollection>();
    stories.BuildStorylines();
    stories.InitializeStorylines();
    auto& main = stories.GetMainStorylineProgression();
    main.GotoChapter(3);
    for (const size_t task : {0, 1}) main.CompleteTask(*main.AllTasks().at(task));
    // What the tasks still open in chapter 3 cost, counted from the running story; after the
    // restart the same sum has to come from the saved one. The player has no stars here, so the
    // surplus is just that sum below zero.
    int64_t missing = 0;
    for (auto* task : main.AllTasks()) missing += main.IsTaskCompleted(task->ID) ? 0 : task->StarsRequired;
    game.Frames(1);  // it is saved
    game.Kill();
    EXPECT_EQ(told("chapterNo").Int(), 3);
    EXPECT_EQ(told("starsAmountSurplus").Int(), -missing);
}

}  // namespace
}  // namespace features::ads
