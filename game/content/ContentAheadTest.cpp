#include "engine/base/Durations.h"
#include "game/content/ContentAhead.h"

#include <filesystem>

#include "engine/assets/Bundle.h"
#include "engine/base/Files.h"
#include "engine/device/Phone.h"
#include "engine/device/WebTrouble.h"
#include "game/analytics/Analytics.h"
#include "game/feature/testing/TestGame.h"

using namespace content;

TEST(ContentAheadTest, WhatCannotBeHadKeepsNothingElseWaiting) {
    features::TestGame game;
    auto isHere = [&](const char* bundle) { return game.Get<ExistenceQuerier>().IsAssetBundleCached({bundle, {}}); };
    std::set<std::string> told;
    const On reported{game.Get<AssetBundleDownloader>().Reported, [&](auto& report) { told.insert(report.id); }};
    engine::WebFail(404, "*/House_Ground*");
    game.Get<ContentAhead>();
    game.Seconds(60);
    EXPECT_FALSE(isHere("House_Ground"));
    EXPECT_TRUE(isHere("Woods_Clearing")) << "the last but one";
    EXPECT_TRUE(told.contains("Woods_Clearing")) << "as it is named when the player waits for it";
    engine::WebOk();
    game.Seconds(60);
    EXPECT_TRUE(isHere("House_Ground"));
}

TEST(ContentAheadTest, WithoutANetworkNothingIsAskedForAgainAndAgain) {
    features::TestGame game;
    auto& line = engine::Phone::Get().reachability;
    int begun = 0;
    const On reported{game.Get<AssetBundleDownloader>().Reported,
                      [&](auto& report) { begun += report.kind == DownloadReport::Kind::Started; }};
    line = 0;
    engine::WebOffline();
    game.Get<ContentAhead>();
    game.Seconds(300);
    game.Get<composition::ApplicationLifeCycleEvents>().ApplicationWillEnterForeground.Raise();
    game.Seconds(60);
    EXPECT_EQ(begun, 1);
    engine::WebOk();
    line = 2;
    game.Seconds(60);
    EXPECT_GT(begun, 5);
}

TEST(ContentAheadTest, WhatIsOnThePhoneIsNoDownload) {
    features::TestGame game;
    const auto& analytics = game.Get<analytics::Analytics>();
    auto isTold = [&](const char* url) {
        game.Get<AssetBundleDownloader>().Reported.Raise({.kind = DownloadReport::Kind::Failed, .url = url});
        const Json* told = analytics.Last("assetBundleDownloadFailed");
        return told && (*told)["AssetBundleUrl"].Text() == url;
    };
    game.Get<DownloadReports>();
    for (const char* url : {"https://a.garden/b", "http://a.garden/b", "other://a.garden/b"}) EXPECT_TRUE(isTold(url));
    for (const char* url : {"jar:file://game!/assets/b", "file:///b", "/b", "", "other://localhost:80/b"})
        EXPECT_FALSE(isTold(url)) << url;
    game.Get<ManualAssetBundlesHandler>().TakeOver(
        {.Version = 1, .AssetBundles{{{"Texts", {.URL = "https://a.garden/b", .ExternalId = "upload-7"}}}}});
    EXPECT_TRUE(isTold("https://a.garden/b"));
    EXPECT_EQ((*analytics.Last("assetBundleDownloadFailed"))["AssetBundleId"].Text(), "upload-7");
}

TEST(ContentAheadTest, WhoHasNoLineMissesNothingAfterAMonth) {
    features::TestGame game;
    game.Get<ManualAssetBundlesHandler>().TakeOver({.Version = 1, .AssetBundles{std::in_place}});
    game.Get<ContentAhead>();
    game.Seconds(60);
    const auto filename = [&] { return game.Get<UrlDatabaseRegistry>().GetEntry({"House_Ground", {}}).Filename; };
    const std::string house = engine::BundleCache::FileOf(filename());
    const std::string former = engine::BundleCache::FileOf("House_Ground.0123456789abcdef.assetbundle");
    std::filesystem::copy_file(house, former);
    std::filesystem::last_write_time(former, std::filesystem::last_write_time(house));

    game.Away(29 * engine::oneDay);
    engine::WebOffline();
    game.Get<ContentAhead>();
    game.Seconds(1);
    EXPECT_TRUE(engine::Files::Exists(house));
    EXPECT_FALSE(engine::Files::Exists(former)) << "nobody lists it any more";
    engine::WebOk();
}

TEST(ContentAheadTest, WhatWasDamagedComesAgainWhileOnePlays) {
    features::TestGame game;
    game.Get<ContentAhead>();
    game.Seconds(60);
    const auto& filename = game.Get<UrlDatabaseRegistry>().GetEntry({"House_Ground", {}}).Filename;
    const std::string file = engine::BundleCache::FileOf(filename);
    const std::string whole = engine::Files::Read(file).value();
    std::string damaged = whole;
    for (size_t i = whole.size() / 2; i < whole.size() / 2 + 1000; ++i) damaged[i] ^= 1;
    engine::Files::Write(file, damaged);
    engine::Bundle::Open(file)->ReadAll();
    EXPECT_FALSE(engine::Files::Exists(file));
    game.Seconds(60);
    EXPECT_EQ(engine::Files::Read(file), whole);
}

TEST(ContentAheadTest, LittleIsFetchedBeforeTheThirdDay) {
    int64_t bytes = 0;
    for (auto& bundle : AssetBundleUrlDatabase::Load("AutomaticAssetBundleUrlDatabase").entries)
        if (!bundle.IsLocal && bundle.FromDay < 3)
            bytes += engine::Files::Length(engine::Files::AssetFolder() + "/fetched/" + bundle.Filename);
    EXPECT_GT(bytes, 1'000'000);
    EXPECT_LT(bytes, 15'000'000);
}
