// One day more than the game has, with somebody whom nobody knows yet, comes to a game that is installed.

#include "engine/assets/Resources.h"
#include "engine/base/Log.h"
#include "engine/device/WebTrouble.h"
#include "engine/skeleton/SkeletalAnimation.h"
#include "game/content/ListedBundlesTestTypes.h"
#include "game/content/RequiredDownloads.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/garden/end-of-story/EndOfStory.h"
#include "game/features/garden/locations/LocationHub.h"
#include "game/home/ContentUpdate.h"
#include "game/home/HomeStory.h"
#include "game/story/ChapterDownloads.h"
#include "game/story/DayNeeds.h"
#include "game/story/Dialogs.h"
#include "game/story/TaskPanel.h"
#include "game/story/TaskText.h"
#include "game/ui/Label.h"
#include "game/ui/SpriteVariants.h"

using namespace home;
using engine::Resources;

namespace {

class NewDayTest : public testing::Test {
protected:
    const int newDay = engine::Bundle::Open(engine::Bundle::Packaged(content::BundleLocator::EmbeddedBundle))
                           ->Load<story::StorylineDatabase>("StorylineDatabase")
                           ->mainStorylineData.ChapterCount() +
                       1;
    const std::string newBundle = fmt::format("Story_Main_{:02}", newDay),
                      newTask = fmt::format("Main/{}/Castle", newDay);
    static constexpr auto castle = "task \"Build a castle\" stars=1\nSound sound=Drawbridge\nAda happy: Here I am!\n";
    using Files = std::vector<std::pair<std::string, std::string>>;

    // As the build would pack it.
    static std::string Day() {
        return content::ListedSite::Pack(
            {{"1-Castle.task", castle},
             {"Audio/Drawbridge.ogg", Resources::ReadFile("Audio/Chest", ".ogg").value()},
             {"Skeletons/Ada.skeleton", Resources::ReadFile("Skeletons/Rosa", ".skeleton").value()},
             {"Story/Tasks/Castle.texture", Resources::ReadFile("Story/Tasks/Bench", ".texture").value()}});
    }
    std::string Manifest(std::set<std::string> words) {
        Files files = engine::Bundle::Open(engine::Bundle::Packaged(content::BundleLocator::EmbeddedBundle))->ReadAll();
        const auto change = [&](const std::string& name, auto edits) {
            auto& text = std::ranges::find(files, name + ".json", &Files::value_type::first)->second;
            Json json = Json::Parse(text);
            edits(json);
            text = json.Write();
        };
        std::set<std::string> assets;
        story::AddNeeds(story::ReadTask(castle, "1-Castle.task"), words, assets);
        change("TaskInfoDatabase", [&](Json& json) {
            json["tasks"].Append(Json::Object{{"ID", newTask},
                                              {"TemplateFileName", "1-Castle"},
                                              {"Title", "Build a castle"},
                                              {"StarsRequired", 1},
                                              {"StorylineId", "Main"},
                                              {"MapId", "Main"},
                                              {"Chapter", newDay}});
        });
        change("StorylineDatabase",
               [&](Json& json) { json["mainStorylineData"]["chapterAssetBundleIDs"].Append(newBundle); });
        change("DialogCharacterDatabase", [](Json& json) {
            json["characters"].Append(Json::Object{{"Name", "Ada"}, {"side", "Left"}, {"skeleton", "Skeletons/Ada"}});
        });
        change("ChapterNeedsDatabase", [&](Json& json) {
            json["chapters"].Append(Json::Object{
                {"storylineId", "Main"}, {"chapter", newDay}, {"words", Json::Array(words.begin(), words.end())}});
        });
        change("RequiredDownloadsDatabase", [&](Json& json) {  // of the day after it, as nobody can fetch the moon
            json["areasRequiredByChapters"].Append(Json::Object{
                {"storylineId", "Main"}, {"chapter", newDay + 1}, {"areaNames", Json::Array{"LivingRoom", "Moon"}}});
        });
        const int id = content::AssetIdentifier{newBundle, {}}.GetHashCode();
        files.emplace_back("AssetBundleUrlDatabase.json",
                           fmt::format(R"({{"class": "AssetBundleUrlDatabase", "entries": [
                               {{"AssetId": {}, "Filename": "{}.assetbundle"}}]}})",
                                       id, newBundle));
        return content::ListedSite::Pack(files);
    }

    NewDayTest() {
        game.Get<ContentUpdate>();
        game.Get<HomeStory>();
        game.Get<story::TaskPanel>();
        game.Get<story::ChapterDownloads>();
        game.Get<features::end_of_story::EndOfStory>();
        game.ShowMap();
        game.Get<persistence::UserSettings>().GetSettings<story::ReleasedChaptersState>()->MaxReleasedChapters["Main"] =
            newDay;
        Main().JumpTo(newDay);
        game.Get<story::StoryEvents>().ChapterCompleted.Raise("Main", newDay - 1);
        Fiber loading(game.Get<map::MapLoader>().LoadMap("Main"));
        while (!loading.IsTerminated()) game.Frames(1);
    }
    ContentManifestUpdateView& Announce(std::set<std::string> words = {}) {
        site.files["new"] = Manifest(std::move(words));
        site.List(game.Get<content::ManualAssetBundlesHandler>(), {{"ContentManifest", "new"}});
        return game.Await<ContentManifestUpdateView>();
    }
    void Publish(std::set<std::string> words = {}) {
        Announce(std::move(words)).Close();  // the story goes on
        while (!game.Get<content::BundleLocator>().GetSource().IsDownloaded) game.Frames(1);
        game.Seconds(3);
    }
    story::StorylineProgression& Main() {
        return game.Get<story::StorylineProgressionCollection>().GetMainStorylineProgression();
    }

    content::ListedSite site;
    const std::shared_ptr<void> day = engine::WebRequest::Serve("https://content.garden/garden/" + newBundle,
                                                                [](auto&) { return engine::WebAnswer{.body = Day()}; });
    features::TestGame game;
};

}  // namespace

TEST_F(NewDayTest, ItBringsItsOwnPeoplePicturesAndWords) {
    EXPECT_TRUE(Main().IsOutOfContent()) << "it is not there yet";
    engine::WebSlow(8, "*/" + newBundle + "*");
    Publish();
    ASSERT_EQ(Main().GetActiveTasks().size(), 1u);
    auto& task = *Main().GetActiveTasks().front();
    EXPECT_FALSE(game.Get<story::TaskPanel>().PictureOf(task)) << "it has not come yet";

    bool isMissing = false;
    const On said{engine::EngineLog::Written, [&](auto& entry) { isMissing |= entry.text.contains("Drawbridge"); }};
    game.Get<economy::InventoryService>().Set("star", 1, std::nullopt);
    game.Get<story::StoryEvents>().TaskCompletedByCurrency.Raise(task, story::TaskCost{"star", 1, "Test"});
    game.Await<content::DownloadAreasView>();
    auto& dialog = game.Await<story::DialogOverlayView>();
    game.Seconds(1);
    EXPECT_EQ(dialog.nameLabel->text, "Ada");
    EXPECT_EQ(dialog.message->text, "Here I am!");
    EXPECT_TRUE(dialog.left->data) << "she has a face";
    EXPECT_FALSE(isMissing) << "it is heard";
    EXPECT_TRUE(game.Get<story::TaskPanel>().PictureOf(task));
    dialog.Dismissed.Raise();
    game.Seconds(0.1f);
    dialog.Dismissed.Raise();
    game.Seconds(3);
    EXPECT_TRUE(Main().IsTaskCompleted(newTask) || Main().CurrentChapter() == newDay + 1);
    engine::WebOk();
}

TEST_F(NewDayTest, ThePictureOfATaskComesWhileThePlayerLooksAtTheList) {
    engine::WebSlow(8, "*/" + newBundle + "*");
    Publish();
    game.Play("tap TasksButton");
    const auto rows = game.Await<story::TaskPanelView>().GetObject().FindAllBelow<story::TaskRow>();
    ASSERT_EQ(rows.size(), 1u);
    EXPECT_FALSE(rows[0]->picture->GetObject().IsActive());
    game.Seconds(10);
    EXPECT_TRUE(rows[0]->picture->GetObject().IsActive());
    engine::WebOk();
}

TEST_F(NewDayTest, WhoseGameIsTooOldForItIsInvitedToUpdate) {
    Publish({"MapActionFade.to=FadeToRainbow"});
    EXPECT_TRUE(Main().IsOutOfContent());
    game.Play("tap TasksButton");
    game.Await<features::live_version::LiveVersionUpdateView>().NotNow.Raise();
    game.Seconds(1);
}

TEST_F(NewDayTest, ItMayNeedPlacesOfAnyMap) {
    Publish();
    std::vector<std::string> needed;
    for (auto& one : game.Get<story::ChapterDownloads>().Content({"Main", newDay + 1}))
        needed.push_back(one->identifier);
    EXPECT_EQ(needed, (std::vector<std::string>{"Moon", "House_Ground", "House_LivingRoom", "Main_Ground"}));
}

TEST_F(NewDayTest, WhoWantedToTravelGoesOnAfterwards) {
    game.Get<features::locations::LocationHub>();
    auto& news = Announce();
    Fiber travelling(game.Get<features::locations::LocationHub>().Show());
    news.Close();
    game.Await<features::locations::LocationHubView>();
    EXPECT_TRUE(game.Get<content::BundleLocator>().GetSource().IsDownloaded);
}

// They may have gone by then: whoever looks for what is missing now would ask them.
TEST_F(NewDayTest, ItsEndWakesNobody) {
    Publish();
    int woken = 0;
    const On listening{game.Get<content::UrlDatabaseRegistry>().RegisteredUrlsChanged, [&] { ++woken; }};
    game.Kill();
    EXPECT_EQ(woken, 0);
}

TEST(DayContentTest, APictureOfTheDayIsNotTakenForSomebodyOfThatName) {
    const std::string folder = fmt::format("{}/day-{}/", testing::TempDir(), getpid());
    const OnExit tidy{[&] { engine::Files::Delete(folder); }};
    engine::Files::Write(folder + "made", "");
    const auto pack = [&](const std::string& name, const std::string& like, const std::string& kind) {
        const std::string text = Resources::ReadFile(like, kind).value(), file = folder + kind.substr(1);
        engine::PackBundle(file, {{name + kind, text}});
        return engine::Bundle::Open(file);
    };
    const auto day = pack("Story/Tasks/Ada", "Story/Tasks/Bench", ".texture");
    const auto her = pack("Ada", "Skeletons/Rosa", ".skeleton");
    const auto find = [&](const engine::Type& type) {
        return story::FindContent(type, "Ada", day.get(), [&](auto&) { return her; });
    };
    EXPECT_TRUE(dynamic_cast<engine::SkeletonData*>(find(engine::TypeOf<engine::SkeletonData>).Get()));
    EXPECT_TRUE(dynamic_cast<engine::Texture*>(find(engine::TypeOf<engine::Texture>).Get()));
}

// What this build notes of its days, it knows itself.
TEST(DayNeedsTest, AGameKnowsWhatItsOwnDaysNeed) {
    const auto manifest = engine::Bundle::Open(engine::Bundle::Packaged(content::BundleLocator::EmbeddedBundle));
    const auto needs = manifest->Load<story::ChapterNeedsDatabase>("ChapterNeedsDatabase");
    ASSERT_TRUE(needs);
    EXPECT_GE(needs->chapters.size(), 8u);
    const auto first = std::ranges::find(needs->chapters, "Main", &story::ChapterNeeds::storylineId);
    ASSERT_NE(first, needs->chapters.end());
    EXPECT_EQ(std::ranges::count(first->assets, "Figures/Pemmet"), 1) << "he walks about in it";
    for (auto& one : needs->chapters) {
        EXPECT_FALSE(one.words.empty());
        EXPECT_TRUE(needs->AreKnown({one.storylineId, one.chapter})) << one.storylineId << " " << one.chapter;
    }
    for (auto* unknown : {"MapActionTeleport", "MapActionFade.speed", "MapActionFade.to=FadeToRainbow",
                          "MapActionMultiTap.taps.smell"}) {
        story::ChapterNeedsDatabase other;
        other.chapters = {{"Main", 7, {"MapActionFade.to=FadeToBlack", "MapActionMultiTap.taps.isCorrect", unknown}}};
        EXPECT_FALSE(other.AreKnown({"Main", 7})) << unknown;
    }
    story::ChapterNeedsDatabase pictures;
    pictures.chapters = {{"Main", 7, {}, {"Story/Telegram"}}, {"Main", 8, {}, {"Story/Moon"}}};
    EXPECT_TRUE(pictures.AreKnown({"Main", 7}));
    EXPECT_FALSE(pictures.AreKnown({"Main", 8}));
}
