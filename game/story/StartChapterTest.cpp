#include "game/story/StartChapter.h"

#include "game/feature/testing/TestGame.h"
#include "game/features/garden/locations/LocationHub.h"
#include "game/home/HomeStory.h"
#include "game/map/PropsModel.h"
#include "game/persistence/UserSettings.h"
#include "game/story/TaskPanel.h"

using namespace story;

namespace {

struct StartChapterTest : testing::Test {
    // A start of the game, while the service says so.
    void Open(int first) {
        game.Get<ConfigurationService>().Update(
            Json::Parse(fmt::format(R"({{"StartChapter": {{"Chapter": {}, "HiddenPlaces": ["Woods"]}}}})", first)));
        game.Get<home::HomeStory>();
        game.Get<TaskPanel>();
        game.ShowMap();
    }
    StorylineProgression& Main() { return game.Get<StorylineProgressionCollection>().GetMainStorylineProgression(); }
    void Play(int day) {  // up to there
        Main().GotoChapter(day);
        game.Get<persistence::UserSettings>().SaveLocalSettings();
        game.Frames(1);
        game.Kill();
    }
    std::string Places() {
        std::string places;
        for (auto& entry : game.Get<features::locations::LocationHub>().GetEntries())
            places += entry.location->mapId + " ";
        return places;
    }
    bool HasPlaces() { return !Places().empty(); }
    features::TestGame game;
};

}  // namespace

TEST_F(StartChapterTest, ANewPlayerBeginsThereAndIsNotTold) {
    Open(3);
    EXPECT_EQ(Main().CurrentChapter(), 3);
    EXPECT_FALSE(HasPlaces());
    EXPECT_EQ(game.Get<map::PropsModel>().GetPropSkin("Cake"), 1) << "it was kept for Odrin on the first day";
    const auto& start = game.Get<StartChapter>();
    EXPECT_EQ(start.First(), 3);
    EXPECT_EQ(start.WithoutDay("Day 3", "Tag 3"), "");
    EXPECT_EQ(start.WithoutDay("Day 3 \"A confession\"", "Tag 3 \"Ein Geständnis\""), "\"Ein Geständnis\"");
    EXPECT_EQ(start.WithoutDay("Day 3 \"A confession\"", "Día 3 \"Una confesión\""), "\"Una confesión\"");
    EXPECT_EQ(start.WithoutDay("3 days later", "3 Tage später"), "3 Tage später");

    Play(4);
    Open(3);
    EXPECT_EQ(Main().CurrentChapter(), 4) << "only once";
    Play(33);
    Open(3);
    EXPECT_EQ(Places(), "Main House Hill ");
    game.Kill();
    Open(0);
    EXPECT_EQ(Places(), "Main House Woods Hill ") << "the trial is over";
    EXPECT_EQ(game.Get<StartChapter>().First(), 3) << "the lessons of his first day go on";
}

TEST_F(StartChapterTest, WhoIsOnHisWayStaysThere) {
    Open(0);
    EXPECT_EQ(Main().CurrentChapter(), 1);
    Play(3);
    Open(5);
    EXPECT_EQ(Main().CurrentChapter(), 3);
    EXPECT_TRUE(HasPlaces());
    EXPECT_TRUE(game.Get<StartChapter>().ShouldHideChapterNumber()) << "others near him may have begun elsewhere";
}

TEST_F(StartChapterTest, WhoHasDoneAThirdOfTheFirstDayGoesOnWithIt) {
    Open(0);
    while (Main().GetChapterProgressionNormalized() < 0.3f) {
        const auto open = Main().GetActiveTasks();
        if (open.empty()) Main().SetTaskActive(*Main().GetFirstPendingIntroTask());
        if (!open.empty()) Main().CompleteTask(*open.front());
    }
    game.Frames(1);
    game.Kill();
    Open(3);
    EXPECT_EQ(Main().CurrentChapter(), 1);
}

TEST_F(StartChapterTest, WhoBeginsOnTheFirstDayDoesSoOnlyOnce) {
    Open(1);
    const auto& intro = *Main().GetFirstPendingIntroTask();
    Main().SetTaskActive(intro);
    Main().CompleteTask(intro);
    ASSERT_EQ(Main().GetActiveTasks().size(), 1u);
    game.Frames(1);
    game.Kill();
    Open(1);
    EXPECT_EQ(Main().GetActiveTasks().size(), 1u);
}

TEST_F(StartChapterTest, WhoIsOnHisWayOnAnotherPhoneFindsThatHereAsSoonAsHeSignsIn) {
    Open(3);
    auto& settings = game.Get<persistence::UserSettings>();
    persistence::CloudUserSettings account{.UserId = "ann"};
    settings.UserSettingsToHashTable(account.Private, account.Public);
    account.Private["sc"]["startThai"] = false;
    account.Private["st"]["ch"] = 2;
    account.Private["props"] =
        Json::Object{{"sk", Json::Object{{"Fountain", 2}}}, {"ti", Json::Object{{"Fountain", "12/20/2025 08:00:00"}}}};
    settings.MergeFromCloud(account, nullptr);
    settings.SettingsSynced.Raise();
    EXPECT_EQ(Main().CurrentChapter(), 2);
    EXPECT_TRUE(HasPlaces());
    const auto& garden = game.Get<map::PropsModel>();
    EXPECT_EQ(garden.GetPropSkin("Fountain"), 2) << "as he has chosen it there";
    EXPECT_EQ(garden.GetPropSkin("Greenhouse"), -1) << "he has not built it yet";
}
