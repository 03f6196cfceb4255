/*
 * Follows milestones from the game to the outside services, and links and invitations from the
 * service back into the game. Calls to the plugin are read from a record of texts, and most checks
 * count the entries that contain some piece. The service is played by calling the component's
 * handlers directly. The long AttributionTest is one story whose steps share the storage, the
 * record and the list of inviters, so their order matters. The other tests stand alone and check
 * the unwrapping of links, the mapping of consent, and what ExternalAnalyticsSystem makes of the
 * game's events.
 */
#include "game/attribution/AnalyticsSdk.h"
#include "game/attribution/Attribution.h"
#include "game/attribution/ShareLink.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/device/Phone.h"
#include "engine/scene/Scene.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/foundation/LogTestTypes.h"

using namespace attribution;
using engine::Plugin;

TEST(DeepLinkTest, IsUnwrapped) {
    auto flat = [](const char* told) { return FlattenDeepLink(Json::Parse(told)).Write(); };
    // The results are compared as text, so the order of the keys counts too: campaign keeps its
    // place from the inner link but takes the outer value "b".
    EXPECT_EQ(
        flat(
            R"({"deepLink": "{\"deep_link_value\": \"invite\", \"campaign\": \"a\"}", "campaign": "b", "is_deferred": true})"),
        R"({"deep_link_value":"invite","campaign":"b","is_deferred":true})")
        << "what stands outside holds";
    // Two layers, an object and within it a text, are both opened, and no "deepLink" key is left
    // over.
    EXPECT_EQ(flat(R"({"deepLink": {"deepLink": "{\"x\": 1}", "y": 2}})"), R"({"y":2,"x":1})");
    // A text that is not JSON is kept whole under a key of its own; a number, as in the next
    // check, is dropped.
    EXPECT_EQ(flat(R"({"deepLink": "garden://gift"})"), R"({"raw_deeplink":"garden://gift"})");
    EXPECT_EQ(flat(R"({"deepLink": 5})"), "{}");
}

TEST(AttributionTest, WhoInvitedIsKnownAndMilestonesAreTold) {
    features::TestGame game;
    // German writes decimals with a comma. The check for "0.5" further down therefore shows that
    // values sent out do not follow the phone's language.
    const std::string locale = std::exchange(engine::Phone::Get().locale, "de_DE");
    MemoryStorage storage;
    ExternalAnalytics outside;
    // Counts since the last ClearRecord, so later numbers are totals and include the earlier
    // steps.
    auto calls = [](std::string_view of) {
        return std::ranges::count_if(Plugin::Record(), [&](auto& call) { return call.contains(of); });
    };
    platform::UserMessagingPlatform consent;
    Plugin::ClearRecord();
    {
        Attribution off({}, storage, outside, consent);
        outside.Track("mission_started");
        EXPECT_EQ(calls("Attribution"), 0) << "a build without an account there";
    }
    // A key of blanks, the app id "1" and an empty app id are each refused at once. The id " id1 "
    // below is accepted in spite of the blanks around it.
    for (auto& [key, app] : {std::pair("  ", "id1"), {"key", "1"}, {"key", ""}})
        EXPECT_THROW(Attribution({.DevKey = key, .AppId = app}, storage, outside, consent), std::invalid_argument);
    Attribution attribution({.DevKey = "key", .AppId = " id1 ", .ShortLinkDomain = "short.link"}, storage, outside,
                            consent);
    EXPECT_EQ(calls("Attribution"), 0) << "it is not known yet whether the player must agree";
    // Nothing is sent from within the constructor; time has to pass in the game before the service
    // begins.
    game.Seconds(1);
    EXPECT_EQ(calls("setConsent(false, false)"), 1) << "he must, and nobody has asked him";
    EXPECT_EQ(calls(R"(setCustomerId(""))"), 1);
    outside.Track("coins_used", -50);
    outside.Track("first_purchase", InAppPurchaseDTO{.Identifier = "coins1"});
    outside.Track("in_app_purchase", InAppPurchaseDTO{.Identifier = "coins1"});
    // Three events were tracked but two are logged: coins_used, and one of the two that carry the
    // same purchase.
    EXPECT_EQ(calls("logEvent"), 2);
    EXPECT_EQ(calls(R"("-50")"), 1);
    outside.Track("ad_revenue", "a text");
    outside.Track("first_purchase");
    // The type of the value decides as well as the name: ad_revenue with a text and first_purchase
    // with no value are passed over, so the total stays at two.
    EXPECT_EQ(calls("logEvent"), 2) << "nothing that the service could make use of";
    // Made only now, so that it hears the advertisement below but none of the earlier events. It
    // has to live on while that one is tracked.
    const AnalyticsSdk counting(outside);
    outside.Track("ad_revenue", AdRevenueDTO{.Revenue = 0.02});
    EXPECT_EQ(calls("logAdRevenue"), 1);
    EXPECT_EQ(calls("ad_impression"), 1) << "another service wants it too";
    EXPECT_EQ(calls("ad_source"), 0) << "nobody has said which network it was";
    outside.Track("volume", 0.5);
    outside.Track("music_on", true);
    EXPECT_EQ(calls(R"({"value":"0.5"})") + calls(R"({"value":"True"})"), 2);

    auto& service = *engine::Scene::FindFirst<AttributionSdkComponent>();
    service.onConversionDataSuccess(R"({"campaign": "summer", "af_sub1": "odrin"})");
    // The word "invite" is recognised in capitals too, and in the next message the number 7 is
    // taken as the profile id "7".
    service.onDeepLinking(R"({"deepLink": {"deep_link_value": "INVITE", "deep_link_sub1": "juno"}})");
    service.onDeepLinking(R"({"deepLink": {"deep_link_value": "invite", "deep_link_sub1": 7}})");
    // The terminal is muted for two messages that bring no inviter: one is not JSON, the other
    // says NOT_FOUND although it names somebody.
    engine::EngineLog::SetTerminal(false);
    service.onConversionDataSuccess("rubbish");
    service.onDeepLinking(
        R"({"status": "NOT_FOUND", "deepLink": {"deep_link_value": "invite", "deep_link_sub1": "nobody"}})");
    engine::EngineLog::SetTerminal(true);
    {
        const LogLines log;
        service.onPurchaseInfo(R"({"purchaseToken": "t0p"})");
        EXPECT_FALSE(log.Text().empty());
        EXPECT_FALSE(log.Text().contains("t0p")) << "whoever reads the log could claim the purchase";
    }
    std::string invitedBy;
    // Whoever listens late gets the earlier inviters at once, in the order they came; "nobody" is
    // not among them. Later ones, like rosa, arrive as they happen.
    const On late = attribution.HearInvites([&](const std::string& by) { invitedBy += by + " "; });
    EXPECT_EQ(invitedBy, "odrin juno 7 ");
    service.onAppOpenAttribution(R"({"af_sub1": "rosa"})");
    EXPECT_EQ(invitedBy, "odrin juno 7 rosa ");

    Plugin::ClearRecord();
    // Only the first link names a form: its host is a subdomain of short.link, whatever the case,
    // and its path "AbC/1" keeps its capitals. The second host merely ends in the same letters,
    // the third link has no path, and the last is blank.
    for (const char* form : {"https://us.Short.link/AbC/1", "https://tooshort.link/no", "https://us.short.link/", " "})
        attribution.GenerateUserInviteLink({.ProfileId = "juno", .UserReferralLink = form});
    service.onInviteLinkGenerated("https://us.short.link/AbC/2");
    EXPECT_EQ(calls(R"(setInviteTemplate("AbC/1"))"), 1);
    EXPECT_EQ(calls("setInviteTemplate"), 1) << "the others name none";
    EXPECT_EQ(calls(R"("Join me in the game!\nhttps://us.short.link/AbC/2")"), 1);
    ShareLinkFiltered("https://a.example", "Look!", "", {{"com.example.chat"}});
    ShareLink("", "Look!", "Nothing");
    EXPECT_EQ(calls(R"("Look!", "https://a.example", ["com.example.chat"])"), 1);
    EXPECT_EQ(calls("shareTextFiltered"), 2) << "there was no link";
    // This one has no key and so does not run the service, yet it knows the campaign from storage.
    // The later message that held only af_sub1 has not wiped it.
    const Attribution later({}, storage, outside, consent);
    EXPECT_EQ(later.GetAttribution().Campaign, "summer");
    // The phone is shared by all tests, so its language is put back.
    engine::Phone::Get().locale = locale;
}

TEST(AnalyticsSdkTest, HearsWhatThePlayerHasAgreedTo) {
    struct Case {
        std::vector<int> refused;
        const char* granted;  // analytics storage, ad storage, user data, personalization
    };
    // Analytics storage stays granted throughout. Refusing purpose 1 takes away ad storage and
    // user data, 7 takes user data alone, and either 3 or 4 takes personalization.
    for (auto& [refused, granted] : std::vector<Case>{
             {{}, "1111"}, {{1}, "1001"}, {{3}, "1110"}, {{4}, "1110"}, {{7}, "1101"}, {{1, 3, 4, 7}, "1000"}}) {
        platform::UserConsent consent;
        consent.PurposesConsent.set();
        // Purposes are numbered from 1, the bits from 0: purpose 7 is bit 6.
        for (const int purpose : refused) consent.PurposesConsent.reset(static_cast<size_t>(purpose - 1));
        std::string told;
        // The digits follow the order in which GetConsentFromCmp lists the types, so a change of
        // that order would break the expected texts.
        for (auto& [type, isGranted] : GetConsentFromCmp(consent)) told += isGranted ? "1" : "0";
        EXPECT_EQ(told, granted);
    }
}

TEST(ExternalAnalyticsTest, MilestonesArePassedOnUnderTheirNames) {
    features::TestGame game;
    game.Configure(R"({"ExternalAnalyticsProgressionEventsConfig": {"enabled": true,
        "completedLevels": {"values": [5], "inFirst24Hours": [5]}}})");
    std::string told;
    On tracked{game.Get<ExternalAnalytics>().Tracked, [&](const std::string& name, auto&) { told += name + " "; }};
    // Empties the collected names after each event, so every expectation sees only what its own
    // event set off.
    auto tell = [&](const char* event, const char* facts) {
        game.Get<analytics::Analytics>().Tell(event, Json::Parse(facts));
        return std::exchange(told, "");
    };
    EXPECT_EQ(tell("coinsUsed", R"({"AmountUsed": 50})"), "coins_used ");
    EXPECT_EQ(tell("levelStarted", "{}"), "mission_started ");
    const char* fifth = R"({"LevelCollection": "Mainleveldatabase", "LevelNumber": 5})";
    for (const char* end : {"levelCompleted", "levelFailed", "levelAbandoned"})
        EXPECT_EQ(tell(end, fifth), "level_completed level_completed_5 level_completed_24h_5 ") << end;
    // Level 6 is in neither list and gets the general event alone; a level of another collection
    // gets none.
    EXPECT_EQ(tell("levelCompleted", R"({"LevelCollection": "Mainleveldatabase", "LevelNumber": 6})"),
              "level_completed ");
    EXPECT_EQ(tell("levelCompleted", R"({"LevelCollection": "Eventleveldatabase", "LevelNumber": 5})"), "");
    game.Get<story::StoryEvents>().ChapterCompleted.Raise("Main", 1);
    EXPECT_EQ(std::exchange(told, ""), "chapter_completed ");
    // Exactly 24 hours further. The limit is strict, so the first-day event is gone while level 5
    // still has its own.
    engine::Clock::SetUtcMilliseconds(engine::Clock::UtcMilliseconds() + 86'400'000);
    EXPECT_EQ(tell("levelCompleted", fifth), "level_completed level_completed_5 ");
    // A web transaction without a price does not count as having bought, so the store purchase
    // after it is still the first.
    EXPECT_EQ(tell("unvalidatedTransaction", R"({"TransactionName": "IAP - Coins", "IAPProvider": "web"})"), "");
    const char* bought = R"({"TransactionName": "IAP - Coins", "IAPProvider": "google"})";
    EXPECT_EQ(tell("unvalidatedTransaction", bought), "in_app_purchase first_purchase ");
    EXPECT_EQ(tell("unvalidatedTransaction", bought), "in_app_purchase ");
    game.Kill({});
    // Listens anew after the kill. That the purchase below is no longer the first can only come
    // from the saved state.
    On again{game.Get<ExternalAnalytics>().Tracked, [&](const std::string& name, auto&) { told += name + " "; }};
    EXPECT_EQ(tell("unvalidatedTransaction", R"({"IAPProvider": "web", "Price": 499})"), "");
    EXPECT_EQ(tell("unvalidatedTransaction", bought), "in_app_purchase ") << "he has paid before";
}
