#include "engine/base/Durations.h"
#include "game/features/ads/interstitials/Interstitials.h"

#include "game/backend/LiveContent.h"
#include "game/economy/Inventory.h"
#include "game/economy/VisualInventory.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/ads/interstitials/LostTime.h"
#include "game/features/ads/interstitials/NoAdsOffer.h"
#include "game/features/ads/interstitials/spare/Banners.h"
#include "game/features/ads/interstitials/spare/FetchAndShow.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/foundation/LogTestTypes.h"
#include "game/levelplay/LevelFlows.h"
#include "game/levelplay/PlayLevel.h"
#include "game/persistence/UserSettings.h"
#include "game/ui/Label.h"
#include "game/views/SharedViews.h"

namespace features::ads {
namespace {

class InterstitialsTest : public testing::Test {
protected:
    InterstitialsTest() {
        game.Configure(R"({"RavelleConfig": {"initializeSDKAutomatically": true}, "NewToday": {"Things": []},
            "InterstitialConfig": {"interstitial": {"_type_": "SimpleInterstitialConfig",
                                                    "gracePeriod": 60}},
            "AdConfig": {"configurationSelectionRules": [{"ruleId": "all"}], "InterstitialConfigurations": [
                {"ruleId": "all", "MinimumSecondsBetweenInterstitials": 30, "DailyLimit": 2}]}})");
        game.Configure(fmt::format(  // a unit of its own: what other tests have fetched is still there
            R"({{"AdUnitsConfig": {{"enabled": true, "androidAdUnits": {{"interstitialAdUnits": {{"maxCachedAds": 1,
                "adUnits": [{{"id": "{}"}}]}}}}}}}})",
            testing::UnitTest::GetInstance()->current_test_info()->name()));
        auto& presenter = game.Get<InterstitialPresenter>();
        presenter.latestLevel.Save({presenter.needs.day.Utc()});  // he plays every day
        game.ReachLevel("037");                                   // without a lesson
        game.ShowMap();
        game.Seconds(3);
    }
    // How many the player sees by the time he is back at the map.
    int After(const char* end) {
        const int before = Shown();
        game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
        game.Play(fmt::format(
            "tap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 4\nmove\nwait 2\n{}\ngone GameView\n"
            "wait 40",
            end));
        return Shown() - before;
    }
    static constexpr auto win = "win\nuntil LevelCompletedView\nwait 2\ntap LevelCompletedView(Clone)/touch";
    static constexpr auto leave =
        "tap pause\ntap LevelPauseView(Clone)/panel/leave\ntap AbandonLevelView(Clone)/panel/leave";
    static constexpr auto lose =
        "lose\nuntil OutOfMovesView\nwait 1\ntap OutOfMovesView(Clone)/panel/close\nuntil LevelStartView\n"
        "wait 1\ntap LevelStartView(Clone)/panel/close";
    static int Shown() {
        return static_cast<int>(std::ranges::count_if(engine::Plugin::Record(), [](auto& line) {
            return line.starts_with("AdMediation show(\"interstitial\"");
        }));
    }
    TestGame game;
};

TEST_F(InterstitialsTest, ComeAfterWonLevelsOnlyAndTwiceADayIfSoConfigured) {
    EXPECT_EQ(After(leave), 0);
    EXPECT_EQ(After(win), 1);
    EXPECT_EQ(After(win), 1);
    const foundation::LogLines log;
    EXPECT_EQ(After(win), 0) << "enough for today";
    EXPECT_TRUE(log.Text().contains("requirements are not met")) << "who asks why finds it in the log";
}

TEST_F(InterstitialsTest, AreFetchedWhileHePlays) {
    engine::Plugin::Find("AdMediation")->Script("load", {.delay = 12});
    const auto& presenter = game.Get<InterstitialPresenter>();
    presenter.history.Save({.LastShownUtc = presenter.needs.day.Utc().AddSeconds(-25)});  // of 30
    EXPECT_EQ(After(win), 1);
}

TEST_F(InterstitialsTest, LeaveTheFirstLevelAfterAnAbsenceAlone) {
    EXPECT_EQ(After(win), 1);
    game.Away(8 * oneDay);
    game.Get<InterstitialPresenter>();
    game.ShowMap();
    game.Seconds(3);
    EXPECT_EQ(After(win), 0);
    EXPECT_EQ(After(win), 1);
    game.Get<InterstitialPresenter>().latestLevel.Save({});  // or he was at the fair alone, or has this phone anew
    EXPECT_EQ(After(win), 0);
}

// That level is only told of at the next start.
TEST_F(InterstitialsTest, LeaveHimAloneAlsoIfHeHadClosedTheGameInALevel) {
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Play("tap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 4\nmove\nwait 2");
    const auto saved = game.storage.texts;
    game.Away(8 * oneDay);
    game.Kill(saved);
    game.Get<InterstitialPresenter>();
    game.ShowMap();
    game.Seconds(3);
    EXPECT_EQ(After(win), 0);
    EXPECT_EQ(After(win), 1);
}

TEST_F(InterstitialsTest, SpareBeginnersAndWhoHasJustWatchedAFilmOrEverBought) {
    const auto& presenter = game.Get<InterstitialPresenter>();
    for (auto [levelsWon, mayCome] : {std::pair(13, false), {14, true}}) {
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(levelsWon);
        EXPECT_EQ(presenter.InterstitialRequirementsAreMet(), mayCome) << levelsWon;
    }
    game.Get<Films>().Watched.Raise({});
    game.Seconds(58);
    EXPECT_FALSE(presenter.InterstitialRequirementsAreMet());
    game.Seconds(3);
    EXPECT_TRUE(presenter.InterstitialRequirementsAreMet());
    game.Get<store::Store>().user->IsPayingUser = true;
    EXPECT_FALSE(presenter.InterstitialRequirementsAreMet());
}

TEST_F(InterstitialsTest, ForgetAFilmOnceTheGameBeginsAfterItsTime) {
    for (const bool isOver : {false, true}) {
        game.Get<Films>().Watched.Raise({});
        game.Away(isOver ? 70 : 20);
        game.Get<InterstitialPresenter>();
        game.Configure(R"({"InterstitialConfig": {"interstitial": {"_type_": "SimpleInterstitialConfig",
                                                                   "gracePeriod": 900}}})");
        EXPECT_EQ(game.Get<InterstitialPresenter>().InterstitialRequirementsAreMet(), isOver);
        game.Configure(R"({"InterstitialConfig": {"interstitial": {"_type_": "SimpleInterstitialConfig",
                                                                   "gracePeriod": 60}}})");
    }
}

TEST_F(InterstitialsTest, GiveBackTheTimeOfUnlimitedLives) {
    game.Get<LostTime>();
    auto& unlimited = game.Get<economy::UnlimitedItemsService>();
    unlimited.Add(economy::InventoryItem::UnlimitedLives, 600);
    const double start = engine::Clock::RealTime();
    ASSERT_EQ(After(win), 1);
    EXPECT_GT(unlimited.GetTimeLeft(economy::InventoryItem::UnlimitedLives),
              600 - static_cast<int>(engine::Clock::RealTime() - start) + 3);
}

TEST_F(InterstitialsTest, GiveBackUpToHalfAMinuteMoreThanIsConfigured) {
    game.Get<LostTime>();
    auto& unlimited = game.Get<economy::UnlimitedItemsService>();
    unlimited.Add(economy::InventoryItem::UnlimitedLives, 600);
    for (auto [most, back] : {std::pair(0, 30), {20, 50}, {60, 75}}) {
        game.Configure(fmt::format(R"({{"InterstitialConfig": {{"interstitial": {{"_type_": "SimpleInterstitialConfig",
            "maxUnlimitedItemsRestoreSeconds": {}}}}}}})",
                                   most));
        const auto& happened = game.Get<AdNetwork>().Happened;
        happened.Raise(AdEvent::Opened, {.Format = AdFormat::Interstitial});
        engine::Clock::Advance(44.5);
        const int left = unlimited.GetTimeLeft(economy::InventoryItem::UnlimitedLives);
        happened.Raise(AdEvent::Closed, {.Format = AdFormat::Interstitial});
        EXPECT_EQ(unlimited.GetTimeLeft(economy::InventoryItem::UnlimitedLives) - left, back) << most;
    }
}

TEST_F(InterstitialsTest, AndThatOfAFilmUnlessItWasTurnedOff) {
    game.Get<LostTime>();
    game.Configure(R"({"RewardedAdConfig": {"rewardedVideo": {"maxUnlimitedItemsRestoreSeconds": 8}}})");
    auto& unlimited = game.Get<economy::UnlimitedItemsService>();
    unlimited.Add(economy::InventoryItem::UnlimitedLives, 600);
    const auto watch = [&](bool toItsEnd) {
        const auto& happened = game.Get<AdNetwork>().Happened;
        const AdInfo film{.Format = AdFormat::RewardedVideo};
        happened.Raise(AdEvent::Opened, film);
        game.Seconds(10);
        const int left = unlimited.GetTimeLeft(economy::InventoryItem::UnlimitedLives);
        if (toItsEnd) happened.Raise(AdEvent::Rewarded, film);
        happened.Raise(AdEvent::Closed, film);
        return unlimited.GetTimeLeft(economy::InventoryItem::UnlimitedLives) - left;
    };
    EXPECT_EQ(watch(true), 8);
    EXPECT_EQ(watch(false), 0);
}

TEST(InterstitialPlacementTest, AMomentThatOnlyALaterVersionKnowsBringsNone) {
    SimpleInterstitialConfig later;
    later.Placement = static_cast<InterstitialPlacement>(5);
    EXPECT_FALSE(later.IsForBoard() || later.IsForMap(true) || later.IsForMap(false));
}

TEST_F(InterstitialsTest, MayComeToWhoGivesUpOnTheBoardAndAreThankedFor) {
    const auto at = [this](int placement) {
        game.Configure(fmt::format(
            R"({{"InterstitialConfig": {{"interstitial": {{"_type_": "SimpleInterstitialConfig", "placement": {},
                "rewardAfterCompleting": {{"Type": "Coin", "Amount": 10}}}}}}}})",
            placement));
    };
    at(0);
    EXPECT_EQ(After(lose), 0);
    at(2);
    EXPECT_EQ(After(lose), 1);
    EXPECT_EQ(game.Get<InventoryService>().Coins(), 10);
    EXPECT_FALSE(game.View<MessageBoxViewWithRewardItem>()) << "it closes by itself";
}

TEST_F(InterstitialsTest, TheirThanksAndTheCoinsOfTheWinFlyOnceEach) {
    game.Configure(R"({"InterstitialConfig": {"interstitial": {"_type_": "SimpleInterstitialConfig",
        "rewardAfterCompleting": {"Type": "Coin", "Amount": 10}}}})");
    int flown = 0, stars = 0;
    On started{game.Get<economy::VisualInventory>().AnimationStarted, [&](auto& item, int from, int to) {
                   if (item == economy::InventoryItem::Coin) flown += to - from;
               }};
    On landed{game.Get<economy::VisualInventory>().ItemLanded, [&](const std::string& item) {
                  stars += item == economy::InventoryItem::Star && !game.View<MessageBoxViewWithRewardItem>();
              }};
    EXPECT_EQ(After(win), 1);
    EXPECT_GT(flown, 10);
    EXPECT_EQ(flown, game.Get<InventoryService>().Coins());
    EXPECT_EQ(stars, 1) << "it waits until the thanks have gone: else they hide it";
}

TEST_F(InterstitialsTest, LeaveWhoGivesUpOnTheBoardAloneAsLongAsOnTheWayToTheMap) {
    game.Configure(R"({"InterstitialConfig": {"interstitial": {"_type_": "SimpleInterstitialConfig", "placement": 2}},
        "NewToday": {"Things": [{"Feature": "interstitials", "Day": 12, "IsQuiet": true}]}})");
    auto& news = game.Get<NewToday>();
    const persistence::Saved<NewTodayState> state{game.Get<persistence::UserSettings>()};
    state->FirstDay = game.Get<Day>().Today();
    EXPECT_FALSE(news.WhyNot("interstitials").empty());
    EXPECT_EQ(After(lose), 0) << "he is new to the game";
    state->FirstDay -= 11;
    EXPECT_EQ(After(lose), 1);
    auto& presenter = game.Get<InterstitialPresenter>();
    presenter.latestLevel.Save({presenter.needs.day.Utc().AddSeconds(-8 * oneDay)});
    EXPECT_EQ(After(lose), 0) << "he is back after days";
    EXPECT_EQ(After(lose), 1);
}

TEST_F(InterstitialsTest, AreFollowedByTheOfferToBeRidOfThemUnlessThePlayerHasPaidBefore) {
    game.Configure(R"({"AdConfig": {"configurationSelectionRules": [{"ruleId": "all"}], "InterstitialConfigurations": [
        {"ruleId": "all", "MinimumSecondsBetweenInterstitials": 30, "DailyLimit": 3}]},
        "InterstitialConfig": {"interstitial": {"_type_": "SimpleInterstitialConfig", "placement": 3,
        "noAdsSpecialOfferConfig": {"noAdsSpecialOfferKeyword": "NoAds", "noAdsSpecialOfferCooldown": 86400}}},
        "Placements": {"MapIdle": {"Skippable": [{"ID": "NoAdsSpecialOffersPlacement", "Enabled": true}]}}})");
    game.Get<NoAdsOffer>();
    const auto offer = [](const char* name) {
        return backend::FeatureDTO{
            .Id = name,
            .Type = "special-offer",
            .Meta = Json::Parse(fmt::format(
                R"({{"Overview": {{"analyticsId": "{}", "SpecialOfferType": 3, "levelRequired": 1}},
                 "PurchaseCount": {{"Amount": 2}}, "Rewards": {{"reward": [{{"Type": "Coin", "Amount": 5}}]}}}})",
                name)),
            .MetaVersion = 10};
    };
    game.Schedule({offer("Autumn"), offer("TheNoAdsOffer")});
    game.Seconds(1);
    EXPECT_EQ(After(lose), 1);
    EXPECT_FALSE(game.View<offers::SpecialOfferView>()) << "that one was on the board";
    for (bool isOffered : {true, false}) {
        EXPECT_EQ(After(win), 1);
        const auto view = game.View<offers::SpecialOfferView>();
        ASSERT_EQ(static_cast<bool>(view), isOffered) << "once a day";
        if (!view) break;
        EXPECT_EQ(view->GetObject().name, "SpecialOfferView_TheNoAdsOffer");
        game.Play("tap close\nwait 1");
    }
    auto& settings = game.Get<persistence::UserSettings>();
    persistence::CloudUserSettings next{.UserId = "bob"};  // who has come as far
    settings.UserSettingsToHashTable(next.Private, next.Public);
    for (bool isNextPlayer : {false, true}) {
        if (isNextPlayer) settings.ReplaceByCloud(next);
        game.Get<InterstitialPresenter>().hasCoveredWayToMap = true;
        const Fiber popUps([](this auto, Placements& placements) -> Routine<> {
            co_await placements.Run(liveops::PlacementIdentifier::MapIdle);
        }(game.Get<Placements>()));
        game.Seconds(2);
        EXPECT_EQ(static_cast<bool>(game.View<offers::SpecialOfferView>()), isNextPlayer);
    }
    game.Play("tap close\nwait 1");
    auto& offers = game.Get<offers::SpecialOffers>();
    const Fiber open(offers.Open("TheNoAdsOffer", game.Get<views::IViewPresentation>(), "UserClick"));
    game.Await<offers::SpecialOfferView>();
    game.Play("wait 1\ntap buy\ntap BasicRewardView(Clone)/touch\nuntil BasicDialogView");
    EXPECT_EQ(game.View<views::BasicDialogView>()->description->text, "No more ads will interrupt you!");
    game.Get<store::Store>().user->IsPayingUser = true;
    EXPECT_EQ(offers.Shown(), std::vector<std::string>{"Autumn"});
}

TEST_F(InterstitialsTest, ABannerSkipsTheFirstPlacesAndRestsBetweenTwo) {
    game.Configure(R"({"AdConfig": {"configurationSelectionRules": [{"ruleId": "all"}], "BannerConfiguration": [
        {"ruleId": "all", "PlacementsToSkipBeforeFirstAd": 1, "CooldownInSeconds": 60}]}})");
    auto& banners = game.Get<BannerPresenter>();
    for (bool mayShow : {false, false, true}) {
        EXPECT_EQ(banners.CanShow(), mayShow);
        banners.RegisterPlacementShown();
    }
    std::vector<AdEvent> told;
    On heard{game.Get<AdNetwork>().Happened, [&](AdEvent event, const AdInfo& ad) {
                 if (ad.Format == AdFormat::Banner && (event == AdEvent::Loaded || ad.Placement == "MainMap"))
                     told.push_back(event);
             }};
    banners.ShowBanner("MainMap");
    EXPECT_FALSE(game.Get<AdNetwork>().hasBanner) << "none has been fetched";
    banners.RequestBanner();
    game.Seconds(2);
    banners.ShowBanner("MainMap");
    EXPECT_TRUE(game.Get<AdNetwork>().hasBanner);
    game.Seconds(1);
    banners.HideBanner();
    EXPECT_FALSE(banners.CanShow());
    game.Seconds(60);
    EXPECT_TRUE(banners.CanShow());
    EXPECT_EQ(told, (std::vector{AdEvent::Loaded, AdEvent::Opened, AdEvent::Closed}));

    banners.DestroyBanner();
    engine::Plugin::Find("AdMediation")->Script("createBanner", {.answer = "empty"});
    banners.RequestBanner();
    game.Seconds(2);
    engine::Plugin::ResetScripts();
    banners.RequestBanner();
    game.Seconds(2);
    banners.ShowBanner("MainMap");
    EXPECT_FALSE(game.Get<AdNetwork>().hasBanner) << "not before the next start";
}

TEST_F(InterstitialsTest, APlaceThatCanWaitHasOneFetchedFirst) {
    auto& presenter = game.Get<InterstitialPresenter>();
    presenter.isBackAfterDays = false;
    const int before = Shown();
    for (int turn = 0; turn < 2; ++turn) {
        const Fiber showing(FetchAndShow(presenter, "Shop", 5));
        game.Seconds(12);
        EXPECT_TRUE(showing.IsTerminated());
        EXPECT_EQ(Shown(), before + 1) << "the second one would come too soon";
    }
}

}  // namespace
}  // namespace features::ads
