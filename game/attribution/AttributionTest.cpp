#include "game/attribution/AnalyticsSdk.h"
#include "game/attribution/Attribution.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/scene/Scene.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/LocalStorageTestTypes.h"

using namespace attribution;
using engine::Plugin;

TEST(DeepLinkTest, IsUnwrapped) {
    auto flat = [](const char* told) { return FlattenDeepLink(Json::Parse(told)).Write(); };
    EXPECT_EQ(
        flat(
            R"({"deepLink": "{\"deep_link_value\": \"invite\", \"campaign\": \"a\"}", "campaign": "b", "is_deferred": true})"),
        R"({"deep_link_value":"invite","campaign":"b","is_deferred":true})")
        << "what stands outside holds";
    EXPECT_EQ(flat(R"({"deepLink": {"deepLink": "{\"x\": 1}", "y": 2}})"), R"({"y":2,"x":1})");
    EXPECT_EQ(flat(R"({"deepLink": "garden://gift"})"), R"({"raw_deeplink":"garden://gift"})");
    EXPECT_EQ(flat(R"({"deepLink": 5})"), "{}");
}

TEST(AttributionTest, WhoInvitedIsKnownAndMilestonesAreTold) {
    MemoryStorage storage;
    ExternalAnalytics outside;
    auto calls = [](std::string_view of) {
        return std::ranges::count_if(Plugin::Record(), [&](auto& call) { return call.contains(of); });
    };
    Plugin::ClearRecord();
    {
        Attribution off({}, storage, outside);
        outside.Track("mission_started");
        EXPECT_EQ(calls("Attribution"), 0) << "a build without an account there";
    }
    Attribution attribution({.DevKey = "key", .AppId = "id1"}, storage, outside);
    EXPECT_EQ(calls("setConsent(false, false)"), 1) << "nobody has asked the player";
    outside.Track("coins_used", -50);
    outside.Track("first_purchase", InAppPurchaseDTO{.Identifier = "coins1"});
    outside.Track("in_app_purchase", InAppPurchaseDTO{.Identifier = "coins1"});
    EXPECT_EQ(calls("logEvent"), 2);
    EXPECT_EQ(calls(R"("-50")"), 1);
    const AnalyticsSdk counting(outside);
    outside.Track("ad_revenue", AdRevenueDTO{.Revenue = 0.02});
    EXPECT_EQ(calls("logAdRevenue"), 1);
    EXPECT_EQ(calls("ad_impression"), 1) << "another service wants it too";

    auto& service = *engine::Scene::FindFirst<AttributionSdkComponent>();
    service.onConversionDataSuccess(R"({"campaign": "summer", "af_sub1": "odrin"})");
    service.onDeepLinking(R"({"deepLink": {"deep_link_value": "INVITE", "deep_link_sub1": "juno"}})");
    engine::EngineLog::SetTerminal(false);
    service.onConversionDataSuccess("rubbish");
    engine::EngineLog::SetTerminal(true);
    EXPECT_EQ(attribution.Invites(), (std::vector<std::string>{"odrin", "juno"}));
    const Attribution later({}, storage, outside);
    EXPECT_EQ(later.GetAttribution().Campaign, "summer");
    engine::Scene::Clear();
}

TEST(ExternalAnalyticsTest, MilestonesArePassedOnUnderTheirNames) {
    features::TestGame game;
    game.Configure(R"({"ExternalAnalyticsProgressionEventsConfig": {"enabled": true,
        "completedLevels": {"values": [5], "inFirst24Hours": [5]}}})");
    std::string told;
    On tracked{game.Get<ExternalAnalytics>().Tracked, [&](const std::string& name, auto&) { told += name + " "; }};
    auto tell = [&](const char* event, const char* facts) {
        game.Get<analytics::Analytics>().Tell(event, Json::Parse(facts));
        return std::exchange(told, "");
    };
    EXPECT_EQ(tell("coinsUsed", R"({"AmountUsed": 50})"), "coins_used ");
    EXPECT_EQ(tell("levelStarted", "{}"), "mission_started ");
    EXPECT_EQ(tell("levelFailed", R"({"LevelCollection": "Main", "LevelNumber": 5})"), "");
    const char* fifth = R"({"LevelCollection": "Main", "LevelNumber": 5})";
    EXPECT_EQ(tell("levelCompleted", fifth), "level_completed level_completed_5 level_completed_24h_5 ");
    EXPECT_EQ(tell("levelCompleted", R"({"LevelCollection": "Main", "LevelNumber": 6})"), "level_completed ");
    EXPECT_EQ(tell("levelCompleted", R"({"LevelCollection": "Event", "LevelNumber": 5})"), "");
    game.Get<story::StoryEvents>().ChapterCompleted.Raise("Main", 1);
    EXPECT_EQ(std::exchange(told, ""), "chapter_completed ");
    engine::Clock::SetUtcMilliseconds(engine::Clock::UtcMilliseconds() + 86'400'000);
    EXPECT_EQ(tell("levelCompleted", fifth), "level_completed level_completed_5 ");
    EXPECT_EQ(tell("unvalidatedTransaction", "{}"), "in_app_purchase first_purchase ");
    EXPECT_EQ(tell("unvalidatedTransaction", "{}"), "in_app_purchase ");
}
