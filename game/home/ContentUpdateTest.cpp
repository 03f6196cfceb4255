#include "game/home/ContentUpdate.h"

#include "engine/base/Clock.h"
#include "engine/device/Phone.h"
#include "engine/device/WebTrouble.h"
#include "game/content/ContentAhead.h"
#include "game/content/ListedBundlesTestTypes.h"
#include "game/feature/testing/TestGame.h"
#include "game/home/HomeStory.h"
#include "game/persistence/UserSettings.h"

using namespace home;

namespace {

class ContentUpdateTest : public testing::Test {
protected:
    void Begin(int chapter) {
        game.Get<ContentUpdate>();
        game.Get<HomeStory>();
        game.ShowMap();
        Main().JumpTo(chapter);
        game.Get<story::StoryEvents>().ChapterCompleted.Raise("Main", chapter - 1);
        game.Frames(30);
    }
    story::StorylineProgression& Main() {
        return game.Get<story::StorylineProgressionCollection>().GetMainStorylineProgression();
    }
    // The game's own, with other titles, and perhaps a list of bundles.
    static std::string Manifest(const std::string& title, const std::string& bundles = {}) {
        auto entries =
            engine::Bundle::Open(engine::Bundle::Packaged(content::BundleLocator::EmbeddedBundle))->ReadAll();
        for (auto& [name, text] : entries) {
            if (name != "TaskInfoDatabase.json") continue;
            Json tasks = Json::Parse(text);
            Json renamed{Json::Array{}};
            for (Json task : tasks["tasks"].Items()) {
                task["Title"] = title;
                renamed.Append(task);
            }
            tasks["tasks"] = renamed;
            text = tasks.Write();
        }
        if (!bundles.empty()) entries.emplace_back("AssetBundleUrlDatabase.json", bundles);
        return content::ListedSite::Pack(entries);
    }
    // The same, but one of its databases has another form.
    static std::string Damaged(const std::string& database) {
        auto entries =
            engine::Bundle::Open(engine::Bundle::Packaged(content::BundleLocator::EmbeddedBundle))->ReadAll();
        for (auto& [name, text] : entries)
            if (name == database + ".json") text = Json(Json::Object{{"class", database}, {"tasks", 7}}).Write();
        return content::ListedSite::Pack(entries);
    }
    void List(const std::string& name) {
        site.List(game.Get<content::ManualAssetBundlesHandler>(), {{"ContentManifest", name}});
        game.Frames(5);
    }
    std::string TitleAfterAChangeOfScreen() {
        Fiber change(game.Get<FullScreenManager>().ChangeToSameScreen());
        const auto start = std::chrono::steady_clock::now();  // pictures are read in their own time
        while (!change.IsTerminated() && std::chrono::steady_clock::now() - start < std::chrono::seconds(60))
            game.Frames(1);
        EXPECT_TRUE(change.IsTerminated());
        return Main().AllTasks().at(0)->Title;
    }

    content::ListedSite site;
    features::TestGame game;
};

}  // namespace

TEST_F(ContentUpdateTest, NewContentTakesOverOnTheWayToTheMap) {
    site.files = {{"a", Manifest("First")},
                  {"b", Manifest("Second")},
                  {"rubbish", "rubbish"},
                  {"damaged", Damaged("TaskPropInfoDatabase")},
                  {"other", content::ListedSite::Pack({{"Words.txt", "no story"}})}};
    Begin(3);
    Fiber loading(game.Get<map::MapLoader>().LoadMap("Main"));
    while (!loading.IsTerminated()) game.Frames(1);
    const std::string own = Main().AllTasks().at(0)->Title;
    const auto& revision = game.Get<content::ContentRevision>();
    EXPECT_NE(revision.Get(), "");
    List("a");
    EXPECT_EQ(Main().AllTasks().at(0)->Title, own) << "not while he looks at it";
    EXPECT_EQ(TitleAfterAChangeOfScreen(), "First");
    EXPECT_EQ(revision.Get(), "") << "it names none, and has not that of the game";
    EXPECT_EQ(Main().CurrentChapter(), 3);
    EXPECT_EQ(game.Get<map::Map>().CurrentMap, "Main");
    loading.Start(game.Get<map::MapLoader>().UnloadMap());  // it takes a while to read

    List("b");
    EXPECT_EQ(TitleAfterAChangeOfScreen(), "Second");
    for (const char* unusable : {"rubbish", "damaged", "other"}) {
        List(unusable);
        EXPECT_EQ(TitleAfterAChangeOfScreen(), own) << unusable;
    }
    List("b");
    game.Kill();
    game.Get<HomeStory>();
    game.ShowMap();
    EXPECT_EQ(Main().AllTasks().at(0)->Title, "Second") << "from the start on";
    List("");
    EXPECT_EQ(game.Get<content::BundleLocator>().IsChangePending(), true);
}

TEST_F(ContentUpdateTest, WhatHasFailedIsTriedAgainOnTheWayToTheMap) {
    auto& line = engine::Phone::Get().reachability;
    OnExit restore{[&, before = line] { line = before; }};
    line = 2;
    site.files = {{"a", Manifest("First")}};
    Begin(3);
    engine::WebOffline("*/a");
    List("a");
    game.Seconds(1);
    engine::WebOk();
    TitleAfterAChangeOfScreen();
    auto& content = game.Get<content::BundleLocator>();
    EXPECT_FALSE(content.IsChangePending()) << "it was tried just now";
    engine::Clock::SetUtcMilliseconds(engine::Clock::UtcMilliseconds() + 60'000);  // the phone slept
    for (const int network : {0, 2}) {
        line = network;
        TitleAfterAChangeOfScreen();
        game.Seconds(1);
        EXPECT_EQ(content.IsChangePending(), network > 0);
    }
}

TEST_F(ContentUpdateTest, WhatThePlayerHasIsNeverMissingAfterwards) {
    engine::WebOffline("*/Woods_Clearing*");
    game.Get<content::ContentAhead>();
    auto& urls = game.Get<content::UrlDatabaseRegistry>();
    const std::string coming = urls.GetEntry({"Woods_Clearing", {}}).Filename;
    const auto bundles = [&](const char* id) {  // it has another file now
        return fmt::format(R"({{"class": "AssetBundleUrlDatabase", "entries": [{{"AssetId": {}, "Filename": "{}"}}]}})",
                           content::AssetIdentifier{id, {}}.GetHashCode(), coming);
    };
    site.files = {{"owned", Manifest("First", bundles("Main_Ground"))},
                  {"other", Manifest("Second", bundles("Nothing"))}};
    Begin(3);
    auto& content = game.Get<content::BundleLocator>();
    List("owned");
    game.Seconds(3);
    EXPECT_FALSE(content.IsChangePending()) << "its ground has not come yet";
    List("other");
    EXPECT_TRUE(content.IsChangePending()) << "what he doesn't have may come later";
    engine::WebOk();
    List("owned");
    game.Seconds(3);
    EXPECT_EQ(TitleAfterAChangeOfScreen(), "First");
}

TEST_F(ContentUpdateTest, ANewDayWaitsForItsTranslationsButNotForEver) {
    game.Get<content::ContentAhead>();
    game.Get<content::LocalizationClientSystem>();
    site.files = {{"day", Manifest("First")}, {"texts", content::ListedSite::Pack({{"DE.json", R"({"texts": {}})"}})}};
    Begin(3);
    auto& content = game.Get<content::BundleLocator>();
    auto& listed = game.Get<content::ManualAssetBundlesHandler>();
    const auto list = [&](int64_t daysAgo) {
        site.publishedAt = engine::DateTime::UtcNow().AddSeconds(-86'400. * daysAgo).Format("yyyy-MM-ddTHH:mm:ssZ");
        site.List(listed, {{"ContentManifest", "day"}, {"LocalizedTranslations", "texts"}});
        game.Seconds(90);
    };
    engine::WebOffline("*/texts");
    SetLanguage(LanguageCode::DE);
    list(0);
    EXPECT_FALSE(content.IsChangePending()) << "he would read it in English";
    list(2);
    EXPECT_TRUE(content.IsChangePending());
    List("");
    TitleAfterAChangeOfScreen();
    engine::WebOk();
    list(0);
    EXPECT_TRUE(content.IsChangePending()) << "both have come";
    List("");
    TitleAfterAChangeOfScreen();
    engine::WebOffline("*/texts");
    site.files["more texts"] = site.files["texts"];
    SetLanguage(LanguageCode::EN);
    list(0);
    EXPECT_TRUE(content.IsChangePending()) << "it is written in English";
    engine::WebOk();
}

TEST_F(ContentUpdateTest, AManifestWhoseListNamesOneBundleTwiceIsRefused) {
    site.files = {{"twice", Manifest("First", R"({"class": "AssetBundleUrlDatabase", "entries": [
        {"AssetId": 7, "Filename": "a"}, {"AssetId": 7, "Filename": "b"}]})")}};
    Begin(3);
    List("twice");
    EXPECT_TRUE(game.Get<content::BundleLocator>().IsChangePending());
    game.Kill();
    game.Get<HomeStory>();
    game.ShowMap();
    EXPECT_TRUE(game.Get<content::BundleLocator>().GetSource().IsDownloaded);
    EXPECT_NE(Main().AllTasks().at(0)->Title, "First") << "the game's own is used";
}

TEST_F(ContentUpdateTest, TheFormerStoryStaysWhereTheNewestCantBeRead) {
    game.Get<content::ContentAhead>();
    site.files = {{"a", Manifest("First")}, {"damaged", Damaged("TaskPropInfoDatabase")}};
    Begin(3);
    List("a");
    game.Seconds(1);
    EXPECT_EQ(TitleAfterAChangeOfScreen(), "First");
    List("damaged");
    game.Seconds(1);
    EXPECT_EQ(TitleAfterAChangeOfScreen(), "First");
    game.Kill();
    game.Get<HomeStory>();
    game.ShowMap();
    EXPECT_EQ(Main().AllTasks().at(0)->Title, "First");
}

TEST_F(ContentUpdateTest, TheFirstDaysNeedNoDownload) {
    site.files = {{"a", Manifest("First")}};
    Begin(2);
    List("a");
    EXPECT_FALSE(game.Get<content::BundleLocator>().IsChangePending());
}

TEST_F(ContentUpdateTest, WhoWasFurtherOnAnotherPhoneGetsTheNewestAtOnce) {
    site.files = {{"a", Manifest("First")}};
    Begin(2);
    List("a");
    auto& settings = game.Get<persistence::UserSettings>();
    settings.GetSettings<story::MainStorylinePersistableState>()->CurrentChapter = 3;
    settings.SettingsSynced.Raise();
    EXPECT_TRUE(game.Get<content::BundleLocator>().IsChangePending());
}

// He has played on a phone with newer content, and takes up an old one.
TEST_F(ContentUpdateTest, AGameOfTheFutureStartsOnTodaysContent) {
    Begin(2);
    auto& settings = game.Get<persistence::UserSettings>();
    auto& state = *settings.GetSettings<story::MainStorylinePersistableState>();
    state.CurrentChapter = 99;
    state.TaskStates = {{"Main/99/Castle", story::TaskState::Active},
                        {"Main/99/Intro", story::TaskState::IntroPending}};
    state.LastCompletedTaskId = state.ClaimableTaskId = "Main/98/Moon";
    settings.GetSettings<map::PropsPersistableState>()->PropSkins = {{"Castle", 7}, {"Fountain", 77}};
    settings.SaveLocalSettings();
    game.Frames(2);
    game.Kill();
    game.Get<ContentUpdate>();
    game.Get<HomeStory>();
    game.ShowMap();
    Fiber loading(game.Get<map::MapLoader>().LoadMap("Main"));
    while (!loading.IsTerminated()) game.Frames(1);
    game.Seconds(5);
    EXPECT_EQ(Main().CurrentChapter(), 99);
    EXPECT_TRUE(Main().GetActiveTasks().empty());
    EXPECT_TRUE(game.ShowMap().IsMapIdle());
}
