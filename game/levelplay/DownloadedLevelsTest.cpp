#include "game/levelplay/DownloadedLevels.h"

#include "engine/base/Files.h"
#include "engine/device/WebRequest.h"
#include "engine/device/WebTrouble.h"
#include "game/feature/testing/TestGame.h"

using namespace levelplay;
using engine::Files;

namespace {

class DownloadedLevelsTest : public testing::Test {
protected:
    DownloadedLevelsTest() { game.Get<ManagedLevelBundles>(); }

    // The service lists these files for "Main", and for the texts.
    void List(const std::string& levels, const std::string& texts = {}) {
        backend::AssetBundlesGetResult list{.Version = ++version};
        if (!levels.empty()) list.AssetBundles["Main"] = {.URL = "https://news.garden/" + levels, .Filename = levels};
        if (!texts.empty()) list.AssetBundles["LocalizedTranslations"] = {.URL = "https://news.garden/" + texts};
        game.Get<content::ManualAssetBundlesHandler>().TakeOver(list);
        game.Frames(5);
    }
    static std::string Pack(std::vector<std::pair<std::string, std::string>> entries) {
        const std::string file = fmt::format("{}/news-{}", testing::TempDir(), getpid());
        engine::PackBundle(file, entries);
        auto bytes = Files::Read(file).value();
        Files::Delete(file);
        return bytes;
    }
    static std::string Levels(int count) {
        std::vector<std::pair<std::string, std::string>> entries{
            {"Mainleveldatabase.json", R"({"class": "LevelDatabase", "folder": "Levels"})"}};
        const std::string level = engine::Resources::ReadFile("Levels/001", ".json").value();
        for (int i = 1; i <= count; ++i) entries.emplace_back(fmt::format("Levels/{:03}.json", i), level);
        return Pack(std::move(entries));
    }
    static int Count() { return LevelDatabaseCollection::Get("Main").NumberOfAvailableLevels(); }

    std::map<std::string, std::string> files;
    std::shared_ptr<void> site = engine::WebRequest::Serve("https://news.garden", [this](auto& question) {
        return engine::WebAnswer{.body = files[question.path.substr(1)]};
    });
    features::TestGame game;
    int version = 0;
};

}  // namespace

TEST_F(DownloadedLevelsTest, NewLevelsComeBetweenTwoVisits) {
    const int own = Count();
    files = {{"two", Levels(2)}, {"three", Levels(3)}, {"rubbish", "rubbish"}};
    List("two");
    EXPECT_EQ(Count(), 2);
    EXPECT_EQ(LevelProxy("Main", 1).LocationData().AssetBundleUrl, "https://news.garden/two");
    EXPECT_FALSE(LevelProxy("Main", 1).LevelAsset().contentHash.empty());

    auto flow = game.Get<PlayFlowFactory>().CreateCorePlayFlow(LevelProxy("Main", 0), nullptr);
    auto& played = LevelProxy("Main", 0).LevelAsset();
    List("three");
    EXPECT_EQ(Count(), 2) << "nothing changes while he plays";
    EXPECT_EQ(&LevelProxy("Main", 0).LevelAsset(), &played);
    flow->PlayFlowEnded.Raise();
    EXPECT_EQ(Count(), 3);

    List("rubbish");
    EXPECT_EQ(Count(), own) << "what can't be read leaves the game's own";
    engine::WebOffline();
    List("two");
    engine::WebOk();
    EXPECT_EQ(Count(), 2) << "it was there already";
    List("");
    EXPECT_EQ(Count(), own);
}

TEST_F(DownloadedLevelsTest, TextsAreMendedLater) {
    game.Get<content::LocalizationClientSystem>();
    auto texts = [](const std::string& text) {
        return Pack(
            {{"Keys.json", fmt::format(R"(["{}"])", TranslationKey("Play"))}, {"EN.json", "[\"" + text + "\"]"}});
    };
    files = {{"a", texts("Let's play")}, {"b", "rubbish"}};
    List("", "a");
    EXPECT_EQ(L::Get("Play"), "Let's play");
    List("", "b");
    EXPECT_EQ(L::Get("Play"), "Let's play");
}
