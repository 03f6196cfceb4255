/*
 * Runs the advertising network in a simulated game against the scripted AdMediation plugin, and
 * checks which units are asked, when, and what a showing leads to. A test scripts the plugin's
 * answers, starts the game with settings as JSON, lets simulated time pass, and then reads the
 * plugin's record of calls or the network's events. Scripts and record are reached through static
 * calls and not through the game object, so scripts are reset after each test and several tests
 * clear the record before they count. Settings about ad units count from the network's start, so
 * they have to be in place before it.
 */
#include "game/features/ads/network/AdNetwork.h"

#include "engine/base/Durations.h"
#include "engine/device/Phone.h"
#include "game/analytics/Analytics.h"
#include "game/composition/LifeCycle.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/LogTestTypes.h"

namespace features::ads {
namespace {

// Two units with delays, and the price that the next answer brings.
class AdNetworkTest : public testing::Test {
protected:
    // Scripts belong to the plugin, not to the game of one test: without this a scripted failure
    // would go on into the next test.
    ~AdNetworkTest() override { engine::Plugin::ResetScripts(); }
    // The extra text is pasted in behind the first entry, so it has to begin with a comma. It is
    // an argument of the format, which is why its own braces are single and those of the template
    // doubled.
    void Start(const char* extra = "") {
        game.Configure(fmt::format(R"({{"RavelleConfig": {{"initializeSDKAutomatically": true}}{}}})", extra));
        game.Get<AdNetworkSystem>();
        game.Seconds(1);
    }
    // The quotes around the id keep one unit from being counted for another whose id merely
    // contains it.
    int Loads(const std::string& unit) {
        return static_cast<int>(std::ranges::count_if(engine::Plugin::Record(), [&](auto& line) {
            return line.starts_with("AdMediation load") && line.contains("\"" + unit + "\"");
        }));
    }
    // The answer holds for later loads too, until the scripts are reset: the tests of growing
    // delays count on one failure after another.
    void NextLoadIs(const char* outcome) { engine::Plugin::Find("AdMediation")->Script("load", {.answer = outcome}); }
    // The flag is held by reference while the showing runs, so callers declare it before the fiber
    // and it outlives that.
    Routine<> Show(bool& isEarned) {
        co_await Network().Show(AdFormat::RewardedVideo, "Shop", [&] { isEarned = true; });
    }
    AdNetwork& Network() { return game.Get<AdNetwork>(); }
    TestGame game;
    static constexpr auto waterfall = R"(, "AdUnitsConfig": {"enabled": true, "androidAdUnits": {
        "rewardedVideoAdUnits": {"maxCachedAds": 1, "adUnits": [
            {"name": "Gold", "id": "gold", "timeout": 3, "failedToLoadDelays": [10, 60], "noFillCooldown": 600},
            {"name": "None", "id": " "},
            {"name": "Silver", "id": "silver"}]}}})";
};

// Gold fails each time, so its pauses are 10, 60 and then 600 seconds, and its further loads fall
// about 10, 70 and 670 seconds after the first. With the 4 seconds added to each step, the loop
// looks about 10.5, 19.5, 43.5, 87.5, 151.5 and 679.5 seconds after the start. The unit with the
// blank id is never created, so silver is the next after gold.
TEST_F(AdNetworkTest, AsksTheNextUnitWhereOneHasNothingAndThatOneLaterAndLater) {
    NextLoadIs("empty");
    Start(waterfall);
    EXPECT_EQ(Loads("gold"), 1);
    EXPECT_EQ(Loads("silver"), 0) << "the first one has its time";
    game.Seconds(0.5f);
    // Gold's timeout of 3 seconds is still being waited out and silver follows it, which counts as
    // loading even when gold has already failed.
    EXPECT_TRUE(Network().IsLoading(AdFormat::RewardedVideo)) << "who wants a film waits for the next one too";
    game.Seconds(4);
    EXPECT_EQ(Loads("silver"), 1);
    for (auto [seconds, loads] : {std::pair(1, 1), {5, 2}, {20, 2}, {40, 3}, {60, 3}, {524, 4}}) {
        game.Seconds(static_cast<float>(seconds + 4));
        EXPECT_EQ(Loads("gold"), loads) << "asked by itself when its delay is over: " << seconds;
    }
    EXPECT_FALSE(Network().IsReady(AdFormat::RewardedVideo));
}

// The waterfall keeps the first unit of an id and drops the second one as well as the standard
// unit, so a single unit is left. As nothing follows it, no next one is pending once it has
// failed.
TEST_F(AdNetworkTest, AUnitThatIsNamedTwiceIsAskedOnce) {
    NextLoadIs("empty");
    engine::Plugin::ClearRecord();
    Start(R"(, "AdUnitsConfig": {"enabled": true, "androidAdUnits": {"rewardedVideoAdUnits": {"maxCachedAds": 1,
        "adUnits": [{"name": "Twin", "id": "twin"}, {"name": "Twin 2", "id": "twin"}],
        "standardAdUnit": {"name": "Standard", "id": "twin"}}}})");
    game.Seconds(4);
    EXPECT_EQ(Loads("twin"), 1);
    EXPECT_FALSE(Network().IsLoading(AdFormat::RewardedVideo)) << "who wants a film would wait for nothing";
}

// Each request starts the standard unit's delay of 10 seconds anew, so requests 6 seconds apart
// hold it off, and it is asked only in the 11 quiet seconds at the end.
TEST_F(AdNetworkTest, TheStandardUnitIsAskedOnceNobodyHasWantedAFilmForAWhile) {
    NextLoadIs("empty");
    Start(R"(, "AdUnitsConfig": {"enabled": true, "androidAdUnits": {"rewardedVideoAdUnits": {"maxCachedAds": 1,
        "adUnits": [{"name": "Last", "id": "last", "timeout": 9}],
        "standardAdUnit": {"name": "Usual", "id": "usual", "delay": 10}}}})");
    int asked = 0;
    On told{game.Get<analytics::Analytics>().EventLogged,
            [&](const analytics::LoggedEvent& event) { asked += event.Name == "sequentialAdUnitsRequested"; }};
    // The first round of asking waits 9 seconds for its only unit. The request at about 7 seconds
    // falls into that wait and asks nothing new, the one at 13 begins a second round, and the one
    // at 19 falls into the wait of that.
    for (const int loads : {1, 2, 2}) {
        game.Seconds(6);
        Network().Request(AdFormat::RewardedVideo);
        EXPECT_EQ(Loads("last"), loads) << "it has its time, though nothing comes after it";
    }
    EXPECT_EQ(asked, 3);
    EXPECT_EQ(Loads("usual"), 0);
    game.Seconds(11);
    EXPECT_EQ(Loads("usual"), 1);
}

// Both units share the timer "AdUnit.Garden", as its name is made from the unit's name and not
// from its id. The standard unit has no delays of its own and therefore must not take the other
// one's timer for its own pause.
TEST_F(AdNetworkTest, TheStandardUnitIsAskedWhileAnotherOfItsNameHasItsPause) {
    NextLoadIs("empty");
    Start(R"(, "AdUnitsConfig": {"enabled": true, "androidAdUnits": {"rewardedVideoAdUnits": {"maxCachedAds": 1,
        "adUnits": [{"name": "Garden", "id": "paused", "failedToLoadDelays": [100]}],
        "standardAdUnit": {"name": "Garden", "id": "always"}}}})");
    for (const int loads : {1, 2}) {
        game.Seconds(3);
        EXPECT_EQ(Loads("always"), loads);
        Network().Request(AdFormat::RewardedVideo);
    }
    EXPECT_EQ(Loads("paused"), 1);
}

// The event is logged only for a network that started with several units, so its absence shows
// that the new settings were not taken up while it ran.
TEST_F(AdNetworkTest, SettingsThatComeLaterHoldFromTheNextStartOnAlsoInReports) {
    Start();
    game.Configure(fmt::format("{{{}}}", waterfall + 2));  // without its comma
    Network().Request(AdFormat::RewardedVideo);
    EXPECT_FALSE(game.Get<analytics::Analytics>().Last("sequentialAdUnitsRequested"));
}

TEST_F(AdNetworkTest, NoFilmIsFetchedWhereNoneMayBeOffered) {
    // A film that loaded would fill the cache of one and stop further requests at any level. An
    // empty answer leaves the unit free, and without delays it has no pause either.
    NextLoadIs("empty");
    Start(R"(, "AdUnitsConfig": {"enabled": true, "androidAdUnits": {
        "rewardedVideoAdUnits": {"maxCachedAds": 1, "adUnits": [{"name": "Fresh", "id": "fresh"}]}}})");
    for (const bool mayOffer : {false, true}) {
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(mayOffer ? 10 : 3);
        game.Seconds(1);
        engine::Plugin::ClearRecord();
        game.Get<composition::ApplicationLifeCycleEvents>().ApplicationWillEnterForeground.Raise();
        EXPECT_EQ(Loads("fresh") > 0, mayOffer);
    }
}

// The first failure takes the only delay, 5 seconds, which is over after 7. Of the next two, the
// first begins the cooldown of 600 seconds and sets the count back to 0; the second comes while
// that timer runs and is ignored. If it counted as a new failure, it would put the delay of 5
// seconds in place of the cooldown, and the check after 60 seconds would fail.
TEST_F(AdNetworkTest, AnAnswerThatComesLateShortensNoPauseAndAFilmEndsIt) {
    AdUnit unit(*engine::Plugin::Find("AdMediation"), game.Get<persistence::TimeTracker>(), AdFormat::RewardedVideo,
                {.Name = "Late", .ID = "late", .FailedToLoadDelays = {5}, .NoFillCooldown = 600});
    unit.NotifyLoadFailed();
    game.Seconds(7);
    EXPECT_FALSE(unit.IsInDelay());
    for (int answer = 0; answer < 2; ++answer) unit.NotifyLoadFailed();
    game.Seconds(60);
    EXPECT_TRUE(unit.IsInDelay());
    unit.NotifyLoadSucceeded({});
    EXPECT_FALSE(unit.IsInDelay());
}

TEST_F(AdNetworkTest, ANewDayEndsAllPausesAlsoWhileTheGameIsClosed) {
    NextLoadIs("empty");
    // The delay of 200000 seconds is longer than two days (172800), so within this test only the
    // daily reset can end the pause.
    constexpr auto rare = R"(, "AdUnitsConfig": {"enabled": true, "androidAdUnits": {"rewardedVideoAdUnits": {
        "maxCachedAds": 1, "adUnits": [{"name": "Rare", "id": "rare", "failedToLoadDelays": [200000]}]}}})";
    const auto loads = [this] {
        game.Seconds(3);
        Network().Request(AdFormat::RewardedVideo);
        return Loads("rare");
    };
    Start(rare);
    EXPECT_EQ(loads(), 1);
    // The clock jumps to 30 seconds short of a whole day, so the pause must still hold at the next
    // check and end in the 30 seconds after it.
    engine::Clock::SetUtcMilliseconds(engine::Clock::UtcMilliseconds() + (oneDay - 30) * 1000LL);
    EXPECT_EQ(loads(), 1);
    const foundation::LogLines log;
    game.Seconds(30);
    EXPECT_TRUE(log.Text().contains("Ads Mediation: [AdUnit:*] daily reset → all counts cleared\n")) << log.Text();
    EXPECT_EQ(Loads("rare"), 2) << "asked by itself";
    EXPECT_EQ(loads(), 2);
    // This time the day passes with no game running, so the pause has to be lifted when the
    // network starts again. The third load comes from that start, and the request after it meets
    // the new pause.
    game.Away(oneDay);
    Start(rare);
    EXPECT_EQ(loads(), 3);
}

TEST_F(AdNetworkTest, OneThatCouldNotBeShownIsFetchedAnew) {
    Start(waterfall);
    game.Seconds(6);
    // Gold is loaded before its 3 seconds are over, which fills the cache of one, so silver is
    // passed over when its turn comes.
    EXPECT_EQ(Loads("silver"), 0) << "one is enough";
    engine::Plugin::Find("AdMediation")->Script("show", {.answer = "failed"});
    bool isEarned = false;
    Fiber showing(Show(isEarned));
    game.Seconds(1);
    EXPECT_TRUE(showing.IsTerminated());
    EXPECT_FALSE(isEarned);
    game.Seconds(2);
    EXPECT_EQ(Loads("gold"), 2);
    EXPECT_TRUE(Network().IsReady(AdFormat::RewardedVideo));
}

TEST_F(AdNetworkTest, WhatIsToldOfAShowingNamesWhatWasFetched) {
    Start(waterfall);
    game.Seconds(6);
    std::set<std::string> told;
    // Requested and Loaded are left out because they come before the showing. All other events go
    // into a set, so it ends with a single entry only if each of them names the same network, kind
    // of creative and price.
    On heard{Network().Happened, [&](AdEvent event, const AdInfo& ad) {
                 if (event == AdEvent::Requested || event == AdEvent::Loaded) return;
                 told.insert(fmt::format("{} {} {:.2f}", ad.NetworkName, ad.CreativeId.substr(0, 4), ad.Revenue));
             }};
    for (int film = 0; film < 2; ++film) {  // the first one may have been fetched by an earlier test
        told.clear();
        bool isEarned = false;
        Fiber showing(Show(isEarned));
        game.Seconds(7);
        EXPECT_TRUE(isEarned);
    }
    EXPECT_EQ(told, (std::set<std::string>{"Garden Films film 0.01"}));
}

TEST_F(AdNetworkTest, AnInterstitialMayTakeAFilmsPlaceIfItPaysMore) {
    // Each row is margin, film, interstitial, and equal pay is enough. With a margin of 10 the bar
    // for a film of 0.020 is 0.022, so 0.021 loses and 0.023 wins. A margin of 250 is cut to 100,
    // which makes the bar 2 × 0.5 = 1.0; uncut it would be 1.75 and the row would fail.
    for (auto [margin, film, other, isBetter] : {std::tuple(0, 1.0, 1.0, true),
                                                 {10, 0.020, 0.021, false},
                                                 {10, 0.020, 0.023, true},
                                                 {250, 0.5, 1.0, true},
                                                 {-30, 1.0, 0.7, true}})
        EXPECT_EQ((InterstitialsSwapConfig{true, margin}.IsBetter(other, film)), isBetter) << margin;
    EXPECT_FALSE((InterstitialsSwapConfig{false, 0}.IsBetter(9, 1)));
    for (const bool areMany : {false, true}) {
        // The game has to start afresh in each round, since whether there are several units is
        // settled at the network's start.
        game.Kill();
        engine::Plugin::ClearRecord();
        Start(fmt::format(R"(, "InterstitialsSwapConfig": {{"SwapEnabled": true}}, "AdUnitsConfig": {{"enabled": {},
            "androidAdUnits": {{"interstitialAdUnits": {{"maxCachedAds": 1, "adUnits": [{{"id": "between"}}]}},
                              "rewardedVideoAdUnits": {{"maxCachedAds": 1, "adUnits": [{{"id": "film"}}]}}}}}})",
                          areMany)
                  .c_str());
        Network().Request(AdFormat::Interstitial);
        game.Seconds(2);
        std::vector<bool> decided;
        // Subscribed after the vector is declared, so that the subscription is gone before what it
        // writes to.
        On told{Network().SwapDecided, [&](bool isSwapped) { decided.push_back(isSwapped); }};
        bool isEarned = false;
        Fiber showing(Show(isEarned));
        game.Seconds(7);
        EXPECT_TRUE(isEarned);
        EXPECT_EQ(std::ranges::any_of(engine::Plugin::Record(),
                                      [](auto& line) { return line.starts_with("AdMediation show(\"interstitial\""); }),
                  areMany);
        EXPECT_EQ(decided, areMany ? std::vector{true} : std::vector<bool>{});
    }
}

TEST_F(AdNetworkTest, WhatCouldNotStartIsTriedAgain) {
    engine::Plugin::Find("AdMediation")->Script("start", {.answer = "failed"});
    std::vector<bool> told;
    // The listener has to be there before the start, or the first failure would go unheard.
    On started{Network().Started, [&](bool runs) { told.push_back(runs); }};
    Start();
    EXPECT_EQ(told, std::vector{false});
    engine::Plugin::ResetScripts();
    game.Get<composition::ApplicationLifeCycleEvents>().ApplicationWillEnterForeground.Raise();
    game.Seconds(3);
    EXPECT_EQ(told, (std::vector{false, true}));
    EXPECT_TRUE(Network().IsReady(AdFormat::RewardedVideo));
}

TEST_F(AdNetworkTest, DoesNotRunWhereNothingIsShownOrThePhoneIsOnTheList) {
    // Looks at the whole record, hence the clearing below: a start by an earlier test would
    // otherwise count.
    const auto hasStarted = [] {
        return std::ranges::any_of(engine::Plugin::Record(),
                                   [](auto& l) { return l.starts_with("AdMediation start"); });
    };
    engine::Plugin::ClearRecord();
    game.Get<AdNetworkSystem>();
    game.Seconds(1);
    EXPECT_FALSE(hasStarted()) << "at level 1";
    // The list names the model of whatever phone this runs on, so the test does not depend on the
    // machine. Level 10 then removes the other reason for not starting, and only the list is left.
    game.Configure(fmt::format(
        R"({{"RewardedAdConfig": {{"rewardedVideo": {{"blacklistedDeviceModels": {{"enabled": true, "models": ["{}"]}}}}}}}})",
        engine::Phone::Get().model));
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(10);
    game.Seconds(1);
    EXPECT_FALSE(hasStarted());
    // With an empty configuration the list falls back to not enabled, so it no longer holds the
    // network back.
    game.Configure(R"({"RewardedAdConfig": {}, "AdConfig": {}})");
    game.Configure(R"({"RavelleConfig": {"initializeSDKAutomatically": true}})");
    game.Get<composition::ApplicationLifeCycleEvents>().ApplicationWillEnterForeground.Raise();
    EXPECT_TRUE(hasStarted());
}

}  // namespace
}  // namespace features::ads
