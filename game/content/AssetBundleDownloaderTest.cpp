#include "game/content/AssetBundleDownloader.h"

#include <gmock/gmock.h>

#include "engine/assets/Bundle.h"
#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/base/Digest.h"
#include "engine/base/Files.h"
#include "engine/device/WebRequest.h"
#include "engine/device/WebTrouble.h"
#include "engine/scene/Application.h"
#include "game/composition/Container.h"
#include "game/content/BundleSystems.h"
#include "game/content/DiskRoom.h"
#include "game/content/ListedBundles.h"
#include "game/content/spare/BundleAtOnce.h"
#include "game/content/spare/NeededBundle.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/LocalStorageTestTypes.h"

using namespace content;
using engine::BundleCache;
using engine::BundleRequest;
using engine::Files;

namespace {

const std::string emptyBundle = std::string("PK\5\6") + std::string(18, '\0');

class AssetBundleDownloaderTest : public testing::Test {
protected:
    void SetUp() override {
        Files::SetAssetFolder(folder + "/packed");
        Files::SetDataFolder(folder + "/data");
        BundleCache::Clear();
        BundleRequest::SetFetch([](const std::string& address, const std::string& file) -> BundleRequest::Fetching {
            return [=](BundleRequest::Download& got) {
                if (address.contains("missing")) throw std::runtime_error("HTTP 404");
                Files::Write(file, address.contains("broken") ? "no bundle" : emptyBundle);
                got.received = 22;
                return true;
            };
        });
    }
    void TearDown() override {
        BundleRequest::SetFetch(nullptr);
        BundleCache::Clear();
        Files::SetAssetFolder("");
        Files::SetDataFolder("");
        engine::Resources::Reset();
        Files::Delete(folder);
    }

    template <class T> static T Run(Routine<T> routine) {
        std::optional<T> result;
        Fiber fiber(FiberBucket::Manual);
        fiber.Start([](this auto, Routine<T> routine, std::optional<T>& result) -> Routine<> {
            result = co_await std::move(routine);
        }(std::move(routine), result));
        fiber.StepUntilTerminated();
        return std::move(*result);
    }
    std::string Heard() {  // since the last time; all of one download have one session
        std::string text;
        for (auto& report : std::exchange(reports, {})) {
            constexpr const char* kinds[] = {"started", "completed", "failed", "load failed"};
            text += fmt::format("{} {}{}; ", kinds[static_cast<int>(report.kind)], report.id, report.error);
            if (report.kind == DownloadReport::Kind::Started) session = report.session;
            EXPECT_EQ(report.session, report.kind == DownloadReport::Kind::LoadFromCacheFailed ? "" : session);
        }
        return text;
    }
    std::string Numbers() const {
        return fmt::format("{} started, {} active, {} completed, {} failed, {} bytes", stats.NumDownloadsStarted(),
                           stats.NumActiveDownloads(), stats.TotalDownloadsCompleted(), stats.TotalFailedDownloads(),
                           stats.TotalBytesDownloaded());
    }

    const std::string folder = fmt::format("/tmp/bundle-downloader-test-{}", getpid());
    DownloadStatsTracker stats;
    AssetBundleDownloader downloader{stats};
    std::vector<DownloadReport> reports;
    std::string session;
    On reported{downloader.Reported, [this](const DownloadReport& report) { reports.push_back(report); }};
};

}  // namespace

TEST_F(AssetBundleDownloaderTest, TellsAndCountsWhatIsNotInTheCache) {
    const std::string map = "https://a.example/map", missing = "https://a.example/missing";
    float progress = 0;
    auto show = [&](float now) { progress = now; };
    EXPECT_TRUE(Run(downloader.DownloadAssetBundle(map, "M", show)).Success());
    EXPECT_EQ(progress, 1);
    EXPECT_EQ(Heard(), "started M; completed M; ");
    EXPECT_EQ(Numbers(), "1 started, 0 active, 1 completed, 0 failed, 22 bytes");

    EXPECT_TRUE(downloader.IsAssetBundleCached("https://other.example/v2/map"));
    EXPECT_TRUE(Run(downloader.DownloadAssetBundle(map, "M", show)).Success());
    EXPECT_TRUE(Run(downloader.DownloadAssetBundleIntoCache(map, "M")));
    EXPECT_TRUE(downloader.LoadAssetBundle(map).Success());
    EXPECT_EQ(Heard(), "");
    EXPECT_EQ(Numbers(), "1 started, 0 active, 1 completed, 0 failed, 22 bytes");

    progress = 0;
    EXPECT_EQ(Run(downloader.DownloadAssetBundle(missing, "", show)).error,
              "Failed to download asset bundle. Url: https://a.example/missing. Error: HTTP 404");
    EXPECT_EQ(progress, 1);
    EXPECT_FALSE(Run(downloader.DownloadAssetBundleIntoCache(missing, "")));
    EXPECT_THROW(downloader.LoadAssetBundleFromCache(missing, ""), std::runtime_error);
    EXPECT_EQ(Heard(), "started ; failed HTTP 404; started ; failed HTTP 404; started ; failed HTTP 404; ");
    EXPECT_EQ(Numbers(), "4 started, 0 active, 1 completed, 3 failed, 22 bytes");
    EXPECT_FALSE(downloader.IsAssetBundleCached(""));
    EXPECT_FALSE(Run(downloader.DownloadAssetBundle("", "")).Success());
}

TEST_F(AssetBundleDownloaderTest, ADownloadIsToldOnceHoweverManyWaitForIt) {
    static bool isHere = false;
    BundleRequest::SetFetch([](const std::string&, const std::string& file) -> BundleRequest::Fetching {
        return [=](BundleRequest::Download& got) {
            if (isHere) Files::Write(file, emptyBundle);
            got.received = 22;
            return isHere;
        };
    });
    const auto download = [](this auto, auto& downloader) -> Routine<> {
        co_await downloader.DownloadAssetBundleIntoCache("https://a.example/pond", "P");
    };
    std::optional<Fiber> impatient(std::in_place, download(downloader));
    const Fiber patient(download(downloader)), late(download(downloader));
    impatient.reset();
    EXPECT_EQ(Numbers(), "1 started, 1 active, 0 completed, 0 failed, 0 bytes");
    isHere = true;
    engine::Application::Step(0.01f);
    EXPECT_TRUE(patient.IsTerminated() && late.IsTerminated());
    EXPECT_EQ(Heard(), "started P; completed P; ");
    EXPECT_EQ(Numbers(), "1 started, 0 active, 1 completed, 0 failed, 22 bytes");
}

TEST_F(AssetBundleDownloaderTest, LoadsAtOnceOnlyFromTheCache) {
    const std::string broken = "https://a.example/broken";
    EXPECT_EQ(downloader.LoadAssetBundle(broken).error,
              "AssetBundle 'https://a.example/broken' failed to load, because it was not cached.");
    EXPECT_EQ(stats.NumDownloadsStarted(), 0);
    EXPECT_TRUE(Run(downloader.DownloadAssetBundleIntoCache(broken, "")));
    Heard();
    EXPECT_EQ(downloader.LoadAssetBundle(broken).error, "Failed to download asset bundle. AssetBundle was null.");
    EXPECT_EQ(Heard(),
              "load failed Asset bundle is null. Url: https://a.example/broken.; "
              "load failed Failed to download asset bundle. AssetBundle was null.; ");
    EXPECT_FALSE(downloader.IsAssetBundleCached(broken)) << "the next download gets it anew";
}

TEST_F(AssetBundleDownloaderTest, ADownloadGoesOnWhereItBroke) {
    engine::Clock::MakeVirtual();
    const std::string name = "https://test.garden/big.bundle";
    std::string sent;
    auto site = engine::WebRequest::Serve("https://test.garden", [&](const engine::WebQuestion& asked) {
        const std::string range = asked.Header("Range");
        sent += range + ";";
        if (range.empty()) return engine::WebAnswer{.body = emptyBundle};
        return engine::WebAnswer{206, {}, emptyBundle.substr(std::stoul(range.substr(6)))};
    });
    BundleRequest::SetFetch(FetchFromWeb);
    for (const float part : {0.25f, 0.5f, 1.f}) {
        engine::WebBreak(part);
        EXPECT_EQ(Run(downloader.DownloadAssetBundle(name)).Success(), false);
        EXPECT_FALSE(downloader.IsAssetBundleCached(name));
    }
    EXPECT_TRUE(Run(downloader.DownloadAssetBundle(name)).Success());
    EXPECT_EQ(sent, ";bytes=5-;bytes=13-;bytes=22-;");

    engine::WebSlow(1);
    std::vector<float> progress;
    Fiber fiber([](this auto, auto& downloader, auto& progress) -> Routine<> {
        co_await downloader.DownloadAssetBundle("https://test.garden/slow.bundle", "",
                                                [&](float part) { progress.push_back(part); });
    }(downloader, progress));
    while (!fiber.IsTerminated()) engine::Application::Step(0.25f);
    EXPECT_EQ(progress, (std::vector<float>{0, 0.25f, 0.5f, 0.75f, 1})) << "nobody waits while nothing moves";
    engine::WebOk();
    EXPECT_FALSE(Run(downloader.DownloadAssetBundle("https://127.0.0.1:1/nobody")).Success());
    engine::Clock::MakeReal();
}

TEST_F(AssetBundleDownloaderTest, ALineThatHasFallenSilentIsGivenUp) {
    engine::Clock::MakeVirtual();
    auto site =
        engine::WebRequest::Serve("https://test.garden", [&](auto&) { return engine::WebAnswer{.body = emptyBundle}; });
    BundleRequest::SetFetch(FetchFromWeb);
    engine::WebSlow(100'000);
    const auto download = [](this auto, auto& downloader) -> Routine<> {
        co_await downloader.DownloadAssetBundle("https://test.garden/silent.bundle");
    };
    {
        const Fiber impatient(download(downloader));
        EXPECT_EQ(stats.NumActiveDownloads(), 1);
    }
    EXPECT_EQ(Numbers(), "1 started, 0 active, 0 completed, 0 failed, 0 bytes") << "nobody waits for it any more";
    Heard();
    Fiber fiber(download(downloader));
    for (int quarter = 0; quarter < 4 * 40 && !fiber.IsTerminated(); ++quarter) engine::Application::Step(0.25f);
    EXPECT_EQ(Heard(), "started ; failed Nothing comes any more; ");
    engine::WebOk();
    engine::Clock::MakeReal();
}

TEST_F(AssetBundleDownloaderTest, NobodyReadsWhatItsNameDoesNotPromise) {
    engine::Clock::MakeVirtual();
    const std::string digest = engine::ToHex(engine::Sha256(emptyBundle)).substr(0, 16);
    const std::string name = "https://test.garden/Woods." + digest + ".assetbundle";
    std::string content;
    auto site = engine::WebRequest::Serve(
        "https://test.garden", [&](const engine::WebQuestion&) { return engine::WebAnswer{.body = content}; });
    BundleRequest::SetFetch(FetchFromWeb);
    for (const std::string& rubbish : {std::string("rubbish"), emptyBundle + "x", emptyBundle.substr(1)}) {
        content = rubbish;
        EXPECT_THAT(Run(downloader.DownloadAssetBundle(name)).error, testing::HasSubstr("damaged"));
        EXPECT_FALSE(downloader.IsAssetBundleCached(name));
    }
    content = emptyBundle;
    EXPECT_TRUE(Run(downloader.DownloadAssetBundle(name)).Success());
    engine::Clock::MakeReal();
}

TEST_F(AssetBundleDownloaderTest, WhatWasDamagedOnTheDiskIsFetchedAnew) {
    BundleCache::Doubted = CheckAgain;
    const std::string packed = folder + "/packed.zip";
    engine::PackBundle(packed, {{"Pond.txt", std::string(5000, 'a') + "b"}, {"Woods.txt", "birch"}});
    const std::string whole = Files::Read(packed).value();
    const std::string name =
        "https://test.garden/Pond." + engine::ToHex(engine::Sha256(whole)).substr(0, 16) + ".assetbundle";
    const std::string file = BundleCache::FileOf(name);
    const auto pond = [&](std::string content) {
        Files::Write(file, content);
        return engine::Bundle::Open(file)->Load<engine::TextAsset>("Pond");
    };
    EXPECT_TRUE(pond(whole));
    EXPECT_TRUE(BundleCache::Contains(name));
    std::string damaged = whole;
    damaged[whole.find("Pond.txt") + 20] ^= 1;
    EXPECT_FALSE(pond(damaged));
    EXPECT_FALSE(BundleCache::Contains(name));
}

TEST_F(AssetBundleDownloaderTest, DownloadsLeaveRoomForWhatThePlayerHas) {
    auto site =
        engine::WebRequest::Serve("https://test.garden", [&](auto&) { return engine::WebAnswer{.body = emptyBundle}; });
    BundleRequest::SetFetch(FetchFromWeb);
    Files::Write(folder + "/data/save", "");
    const int64_t usual = std::exchange(keptFree, std::numeric_limits<int64_t>::max());
    EXPECT_THAT(Run(downloader.DownloadAssetBundle("https://test.garden/a")).error, testing::HasSubstr("disk is full"));
    keptFree = usual;
    EXPECT_TRUE(Run(downloader.DownloadAssetBundle("https://test.garden/a")).Success()) << "once there is room";
}

TEST_F(AssetBundleDownloaderTest, TheGamesOwnBundlesNeedNoWeb) {
    Files::Write(folder + "/packed/resources/AutomaticAssetBundleUrlDatabase.json",
                 R"({"class": "AssetBundleUrlDatabase", "entries": [{"AssetId": -320589142, "Filename": "abc.bundle"},
                     {"AssetId": 938310215, "Filename": "ab.bundle"}]})");
    Files::Write(folder + "/packed/resources/LocalBundlesDatabase.json", R"({"filenames": ["abc.bundle"]})");
    Files::Write(folder + "/packed/bundles/abc.bundle", emptyBundle);
    engine::Resources::Reset();
    composition::DIContainer container;
    container.ForAll().WhenInjecting<AutomaticAssetBundlesParameters>().UseObject(
        AutomaticAssetBundlesParameters{"https://127.0.0.1:1", "garden"});
    auto& requests = container.Resolve<IDownloadRequestFactory>();
    auto& existence = container.Resolve<IExistenceQuerier>();
    const AssetIdentifier own{"abc", {}}, far{"ab", {}}, unknown{"a", {}};

    EXPECT_TRUE(existence.IsAssetBundleCached(own));
    EXPECT_TRUE(Run(requests.CreateRequest(own).Download()).Success());
    EXPECT_TRUE(existence.DoesAssetBundleExist(far));
    EXPECT_FALSE(existence.IsAssetBundleCached(far));
    EXPECT_FALSE(Run(requests.CreateRequest(far).Download()).Success());
    EXPECT_FALSE(existence.DoesAssetBundleExist(unknown));
    EXPECT_THROW(requests.CreateRequest(unknown), std::out_of_range);

    const SynchronousAssetBundleLoader atOnce(container.Resolve<AssetBundleDownloader>(),
                                              container.Resolve<AssetIdentifierUrlGetter>(), existence);
    EXPECT_TRUE(atOnce.IsReadyToLoad(own) && atOnce.Load(own));
    EXPECT_FALSE(atOnce.IsReadyToLoad(far) || atOnce.Load(far));
    Files::Write(BundleCache::FileOf("ab.bundle"), emptyBundle);  // it has been fetched
    EXPECT_TRUE(atOnce.IsReadyToLoad(far) && atOnce.Load(far));
}

TEST_F(AssetBundleDownloaderTest, AListedBundleServesUntilANewerOneHasCome) {
    MemoryStorage storage;
    std::optional<ManualAssetBundlesHandler> bundles;
    int told = 0;
    const auto list = [&](int version, const char* address) {
        if (!bundles) {
            bundles.emplace(downloader, storage, 7);
            bundles->RegisterForAutomaticDownload("Texts", [&] { ++told; });
        }
        backend::AssetBundlesGetResult newest;
        newest.Version = version;
        auto& listed = newest.AssetBundles.emplace();
        listed["Other"] = {.URL = "https://a.example/other"};
        if (*address) listed["Texts"] = {.URL = address};
        bundles->TakeOver(newest);
        for (int frame = 0; frame < 20; ++frame) engine::Application::Step(0.01f);
        const auto cached = bundles->GetCachedAssetBundleInfo("Texts");
        return fmt::format("{} {}", std::exchange(told, 0), cached ? cached->Url : "none");
    };
    EXPECT_EQ(list(1, "https://a.example/texts1"), "1 https://a.example/texts1");
    EXPECT_FALSE(downloader.IsAssetBundleCached("https://a.example/other")) << "nobody wants it";
    EXPECT_EQ(list(1, "https://a.example/texts1"), "0 https://a.example/texts1");
    EXPECT_EQ(list(2, "https://a.example/missing"), "0 https://a.example/texts1") << "the former one serves";
    bundles.reset();  // the next start
    EXPECT_EQ(list(3, "https://a.example/texts3"), "1 https://a.example/texts3");
    bundles->TakeOver(JsonSerializer::Decode<backend::AssetBundlesGetResult>(R"({"version": 9})").value());
    EXPECT_EQ(bundles->ListVersion(), 3) << "an answer without a list changes nothing";
    EXPECT_TRUE(bundles->GetCachedAssetBundleInfo("Texts"));
    EXPECT_TRUE(GetAssetBundleOrThrow(*bundles, "Texts"));
    list(4, "https://a.example/broken");
    EXPECT_THROW(GetAssetBundleOrThrow(*bundles, "Texts"), std::runtime_error);
    EXPECT_FALSE(GetAssetBundleOrThrow(*bundles, "Texts")) << "it comes again";
    EXPECT_EQ(list(5, ""), "1 none") << "taken back";
    EXPECT_EQ(ManualAssetBundlesHandler(downloader, storage, 8).ListVersion(), 0) << "an updated game asks for all";
}
