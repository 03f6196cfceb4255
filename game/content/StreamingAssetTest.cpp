#include "game/content/StreamingAsset.h"

#include "engine/assets/Bundle.h"
#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/scene/Application.h"
#include "game/content/ContentManifest.h"

using namespace content;
using engine::Files;
using engine::TextAsset;

namespace {

class StreamingAssetTest : public testing::Test {
protected:
    StreamingAssetTest() {
        engine::Clock::MakeVirtual();
        Files::SetAssetFolder(folder + "/packed");
        Files::SetDataFolder(folder + "/data");
        Files::Write(folder + "/packed/resources/Letter.txt", "a blank sheet");
        engine::Resources::Reset();
        using engine::BundleRequest;
        BundleRequest::SetFetch([](const std::string& address, const std::string& file) -> BundleRequest::Fetching {
            return [=](BundleRequest::Download& download) {
                if (address.contains("Lost")) throw std::runtime_error("HTTP 404");
                if (address.contains("Shaky") && std::exchange(lineIsDown, false)) throw std::runtime_error("No line");
                if (address.contains("Slow")) return false;
                engine::PackBundle(file, {{"It.txt", "from the web"}});
                download.received = 100;
                return true;
            };
        });
        for (auto* id : {"Letter", "Lost", "One", "Shaky", "Slow"})
            database.entries.push_back({.AssetId = AssetIdentifier{id, {}}.GetHashCode(), .Filename = id});
        database.Initialize();
    }
    ~StreamingAssetTest() override {
        engine::BundleRequest::SetFetch(nullptr);
        Files::SetAssetFolder("");
        Files::SetDataFolder("");
        engine::Resources::Reset();
        Files::Delete(folder);
    }
    static void Pass(const std::function<bool()>& until) {
        for (int i = 0; i < 100 && !until(); ++i) engine::Application::Step(0.01f);
        EXPECT_TRUE(until());
    }
    static std::string TextOf(const StreamingAsset& asset) {
        auto text = asset.GetAsset<TextAsset>();
        return text ? text->text : "none";
    }

    static Routine<> Download(DownloadingAsset& asset, std::optional<std::string>& error) {
        error = co_await asset.Download({});
    }

    static inline bool lineIsDown = false;  // for a moment
    const std::string folder = fmt::format("/tmp/streaming-asset-test-{}", getpid());
    AssetBundleUrlDatabase database;
    UrlDatabaseRegistry registry{database};
    LocalBundles localBundles;
    AssetIdentifierUrlGetter urls{registry, localBundles, {"https://content.example", "garden"}};
    DownloadStatsTracker stats;
    AssetBundleDownloader downloader{stats};
    DownloadRequestFactory requests{downloader, urls};
    ExistenceQuerier existence{registry, localBundles};
    std::optional<DownloadController> controller{std::in_place, requests, existence};
};

}  // namespace

TEST_F(StreamingAssetTest, APlaceholderStandsInUntilItHasCome) {
    StreamingAsset letter("Letter"), again("Letter");
    std::string seen;
    letter.AssetChanged = [&] { seen += TextOf(letter) + ", "; };
    EXPECT_FALSE(letter.IsDownloaded());
    letter.Load();
    Pass([&] { return TextOf(letter) == "from the web"; });
    EXPECT_EQ(seen, "a blank sheet, from the web, ");
    EXPECT_TRUE(letter.IsDownloaded());

    again.AssetChanged = [&] { seen += "again"; };
    again.Load();
    EXPECT_EQ(seen, "a blank sheet, from the web, again");
    letter.Unload();
    EXPECT_EQ(TextOf(again), "from the web");
    again = StreamingAsset("Letter");
    EXPECT_EQ(TextOf(letter), "none") << "nobody uses it";
}

TEST_F(StreamingAssetTest, WhoeverIsToldMayLetGoOfItAtOnce) {
    StreamingAsset letter("Letter");
    letter.AssetChanged = [&] { letter.Unload(); };
    letter.Load();
    Pass([&] { return letter.IsDownloaded(); });
    EXPECT_EQ(TextOf(letter), "none");
    auto brief = std::make_unique<StreamingAsset>("Letter");
    brief->AssetChanged = [&] { brief.reset(); };
    brief->Load();
    EXPECT_FALSE(brief);
}

TEST_F(StreamingAssetTest, ComesAheadOfItsTime) {
    StreamingAsset one("One");
    one.StartDownload();
    Pass([&] { return one.IsDownloaded(); });
    EXPECT_EQ(TextOf(one), "none") << "it is in the cache, but nobody uses it";
}

TEST_F(StreamingAssetTest, WhatIsMissingDoesNoHarm) {
    StreamingAsset lost("Lost"), unknown("Unknown"), late("Letter");
    lost.Load();
    unknown.Load();
    std::optional<std::string> error;
    Fiber fiber(Download(controller->Get("Lost"), error));
    Pass([&] { return error.has_value(); });
    EXPECT_TRUE(error->contains("HTTP 404")) << *error;
    EXPECT_EQ(TextOf(lost), "none");
    EXPECT_FALSE(unknown.IsDownloaded());
    controller->ReloadAllAssets();
    late.Load();
    controller.reset();
    EXPECT_EQ(TextOf(late), "none");
}

TEST_F(StreamingAssetTest, WhoHasJoinedADownloadThatFailsTriesHimself) {
    lineIsDown = true;
    StreamingAsset shaky("Shaky");
    shaky.Load();
    std::optional<std::string> error;
    Fiber joined(Download(controller->Get("Shaky"), error));
    Pass([&] { return error.has_value(); });
    EXPECT_EQ(*error, "");
    EXPECT_TRUE(shaky.IsDownloaded());
}

TEST_F(StreamingAssetTest, ANewerVersionTakesThePlaceOfOneThatIsOnItsWay) {
    StreamingAsset slow("Slow");
    slow.Load();
    engine::Application::Step(0.01f);
    AssetBundleUrlDatabase newer;
    newer.entries = {{.AssetId = AssetIdentifier{"Slow", {}}.GetHashCode(), .Filename = "Newer"}};
    registry.RegisterDatabase(newer);
    controller->ReloadAllAssets();
    Pass([&] { return TextOf(slow) == "from the web"; });
}

TEST_F(StreamingAssetTest, TheManifestGivesItsAssetsAndKnowsOtherBundles) {
    const std::string file = folder + "/manifest.assetbundle";
    engine::PackBundle(file, {{"Note_Main.txt", "hello"},
                              {"AssetBundleUrlDatabase.json",
                               R"({"class": "AssetBundleUrlDatabase", "entries": [{"AssetId": 757602046}]})"}});
    UrlDatabaseRegistrator registrator(registry);
    int opened = 0;
    BundleAssetLoader loader([&] { return ++opened, engine::Bundle::Open(file); }, {&registrator});
    EXPECT_FALSE(registry.IdExists({}));
    const auto note = loader.LoadAsset<TextAsset>("Old/Folder/Note_Main.asset");
    ASSERT_TRUE(note);
    EXPECT_EQ(note->text, "hello");
    EXPECT_EQ(loader.LoadAsset<TextAsset>("Old/Folder/Note_Main.asset"), note);
    EXPECT_FALSE(loader.LoadAsset<TextAsset>("Missing"));
    EXPECT_TRUE(registry.IdExists({}));
    loader.Reset();
    EXPECT_FALSE(registry.IdExists({}));
    EXPECT_EQ(opened, 1);
    EXPECT_EQ(note->text, "hello") << "who has it keeps it";
    EXPECT_EQ(NameOf<AssetBundleUrlDatabase>("Main"), "AssetBundleUrlDatabase_Main.asset");
}
