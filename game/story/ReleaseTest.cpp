#include "game/story/Release.h"

#include "engine/assets/Resources.h"
#include "game/backend/LiveContent.h"
#include "game/economy/Inventory.h"
#include "game/feature/testing/TestGame.h"
#include "game/liveops/FeatureManager.h"
#include "game/persistence/UserSettings.h"
#include "game/story/Story.h"
#include "game/story/TaskPanel.h"

using namespace story;
using features::TestGame;

namespace {

void FinishDay(StorylineProgression& main, int day) {
    main.JumpTo(day);
    while (!main.GetActiveTasks().empty() || main.GetFirstPendingIntroTask())
        main.CompleteTask(main.GetActiveTasks().empty() ? *main.GetFirstPendingIntroTask()
                                                        : *main.GetActiveTasks().front());
}

backend::FeatureDTO Release(int last, std::string id, int64_t end) {
    Json meta = Json::Object{
        {"MaxChapterForStories", Json::Array{Json::Object{{"StoryId", "Main"}, {"MaxAvailableChapter", last}}}}};
    return {.Id = std::move(id), .Type = "vistel-release", .EndAt = end, .Meta = std::move(meta), .MetaVersion = 3};
}

void OpenDays(TestGame& game, int last, std::string id = "later") {
    game.Schedule({Release(last, std::move(id), game.Now() + 60)});
}

}  // namespace

TEST(ReleaseTest, ADayOpensWithItsDateAndStaysOpen) {
    TestGame game;
    auto& chapters = game.Get<AvailableChapters>();
    EXPECT_EQ(chapters.GetMaxAvailableChapter("Main"), 3);
    EXPECT_EQ(chapters.GetMaxAvailableChapter("Nobody's"), 0);

    auto& storylines = game.Get<StorylineProgressionCollection>();
    storylines.BuildStorylines();
    auto& main = storylines.GetMainStorylineProgression();
    FinishDay(main, 3);
    EXPECT_EQ(main.CurrentChapter(), 3);  // its last task waits for the next day
    EXPECT_EQ(WordsBetweenDays(main), "Next: " + main.AllTasks().back()->GetLocalizedTitle());

    OpenDays(game, 9);
    EXPECT_EQ(chapters.GetMaxReleasedChapter("Main"), 9);
    const int last = main.ChapterCount();
    EXPECT_EQ(chapters.GetMaxAvailableChapter("Main"), last);
    EXPECT_EQ(main.GetActiveTasks().size(), 1);
    FinishDay(main, last);
    EXPECT_EQ(WordsBetweenDays(main), "Good night! A new day is coming.");

    game.Seconds(61);
    OpenDays(game, 12, "the next one");  // follows at once on the one before
    EXPECT_EQ(chapters.GetMaxReleasedChapter("Main"), 12);
    game.Away(3600);
    game.Schedule({});
    EXPECT_EQ(game.Get<AvailableChapters>().GetMaxReleasedChapter("Main"), 12);
}

TEST(ReleaseTest, OfTwoReleasesTheSecondFollowsWhenThePlayerComesToTheMap) {
    TestGame game;
    auto& chapters = game.Get<AvailableChapters>();
    int told = 0;
    game.Schedule({Release(4, "first", game.Now() + 60), Release(5, "second", game.Now() + 3600)});
    EXPECT_EQ(chapters.GetMaxReleasedChapter("Main"), 4);
    On updated{chapters.OnAvailableChaptersUpdated, [&] { ++told; }};
    const auto comeToMap = [&] { game.Get<liveops::FeatureManager>().MomentCame.Raise(liveops::Moment::Map); };
    comeToMap();
    EXPECT_EQ(told, 0);
    game.Seconds(61);
    comeToMap();
    EXPECT_EQ(chapters.GetMaxReleasedChapter("Main"), 5);
    EXPECT_EQ(told, 1);
}

TEST(ReleaseTest, TheGardenKnowsWhichStoriesPlayThere) {
    TestGame game;
    const auto storylines = game.Get<content::IVistelAssetLoader>().LoadAsset<StorylineDatabase>();
    EXPECT_TRUE(Contains(storylines->GetStorylinesInMap("Main"), std::string(StorylineDatabase::Main)));
}

// Each level that is won for the first time gives one.
TEST(ReleaseTest, ThereAreEnoughStarsForAllDays) {
    TestGame game;
    int stars = 0;
    for (auto& task : game.Get<content::IVistelAssetLoader>().LoadAsset<TaskInfoDatabase>()->tasks)
        if (task.StorylineId == StorylineDatabase::Main) stars += task.StarsRequired;
    EXPECT_LE(stars, std::ssize(engine::Resources::List("Levels"))) << "a new day needs new levels";
}

// Three days are there at once. Whoever has spent the stars of all days before the next one finds it open.
TEST(ReleaseTest, WhoWinsTwoLevelsADayNeverWaitsForADate) {
    TestGame game;
    const auto tasks = game.Get<content::IVistelAssetLoader>().LoadAsset<TaskInfoDatabase>();
    const Json schedule = Json::Parse(*engine::Resources::ReadFile("Schedule/schedule", ".json"));
    std::map<int64_t, std::string> opens;  // each later day, and when
    for (auto& [name, event] : schedule.Entries())
        if (event["type"].Text() == "vistel-release")
            opens[event["meta"]["MaxChapterForStories"].Items().front()["MaxAvailableChapter"].Int()] =
                event["start"].Text();
    ASSERT_GE(opens.size(), 3u);
    int stars = 0, next = 1;
    for (auto& [day, start] : opens) {
        for (; next < day; ++next)
            for (auto* task : tasks->GetTasksInChapter({StorylineDatabase::Main, next})) stars += task->StarsRequired;
        EXPECT_LE(std::stoi(start) * 2, stars) << "day " << day;
    }
}

TEST(GiftsTest, EachGiftOfADayIsGivenOnceItsPartOfTheTasksIsDone) {
    TestGame game;
    game.Configure(R"({"StoryConfig": {
        "Rewards": [{"Chapter": 1, "Chapter Progression": 0.2, "Items": [{"Type": "Coin", "Amount": 1}]},
                    {"Chapter": 1, "Chapter Progression": 0.3, "Items": [{"Type": "Coin", "Amount": 10}]},
                    {"Chapter": 1, "Chapter Progression": 1, "Items": [{"Type": "Coin", "Amount": 100}]}],
        "DefaultRewards": [{"Rule": "Even", "Items": [{"Type": "Coin", "Amount": 1000}]}, {"Rule": "Odd"}]}})");
    auto& gifts = game.Get<StoryRewards>();
    auto& storylines = game.Get<StorylineProgressionCollection>();
    storylines.BuildStorylines();
    storylines.InitializeStorylines();
    auto& main = storylines.GetMainStorylineProgression();
    auto& inventory = game.Get<economy::InventoryService>();
    const int before = inventory.Coins();

    std::vector<int> coins, visible;
    main.CompleteTask(*main.GetFirstPendingIntroTask());
    while (main.CurrentChapter() == 1) {
        main.CompleteTask(*main.GetActiveTasks().front());
        Fiber giving(gifts.Give(&main));
        coins.push_back(inventory.Coins() - before);
        visible.push_back(static_cast<int>(gifts.GetVisibleChapterRewards(main).size()));
    }
    EXPECT_EQ(coins, (std::vector{0, 11, 11, 11, 11, 111, 111}));
    EXPECT_EQ(visible, (std::vector{3, 3, 1, 1, 1, 1, 1}));
    EXPECT_EQ(game.Get<persistence::UserSettings>().GetSettings<MainStorylinePersistableState>()->GiftsChecksum,
              gifts.Checksum());

    const IStoryRewardDefinition slice;
    gifts.RegisterStorylineRewardsGetter("Cake", [&](int) { return StoryRewards::Gifts{&slice}; });
    EXPECT_EQ(gifts.GetRewardsForChapter({"Cake", 1}), StoryRewards::Gifts{&slice});
    EXPECT_EQ(gifts.GetRewardsForChapter({"Main", 1}).size(), 3);
}

TEST(GiftsTest, WhatTwoPhonesHaveGivenIsTakenBackOnceAndNothingElse) {
    struct Both {
        float last, there;
        int began, coins;
        bool hadOthersThere = false, areOthersNow = false;
        int day = 0;  // on which the two met last
    };
    for (auto [last, there, began, coins, hadOthersThere, areOthersNow, day] :
         {Both{1.25f, 1.4f, 1, 10},                // the first was given before
          {0, 1.4f, 1, 11},                        // none was
          {0, 3.4f, 3, 11},                        // nor could he play the first two days
          {0, 1.4f, 1, 0, true},                   // he would lose what he never had
          {0, 1.4f, 1, 0, false, true},            // the same
          {1.25f, 3.4f, 1, 11, false, false, 3}})  // the earlier days had no gifts then
    {
        SCOPED_TRACE(fmt::format("from {} to {}, begun on day {}", last, there, began));
        TestGame game;
        game.Configure(R"({"StoryConfig": {"Rewards": [], "DefaultRewards": [
            {"Rule": "Odd", "Chapter Progression": 0.2, "Items": [{"Type": "Coin", "Amount": 1}]},
            {"Rule": "Odd", "Chapter Progression": 0.3, "Items": [{"Type": "Coin", "Amount": 10}]},
            {"Rule": "Even", "Chapter Progression": 1, "Items": [{"Type": "Coin", "Amount": 100}]}]}})");
        auto& gifts = game.Get<StoryRewards>();
        auto& inventory = game.Get<economy::InventoryService>();
        constexpr int before = 1000;
        inventory.Set(economy::InventoryItem::Coin, before, std::nullopt);
        auto& settings = game.Get<persistence::UserSettings>();
        settings.GetSettings<StartChapterPersistableState>()->Chapter = began;
        auto& mine = *settings.GetSettings<MainStorylinePersistableState>();
        MainStorylinePersistableState other, both;
        both.LastClaimedReward = last;
        both.CurrentChapter = day;
        mine.LastClaimedReward = other.LastClaimedReward = there;
        mine.GiftsChecksum = gifts.Checksum();
        other.GiftsChecksum = gifts.Checksum() + (hadOthersThere ? 1 : 0);
        mine.MergeFromOther(other, &both);
        if (areOthersNow)
            game.Configure(R"({"StoryConfig": {"Rewards": [], "DefaultRewards": [
                {"Rule": "Odd", "Chapter Progression": 0.2, "Items": [{"Type": "Coin", "Amount": 150}]}]}})");
        for (int times = 0; times < 2; ++times) {
            settings.SettingsSynced.Raise();
            EXPECT_EQ(before - inventory.Coins(), coins);
        }
    }
}
