#include "game/levelplay/DownloadedLevels.h"

#include "engine/assets/Resources.h"
#include "engine/device/WebTrouble.h"
#include "game/analytics/Analytics.h"
#include "game/backend/LiveContent.h"
#include "game/content/ListedBundlesTestTypes.h"
#include "game/feature/testing/TestGame.h"
#include "game/home/HomeScreen.h"
#include "game/home/MapButtons.h"
#include "game/levelplay/LevelFlows.h"
#include "game/levelplay/LevelLimit.h"
#include "game/levelplay/MainLevels.h"
#include "game/match3/Level.h"
#include "game/ui/Label.h"

using namespace levelplay;
using content::ListedSite;

namespace {

class DownloadedLevelsTest : public testing::Test {
protected:
    DownloadedLevelsTest() { game.Get<ManagedLevelBundles>(); }

    // The service lists these files for "Main", and for the texts.
    void List(const std::string& levels, const std::string& texts = {}) {
        site.List(game.Get<content::ManualAssetBundlesHandler>(), {{"Main", levels}, {"LocalizedTranslations", texts}});
        game.Frames(5);
    }
    static std::string Levels(int count, std::vector<std::pair<std::string, std::string>> entries = {}) {
        entries.emplace_back("Mainleveldatabase.json", R"({"class": "LevelDatabase", "folder": "Levels"})");
        const std::string level = engine::Resources::ReadFile("Levels/001", ".json").value();
        for (int i = 1; i <= count; ++i) entries.emplace_back(fmt::format("Levels/{:03}.json", i), level);
        return ListedSite::Pack(entries);
    }
    static int Count() { return LevelDatabaseCollection::Get("Main").NumberOfAvailableLevels(); }

    ListedSite site;
    features::TestGame game;
};

}  // namespace

TEST_F(DownloadedLevelsTest, NewLevelsComeBetweenTwoVisits) {
    const int own = Count();
    const std::string three = "Main_levels_27_4f0c.assetbundle";  // as the service names them
    site.files = {{"two", Levels(2)}, {three, Levels(3)}, {"rubbish", "rubbish"}};
    List("two");
    EXPECT_EQ(Count(), 2);
    EXPECT_EQ(LevelDatabaseCollection::Get("Main").Version(), "two");
    EXPECT_EQ(LevelProxy("Main", 1).LocationData().AssetBundleUrl, "https://news.garden/two");
    EXPECT_FALSE(LevelProxy("Main", 1).LevelAsset().contentHash.empty());

    auto flow = game.Get<PlayFlowFactory>().CreateCorePlayFlow(LevelProxy("Main", 0), nullptr);
    auto& played = LevelProxy("Main", 0).LevelAsset();
    List(three);
    EXPECT_EQ(Count(), 2) << "nothing changes while he plays";
    EXPECT_EQ(&LevelProxy("Main", 0).LevelAsset(), &played);
    flow->PlayFlowEnded.Raise();
    EXPECT_EQ(Count(), 3);
    EXPECT_EQ(LevelDatabaseCollection::Get("Main").Version(), "LevelDatabase 27");

    List("rubbish");
    EXPECT_EQ(Count(), own) << "what can't be read leaves the game's own";
    engine::WebOffline();
    List("two");
    engine::WebOk();
    EXPECT_EQ(Count(), 2) << "it was there already";
    List("");
    EXPECT_EQ(Count(), own);
}

TEST_F(DownloadedLevelsTest, WhoHasWonAllSeesThatThereAreMore) {
    site.files = {{"two", Levels(2)}, {"three", Levels(3)}};
    List("two");
    game.Get<MainLevelsManager>().SetCurrentLevel(2);
    game.ShowMap();
    auto& play = *game.View<home::MainMapButtonsView>()->GetObject().FindBelow<home::PlayLevelButtonAnimations>();
    EXPECT_EQ(play.levelLabel->text, "");
    List("three");
    EXPECT_EQ(play.levelLabel->text, "3");
    List("");  // gives back what it has loaded
}

// What is at a place may be another level now.
TEST_F(DownloadedLevelsTest, LevelsBringWhatTheyExplain) {
    const std::string lesson = R"({"class": "TutorialAsset", "steps": [{"message": "Tap"}]})";
    site.files = {{"bare", Levels(2)}, {"taught", Levels(2, {{"Tutorials/002.json", lesson}})}};
    List("bare");
    EXPECT_TRUE(LevelProxy("Main", 0).HasTutorial()) << "the game has one of its own";
    List("taught");
    EXPECT_FALSE(LevelProxy("Main", 0).HasTutorial());
    EXPECT_TRUE(LevelProxy("Main", 1).HasTutorial());
    List("");
}

TEST_F(DownloadedLevelsTest, OneThatThisGameCantPlayHoldsNobodyUp) {
    const int own = Count();
    const std::string newer = R"({"goals": [{"piece": "NoSuchPiece", "count": 1}], "colors": ["Red", "Blue"],
                                  "legend": {"S": "NoSuchPiece"}, "board": ["..S", "..."]})";
    site.files = {{"newer", Levels(0, {{"Levels/001.json", newer}, {"Levels/002.json", newer}})}};
    List("newer");
    ASSERT_EQ(Count(), 2);
    game.ShowMap();
    game.Get<LevelFlows>().StartNextLevelFlow();
    game.Play(
        "until LevelStartView\ntap LevelStartView(Clone)/panel/play\ntap LevelCantBePlayedView(Clone)/panel/ok\n"
        "gone LevelCantBePlayedView\nwait 1");
    EXPECT_EQ(Count(), own);
    game.WinLevel();
    List("");
}

TEST_F(DownloadedLevelsTest, ADayOpensWithTheLevelsThatItNeeds) {
    game.Get<LevelLimiterSystemComposer>();
    auto& chapters = game.Get<story::AvailableChapters>();
    const int before = chapters.GetMaxReleasedChapter("Main");
    const auto release = [&](int chapter, int revision) {
        const Json day = Json::Object{{"StoryId", "Main"}, {"MaxAvailableChapter", chapter}};
        game.Schedule({{.Id = fmt::format("day {}", chapter),
                        .Type = "vistel-release",
                        .EndAt = game.Now() + 3600,
                        .Meta = Json::Object{{"MaxChapterForStories", Json::Array{day}},
                                             {"MinimumLevelDatabaseRevision", revision}},
                        .MetaVersion = 3}});
    };
    release(before + 1, LevelDatabaseCollection::Get("Main").DatabaseRevision() + 1);
    EXPECT_EQ(chapters.GetMaxReleasedChapter("Main"), before);
    const std::string newer = "Main_levels_999999999_4f0c.assetbundle";
    site.files = {{newer, Levels(2)}, {"two", Levels(2)}};
    List(newer);
    EXPECT_EQ(chapters.GetMaxReleasedChapter("Main"), before + 1);
    List("two");
    release(before + 2, 0);
    EXPECT_EQ(chapters.GetMaxReleasedChapter("Main"), before + 2) << "it needs none, whatever these are";
    List("");
}

TEST_F(DownloadedLevelsTest, TextsAreMendedLater) {
    game.Get<content::LocalizationClientSystem>();
    auto texts = [](const std::string& text) {
        return ListedSite::Pack({{"Keys.json", fmt::format(R"(["{}"])", TranslationKey("Play"))},
                                 {"DE.json", R"(["Los geht's"])"},
                                 {"EN.json", "[\"" + text + "\"]"}});
    };
    site.files = {{"a", texts("Let's play")}, {"b", "rubbish"}};
    List("", "a");
    EXPECT_EQ(L::Get("Play"), "Let's play");
    SetLanguage(LanguageCode::DE);
    EXPECT_EQ(L::Get("Play"), "Los geht's");
    ResetLanguage();
    EXPECT_EQ(L::Get("Play"), "Let's play");
    EXPECT_FALSE(game.Get<analytics::Analytics>().Last("clientError"));
    List("", "b");
    EXPECT_EQ(L::Get("Play"), "Let's play");
    EXPECT_TRUE(game.Get<analytics::Analytics>().Last("clientError")) << "somebody has published rubbish";
}
