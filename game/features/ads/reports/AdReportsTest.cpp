/*
 * Runs a TestGame and checks what is logged and passed on about advertisements. The tests raise
 * events on Films and AdNetwork, or let a scripted plugin play a film through. They then read the
 * outcome from the latest logged analytics event, from what is tracked for the outside, or from
 * the plugin's record of calls. AdReports or AdTelemetry is asked for before the first such event,
 * as it has to be there to hear it. Within a test the steps build on one another, since the latest
 * events and what is remembered carry over to the next step.
 */
#include "game/features/ads/reports/AdReports.h"
#include "game/features/ads/reports/AdTelemetry.h"
#include "game/features/ads/reports/spare/GiftsBeforeLevel.h"

#include "game/analytics/Analytics.h"
#include "game/attribution/ExternalAnalytics.h"
#include "game/feature/testing/TestGame.h"

namespace features::ads {
namespace {

// Follows one film from its offer to its end, then one that is closed early, then an interstitial,
// and last a showing that is given up. The order matters: the second film has no offer of its own
// because the first has used it up.
TEST(AdReportsTest, AllAboutAFilmBearsOneId) {
    TestGame game;
    game.Configure(R"({"RavelleConfig": {"initializeSDKAutomatically": true}})");
    game.Get<AdReports>();
    std::string outside;  // who asked to be told of what they earn
    game.Get<attribution::ExternalAnalyticsSystem>();
    // Stays subscribed as long as this object lives, so it is kept to the end of the test. The
    // name is checked before std::get, which would throw if the value held another type.
    On earned{game.Get<attribution::ExternalAnalytics>().Tracked, [&](const std::string& name, const auto& value) {
                  if (name != "ad_revenue") return;
                  const auto& ad = std::get<attribution::AdRevenueDTO>(value);
                  outside = fmt::format("{}: {}", ad.AdPlatform, ad.NetworkName);
              }};
    game.Seconds(3);
    // Reads a field of the latest event of that name. A name never logged gives "nothing", so a
    // missing event fails a comparison instead of following a null pointer.
    const auto told = [&](const char* event, const char* what) {
        const Json* last = game.Get<analytics::Analytics>().Last(event);
        return last ? (*last)[what].Text() : "nothing";
    };
    // Plays a film with the given outcome. The answer has to be scripted before Show asks for it,
    // and the fiber is held here while eight seconds of game time pass.
    const auto watch = [&](const char* outcome) {
        engine::Plugin::Find("AdMediation")->Script("show", {.answer = outcome});
        Fiber showing([](this auto, AdNetwork& network) -> Routine<> {
            co_await network.Show(AdFormat::RewardedVideo, "OutOfMoves");
        }(game.Get<AdNetwork>()));
        game.Seconds(8);
    };
    game.Get<Films>().Offered.Raise({"OutOfMoves", {{"ExtraMoves", 5}}});
    EXPECT_EQ(told("adPlacementDisplayed", "Rewards"), R"([{"Type":"ExtraMoves","Amount":5}])");
    // Just the length is checked, as the id differs from run to run; the text is kept to compare
    // with that of the later events.
    const std::string id = told("adPlacementDisplayed", "TransactionId");
    EXPECT_EQ(id.size(), 36);
    watch("finished");
    for (const char* event : {"adImpressionStarted", "adImpressionCompleted"}) {
        EXPECT_EQ(told(event, "TransactionId"), id) << event;
        EXPECT_EQ(told(event, "Location"), "OutOfMoves") << event;
        EXPECT_EQ(told(event, "Rewards"), told("adPlacementDisplayed", "Rewards")) << event;
    }
    EXPECT_EQ(told("adImpressionCompleted", "ForceCloseReason"), "");
    EXPECT_EQ(outside, "Ravelle: Garden Films");
    // The event about revenue names another network than the impression does, which is Garden
    // Films here.
    EXPECT_EQ(told("adImpressionRevenue", "NetworkName"), "Orchard") << "who had it for them";
    watch("closed");
    // Looks at the Json itself, as a null and an empty text have to be told apart: the field must
    // be there, with nothing in it.
    const Json& last = (*game.Get<analytics::Analytics>().Last("adImpressionCompleted"))["TransactionId"];
    EXPECT_TRUE(!last.IsNull() && last.Text().empty()) << "it was not offered anew";
    EXPECT_EQ(told("adImpressionCompleted", "ForceCloseReason"), "ForceClose");
    EXPECT_EQ(told("adImpressionCompleted", "NetworkName"), "Garden Films");

    game.Get<AdNetwork>().Request(AdFormat::Interstitial);  // one that nobody offers
    game.Seconds(2);
    // No offer was raised for this one, so its id has to be made by the time it starts. Show is
    // given "MainMap", yet Location is expected to be "Interstitial" and Placement the default.
    Fiber showing([](this auto, AdNetwork& network) -> Routine<> {
        co_await network.Show(AdFormat::Interstitial, "MainMap");
    }(game.Get<AdNetwork>()));
    game.Seconds(8);
    EXPECT_EQ(told("adImpressionStarted", "TransactionId").size(), 36);
    EXPECT_EQ(told("adImpressionStarted", "Placement"), "DefaultInterstitial") << "as nothing else is configured";
    EXPECT_EQ(told("adImpressionCompleted", "TransactionId"), told("adImpressionStarted", "TransactionId"));
    EXPECT_EQ(told("adImpressionCompleted", "Location"), "Interstitial");

    int ends = 0;
    // Subscribed after the showings above, so the count starts from 0 and takes in just the three
    // events raised next. GivenUp already ends the impression; the Closed that follows must not
    // log a second end.
    On ended{game.Get<analytics::Analytics>().EventLogged,
             [&](const analytics::LoggedEvent& event) { ends += event.Name == "adImpressionCompleted"; }};
    for (const AdEvent event : {AdEvent::Opened, AdEvent::GivenUp, AdEvent::Closed})
        game.Get<AdNetwork>().Happened.Raise(event, {.Format = AdFormat::RewardedVideo});
    EXPECT_EQ(ends, 1) << "the network has told of it when nobody waited any more";
    // The script was set on the plugin and not on this game, so it is put back here. The checks
    // above are EXPECT and not ASSERT, so a failed one does not skip this line.
    engine::Plugin::ResetScripts();
}

TEST(AdReportsTest, WhatNobodyOffersHasAnIdForEachShowingAlsoAfterOneThatBrokeOff) {
    TestGame game;
    game.Get<AdReports>();
    game.Get<AdNetwork>().hasBanner = true;
    for (const AdFormat format : {AdFormat::Interstitial, AdFormat::Banner}) {
        // A new set for each format. It takes the latest id after each event: the first Opened
        // gives one, OpenError leaves it as the latest, the second Opened gives another. So A, A,
        // B makes a size of 2; an id that was kept after the error would make it 1.
        std::set<std::string> ids;
        for (const AdEvent event : {AdEvent::Opened, AdEvent::OpenError, AdEvent::Opened}) {
            game.Get<AdNetwork>().Happened.Raise(event, {.Format = format, .Placement = "MainMap"});
            ids.insert((*game.Get<analytics::Analytics>().Last("adImpressionStarted"))["TransactionId"].Text());
        }
        EXPECT_EQ(ids.size(), 2u);
    }
}

TEST(AdReportsTest, WhichRulesHoldIsToldOnceForEachChange) {
    TestGame game;
    // Applies a configuration of that name, lets a second pass and gives the whole event as text.
    // In the format string doubled braces stand for single ones, and the lone {} takes the name.
    const auto told = [&](const std::string& name) {
        game.Configure(fmt::format(R"({{"AdConfig": {{"configName": "{}",
            "configurationSelectionRules": [{{"ruleId": "films"}}],
            "configurationsRulesMatching": [{{"ruleId": "films", "RewardedVideoContextConfigurationNames": []}}]}}}})",
                                   name));
        game.Get<AdReports>();
        game.Seconds(1);
        const Json* last = game.Get<analytics::Analytics>().Last("activeAdConfigurationChanged");
        return last ? last->Write() : "nothing";
    };
    EXPECT_EQ(told("A"), R"({"ConfigName":"A","RewardedVideoLevelBucketName":"films"})") << "and none for the others";
    // After the restart the same configuration is no change, so no event is found in the new run.
    // That holds only if what was told last has been saved. The call after it brings another name,
    // and the event comes again.
    game.Kill();
    EXPECT_EQ(told("A"), "nothing");
    EXPECT_EQ(told(""), R"({"RewardedVideoLevelBucketName":"films"})");
}

TEST(AdReportsTest, WhoLooksAtCrashesSeesOnceWhichFilmsHadNoEnd) {
    TestGame game;
    game.Get<AdTelemetry>();
    // Plays a series of events for a film and counts the messages of failure it leaves. The record
    // is cleared first, so each count is for its own series.
    const auto failures = [&](std::vector<AdEvent> events) {
        engine::Plugin::ClearRecord();
        for (const AdEvent event : events)
            game.Get<AdNetwork>().Happened.Raise(event, {.Format = AdFormat::RewardedVideo});
        return std::ranges::count_if(engine::Plugin::Record(),
                                     [](auto& call) { return call.contains("Failed to show RewardedVideo"); });
    };
    using enum AdEvent;
    EXPECT_EQ(failures({Opened, Rewarded, Closed}), 0);
    EXPECT_EQ(failures({Opened, Closed}), 1) << "turned off";
    // GivenUp has told of the failure already, so the Closed after it must add none: 1 and not 2.
    EXPECT_EQ(failures({Opened, GivenUp, Closed}), 1);
    EXPECT_EQ(failures({OpenError}), 1);
    // Counts in what the last series left, that is the lone OpenError. It was never opened, but
    // its view has to be begun and ended all the same.
    const auto calls = [](const char* method) {
        return std::ranges::count_if(engine::Plugin::Record(), [=](auto& call) { return call.contains(method); });
    };
    EXPECT_EQ(calls("startView"), calls("endView")) << "also of one that could not be shown";
}

TEST(AdReportsTest, CrashReportsSayOfAnAdvertisementWhatIsKnownOfIt) {
    TestGame game;
    game.Get<AdTelemetry>();
    // Raises one event and tells whether some recorded call contains the text. The ad carries just
    // a format and a place, so what is found comes from these or from the names of fields.
    const auto says = [&](const char* what, AdEvent event, AdFormat format, const char* place = "Shop") {
        engine::Plugin::ClearRecord();
        game.Get<AdNetwork>().Happened.Raise(event, {.Format = format, .Placement = place});
        return std::ranges::any_of(engine::Plugin::Record(), [=](auto& call) { return call.contains(what); });
    };
    using enum AdEvent;
    using enum AdFormat;
    EXPECT_TRUE(says("adUnit", OpenError, RewardedVideo));
    EXPECT_TRUE(says("context", OpenError, RewardedVideo));
    EXPECT_FALSE(says("context", OpenError, Interstitial));
    // The ad sets no such code, and the field is expected by name nevertheless.
    EXPECT_TRUE(says("networkErrorCode", LoadError, RewardedVideo));
    EXPECT_FALSE(says("adUnit", LoadError, RewardedVideo)) << "there is none";
    // For an interstitial the context is the word "Interstitial" and not the place it was given.
    EXPECT_TRUE(says("context", Opened, Interstitial));
    EXPECT_FALSE(says("context", Opened, RewardedVideo, "")) << "nobody has said where";
}

TEST(AdReportsTest, TheEndOfALevelTellsOfItsFilms) {
    TestGame game;
    game.Get<AdReports>();
    auto& films = game.Get<Films>();
    auto& analytics = game.Get<analytics::Analytics>();
    // Both films bring the same gifts, but just the one at LevelStart counts as watched before the
    // level. Otherwise PreLevelAdsWatched below would be 2.
    for (const char* place : {"LevelStart", "Shop"})
        films.Watched.Raise({place, {{"ExtraMoves", 3}, {"BoosterBomb", 1}}});
    const auto& gifts = game.Get<AdReports>().giftsBeforeLevel;
    EXPECT_EQ(TextOf(gifts), "ExtraMoves:3,BoosterBomb:1");
    // ExtraMoves is no booster, so of the four things given one is counted.
    EXPECT_EQ(CountBoosters(gifts), 1);
    films.Offered.Raise({"OutOfMoves", {}});
    // The offer counts for one round of both events. The first event must not use it up, as the
    // second still has to say true; in the next round both say false, while the number of films
    // before the level stays.
    for (bool isOffered : {true, false}) {
        analytics.LogEvent(reports::LevelContinuedEvent{});
        analytics.LogEvent(reports::LevelOutOfMovesEvent{});
        for (const char* event : {"levelContinued", "levelOutOfMoves"}) {
            const Json& told = *analytics.Last(event);
            EXPECT_EQ(told["PreLevelAdsWatched"].Int(), 1) << event;
            EXPECT_EQ(told["RewardedVideoDisplayed"].Bool(), isOffered) << event;
        }
    }
}

}  // namespace
}  // namespace features::ads
