#include "engine/base/Durations.h"
#include "game/features/ads/films/RewardedVideos.h"

#include "engine/audio/Audio.h"
#include "engine/device/Phone.h"
#include "engine/scene/Application.h"
#include "game/analytics/Analytics.h"
#include "game/audio/AudioSettings.h"
#include "game/composition/LifeCycle.h"
#include "game/economy/Inventory.h"
#include "game/feature/FilmButton.h"
#include "game/feature/RewardGiver.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/ads/films/spare/TimeLeft.h"
#include "game/features/ads/network/FilmView.h"
#include "game/foundation/FiberHelper.h"
#include "game/persistence/UserSettings.h"
#include "game/platform/Activity.h"
#include "game/settings/Settings.h"

namespace features::ads {

class RewardedVideosTest : public testing::Test {
protected:
    ~RewardedVideosTest() override { engine::Phone::Get().locale = locale; }
    void StartIn(const char* place) {
        engine::Phone::Get().locale = place;
        game.Get<AdsSystemComposer>();
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(10);
        game.Seconds(3);
    }
    std::optional<bool> Watch(const char* outcome) {
        engine::Plugin::Find("AdMediation")->Script("show", {.answer = outcome});
        RewardedVideoPurchase video;
        video.RewardedVideoContext = "Shop";
        std::optional<bool> success;
        Fiber purchase(
            [](this auto, Shop& shop, std::shared_ptr<Purchase> purchase, std::optional<bool>& result) -> Routine<> {
                result = (co_await shop.Purchase(purchase, "Test")).Success;
            }(game.Get<Shop>(), video.With({{"Inventory", "Coin", 25}}), success));
        game.Seconds(10);
        return success;
    }
    void Allow(int dailyLimit, int coolDown) {
        game.Configure(fmt::format(R"({{"AdConfig": {{
            "configurationSelectionRules": [{{"ruleId": "all", "RequirementsConfiguration": {{"levelRequired": 11}}}}],
            "configurationsRulesMatching": [{{"ruleId": "all", "RewardedVideoContextConfigurationNames": ["shop"]}}],
            "RewardedVideoContextConfiguration": [{{"Name": "shop", "RewardedVideoContext": "Shop", "IsActive": true,
                                                   "dailyLimit": {}, "CoolDownInSeconds": {}}}]}}}})",
                                   dailyLimit, coolDown));
    }
    static std::string CallsOf(const char* method) {
        std::string calls;
        for (auto& line : engine::Plugin::Record())
            if (line.starts_with(method)) calls += line + "\n";
        return calls;
    }
    const std::string locale = engine::Phone::Get().locale;
    TestGame game;
};

TEST_F(RewardedVideosTest, OnlyWhoWatchesToTheEndIsRewarded) {
    StartIn("en_US");
    Allow(9, 0);
    for (auto [outcome, coins] : {std::pair("finished", 25), {"closed", 25}, {"failed", 25}, {"clicked", 50}}) {
        EXPECT_TRUE(Watch(outcome)) << outcome;
        EXPECT_EQ(game.Get<InventoryService>().Coins(), coins) << outcome;
    }
    EXPECT_EQ(CallsOf("ConsentForm show"), "") << "no law wants it here";
    EXPECT_TRUE(CallsOf("AdMediation setConsent").ends_with("(true)\n"));
}

TEST_F(RewardedVideosTest, GivesAsSoonAsItHasEndedAndLeavesThePlayersSoundAlone) {
    StartIn("en_US");
    EXPECT_TRUE(game.Get<Films>().MayOffer("OutOfLives"));
    Fiber watching([](this auto, Films& films, RewardGiver& rewards) -> Routine<> {
        co_await films.Watch({"OutOfLives", {{InventoryItem::Coin, 20}}},
                             [&](auto& gifts) { rewards.Grant(gifts, "Film"); });
    }(game.Get<Films>(), game.Get<RewardGiver>()));
    EXPECT_FALSE(game.Get<Films>().MayOffer("OutOfLives")) << "while it runs";
    EXPECT_TRUE(engine::Audio::IsSilent());
    while (game.Get<InventoryService>().Coins() == 0) game.Frames(1);
    EXPECT_FALSE(watching.IsTerminated()) << "the film still covers the game";
    watching.Terminate();
    game.Kill();
    EXPECT_EQ(game.Get<InventoryService>().Coins(), 20);
    EXPECT_FALSE(engine::Audio::IsSilent());
    EXPECT_TRUE(game.Get<audio::AudioSettings>().IsAllowedToPlayMusic());
}

TEST_F(RewardedVideosTest, AButtonLeadsFromTheOfferToTheGift) {
    StartIn("en_US");
    auto& films = game.Get<Films>();
    auto& inventory = game.Get<InventoryService>();
    auto& button = engine::Object::Create("Button");
    button.Add<ui::UIButton>();
    int offered = 0;
    On counted{films.Offered, [&](auto&) { ++offered; }};
    bool isNeeded = false, isShown = false;
    FilmButton film(films, button,
                    {.offer = {"OutOfLives", {{InventoryItem::Coin, 20}}},
                     .isNeeded = [&] { return isNeeded; },
                     .earned = [&](auto& gifts) { inventory.Add(gifts[0].ItemId, gifts[0].Amount, "Film"); },
                     .watched =
                         [&] {
                             isShown = true;
                             return FiberHelper::Wait(0);
                         }});
    EXPECT_FALSE(button.IsActive());
    isNeeded = true;
    for (int i = 0; i < 2; ++i) film.Refresh();
    EXPECT_TRUE(button.IsActive());
    EXPECT_EQ(offered, 1);
    for (const char* outcome : {"closed", "finished"}) {
        EXPECT_EQ(inventory.Coins(), 0) << "turned off";
        EXPECT_TRUE(button.IsActive()) << "he may try again";
        engine::Plugin::Find("AdMediation")->Script("show", {.answer = outcome});
        for (int tap = 0; tap < 2; ++tap) button.Get<ui::UIButton>()->FireEvent();
        game.Seconds(10);
    }
    EXPECT_EQ(inventory.Coins(), 20);
    EXPECT_TRUE(isShown);
    EXPECT_EQ(films.WatchedToday("OutOfLives"), 1);
    EXPECT_FALSE(button.IsActive());
}

TEST(FilmButtonTest, WhatWasOfferedStaysWhileTheNetworkIsAskedAgain) {
    struct Network : Films {
        bool hasFilm = true;
        bool MayOffer(const std::string&) const override { return hasFilm; }
        int WatchedToday(const std::string&) const override { return 0; }
        Routine<bool> Watch(FilmOffer, Earned) override { co_return true; }
    } films;
    auto& button = engine::Object::Create("Button");
    button.Add<ui::UIButton>();
    bool isNeeded = true;
    FilmButton film(films, button, {.offer = {"Shop", {}}, .isNeeded = [&] { return isNeeded; }});
    films.hasFilm = false;
    const auto isThere = [&](bool needed) {
        isNeeded = needed;
        film.Refresh();
        return button.IsActive();
    };
    EXPECT_TRUE(isThere(true));
    EXPECT_FALSE(isThere(false));
    EXPECT_FALSE(isThere(true)) << "that is a new offer";
    button.Destroy();
}

TEST_F(RewardedVideosTest, EachPlaceOffersSoManyADayAndNoneToWhoDoesNotKnowTheGame) {
    StartIn("en_US");
    Allow(2, 60);
    const auto mayOffer = [&](const char* place) { return game.Get<Films>().MayOffer(place); };
    Watch("finished");
    EXPECT_FALSE(mayOffer("Shop")) << "not yet";
    EXPECT_EQ(game.Get<RewardedVideoCoolDowns>().WatchedToday("Shop"), 1);
    game.Seconds(60);
    EXPECT_TRUE(mayOffer("Shop"));
    EXPECT_FALSE(mayOffer("Elsewhere"));
    Watch("finished");
    game.Seconds(60);
    EXPECT_FALSE(mayOffer("Shop")) << "no more today";
    Watch("finished");
    EXPECT_EQ(game.Get<InventoryService>().Coins(), 50);
    EXPECT_EQ(game.Get<RewardedVideoCoolDowns>().SecondsLeft("Shop"), game.Get<Day>().SecondsLeft());

    game.Away(oneDay);
    game.Get<AdsSystemComposer>();
    game.Seconds(3);
    EXPECT_TRUE(mayOffer("Shop"));
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(9);
    EXPECT_FALSE(mayOffer("Shop"));
}

TEST_F(RewardedVideosTest, NobodyWaitsForTheFilmsOfWhoPlayedHereBefore) {
    StartIn("en_US");
    Allow(1, 60);
    Watch("finished");
    EXPECT_FALSE(game.Get<Films>().MayOffer("Shop"));
    game.Get<persistence::UserSettings>().ReplaceByCloud({.UserId = "bob"});
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(10);
    EXPECT_TRUE(game.Get<Films>().MayOffer("Shop"));
}

TEST(TimeLeftTest, HoursAreNamedOnlyWhereThereAreSome) {
    for (auto [seconds, text] : {std::pair(0, ""), {250, "04:10"}, {3599, "59:59"}, {3725, "01:02:05"}})
        EXPECT_EQ(TimeLeft(seconds), text);
}

TEST_F(RewardedVideosTest, WhatWasOfferedBeforeIsNeverLessLikely) {
    StartIn("en_US");
    game.Configure(R"({"AdConfig": {
        "configurationSelectionRules": [{"ruleId": "all", "RequirementsConfiguration": {"levelRequired": 11}}],
        "configurationsRulesMatching": [{"ruleId": "all", "RewardedVideoContextConfigurationNames": ["shop"]}],
        "RewardedVideoContextConfiguration": [{"Name": "shop", "RewardedVideoContext": "Shop", "IsActive": true,
            "customData": {"_type_": "RewardedAdRewards", "probabilityConfig": {"probabilityList": [100],
                "overrideFromLevelAttempt": -1, "overrideThisLevelAttempt": true,
                "overrideThisLevelAttemptPercentage": 0}}}]}})");
    for (int i = 0; i < 2; ++i) EXPECT_TRUE(game.Get<FilmGifts>().MayOffer("Shop"));
}

TEST_F(RewardedVideosTest, BetweenLevelsNoOfferMakesTheNextOneLikelier) {
    StartIn("en_US");
    game.Configure(R"({"AdConfig": {"configurationSelectionRules": [{"ruleId": "all"}],
        "configurationsRulesMatching": [{"ruleId": "all", "RewardedVideoContextConfigurationNames": ["shop"]}],
        "RewardedVideoContextConfiguration": [{"Name": "shop", "RewardedVideoContext": "Shop", "IsActive": true,
            "customData": {"_type_": "RewardedAdRewards", "probabilityConfig": {"probabilityList": [0],
                "overrideFromLevelAttempt": -1, "overrideFirstTime": true, "overrideThisLevelAttempt": true,
                "overrideThisLevelAttemptPercentage": 100}}}]}})");
    EXPECT_TRUE(game.Get<FilmGifts>().MayOffer("Shop"));
    EXPECT_FALSE(game.Get<FilmGifts>().MayOffer("Shop"));
}

TEST_F(RewardedVideosTest, WhoAsksIsToldWhereAGiftIsMissing) {
    StartIn("en_US");
    game.Configure(R"({"AdConfig": {"configurationSelectionRules": [{"ruleId": "all"}],
        "configurationsRulesMatching": [{"ruleId": "all", "RewardedVideoContextConfigurationNames": ["shop", "start", "moves", "level"]}],
        "RewardedVideoContextConfiguration": [{"Name": "shop", "RewardedVideoContext": "Shop", "IsActive": true},
            {"Name": "level", "RewardedVideoContext": "InLevel", "IsActive": true, "customData": {"_type_": "RewardedAdRewards",
                "Rewards": {"_type_": "RandomRewardPlacementRewards", "Rewards": [{"ItemId": "BoosterRocket"},
                    {"ItemId": "of a later version", "Amount": 1}]}}},
            {"Name": "start", "RewardedVideoContext": "LevelStart", "IsActive": true},
            {"Name": "moves", "RewardedVideoContext": "OutOfMoves", "IsActive": true, "customData": {"_type_": "RewardedAdRewards",
                "Rewards": {"_type_": "SimplePlacementRewards", "Reward": {"ItemId": "Coin", "Amount": 5}}}}]}})");
    EXPECT_EQ(ListFilms(game.Get<FilmGifts>()),
              "InLevel: no, no gift is configured\nLevelStart: no, no gift is configured\n"
              "OutOfMoves: no, no moves are configured\nShop: yes\n");
}

TEST_F(RewardedVideosTest, OthersHaveASayInWhereAFilmIsOffered) {
    StartIn("en_US");
    Allow(9, 0);
    auto& gifts = game.Get<FilmGifts>();
    EXPECT_TRUE(gifts.MayOffer("Shop"));
    bool comesUp = false;
    gifts.Chances.push_back([&](auto& place) { return place == "Shop" && comesUp; });
    EXPECT_FALSE(gifts.MayOffer("Shop"));
    comesUp = true;
    EXPECT_TRUE(gifts.MayOffer("Shop"));
    game.Get<AdNetwork>().Conditions.push_back([](AdFormat, auto& place) { return place != "Shop"; });
    EXPECT_FALSE(gifts.MayOffer("Shop"));
    EXPECT_FALSE(game.Get<Films>().MayOffer("Shop"));
}

TEST_F(RewardedVideosTest, APauseCountsRealSecondsAlsoOnAFlightWest) {
    StartIn("en_US");
    Allow(2, 600);
    Watch("finished");
    engine::Clock::SetUtcOffsetSeconds(-6 * 3600);
    EXPECT_NEAR(game.Get<RewardedVideoCoolDowns>().SecondsLeft("Shop"), 600, 12);
    game.Seconds(600);
    EXPECT_TRUE(game.Get<Films>().MayOffer("Shop"));
    engine::Clock::SetUtcOffsetSeconds(0);
}

TEST_F(RewardedVideosTest, WhoSeesItToItsEndHasEarnedItWhereverHeWasMeanwhile) {
    StartIn("en_US");
    game.Get<SimulatedFilms>();
    bool isEarned = false;
    Fiber watching([](this auto, Films& films, bool& earned) -> Routine<> {
        co_await films.Watch({"OutOfLives", {}}, [&](auto&) { earned = true; });
    }(game.Get<Films>(), isEarned));
    for (int i = 0; i < 3; ++i) {
        game.Seconds(1);
        engine::Application::SetHidden(true);
        engine::Clock::Advance(300);
        engine::Application::SetHidden(false);
    }
    game.Seconds(2);
    EXPECT_TRUE(engine::Audio::IsSilent()) << "the film is still on screen";
    game.Seconds(12);
    EXPECT_TRUE(isEarned);
    game.Play("tap FilmView(Clone)/safe/close\nwait 1");
    EXPECT_TRUE(watching.IsTerminated());
}

TEST_F(RewardedVideosTest, ALinkBringsThePlayerBackPastAFilm) {
    StartIn("en_US");
    game.Get<SimulatedFilms>();
    std::optional<bool> wasWatched;
    Fiber watching([](this auto, Films& films, std::optional<bool>& result) -> Routine<> {
        result = co_await films.Watch({"OutOfLives", {}}, {});
    }(game.Get<Films>(), wasWatched));
    game.Seconds(2);
    platform::ActivityManager::onNewIntentEvent.Raise();
    game.Seconds(1);
    EXPECT_EQ(wasWatched, false);
    EXPECT_FALSE(game.View<FilmView>());
}

TEST_F(RewardedVideosTest, WhereThereWasNoneBeforeTheNextLevelAsksAgain) {
    engine::Plugin::Find("AdMediation")->Script("load", {.answer = "empty"});
    StartIn("en_US");
    EXPECT_FALSE(game.Get<Films>().MayOffer("OutOfLives"));
    engine::Plugin::Find("AdMediation")->Script("load", {});
    EXPECT_TRUE(ListFilms(game.Get<FilmGifts>()).contains("OutOfLives: no, the network has none now"));
    game.ShowMap();
    game.WinLevel();
    EXPECT_TRUE(ListFilms(game.Get<FilmGifts>()).contains("OutOfLives: yes"));
}

TEST_F(RewardedVideosTest, AFilmWhoseEndIsNeverToldDoesNotHoldTheGame) {
    StartIn("en_US");
    engine::Plugin::Find("AdMediation")->Script("show", {.answer = "lost"});
    std::optional<bool> wasWatched;
    Fiber watching([](this auto, Films& films, std::optional<bool>& result) -> Routine<> {
        result = co_await films.Watch({"OutOfLives", {}}, {});
    }(game.Get<Films>(), wasWatched));
    game.Seconds(100);
    EXPECT_FALSE(wasWatched);
    game.Seconds(100);
    EXPECT_EQ(wasWatched, false);
}

TEST_F(RewardedVideosTest, AfterTheFirstOneThePlayerSaysOnceWhetherTheyMayBeChosenForHim) {
    StartIn("de_DE");
    engine::Plugin::Find("ConsentForm")->Script("show", {.answer = "declined"});
    auto& platform = game.Get<platform::UserMessagingPlatform>();
    platform.IsTakenAsAsked = true;  // by who tries the game
    Allow(9, 0);
    Watch("finished");
    EXPECT_EQ(CallsOf("ConsentForm show"), "");
    platform.IsTakenAsAsked = false;
    for (int i = 0; i < 3; ++i) Watch("finished");
    EXPECT_EQ(CallsOf("ConsentForm show"), "ConsentForm show() = \"declined\"\n");
    EXPECT_EQ(game.Get<InventoryService>().Coins(), 100) << "he is rewarded all the same";
    EXPECT_FALSE(CallsOf("AdMediation setConsent").contains("true"));

    engine::Plugin::Find("ConsentForm")->Script("show", {.answer = "accepted"});  // he changes his mind
    game.Get<settings::SettingsSystem>();
    game.ShowMap();
    game.Play("tap SettingsButton\nuntil SettingsView\ntap PersonalizedAdsButton\nwait 3");
    EXPECT_TRUE(CallsOf("AdMediation setConsent").ends_with("(true)\n"));
}

// Where he lives is found out only as the form would come, and there nobody is asked.
TEST_F(RewardedVideosTest, NobodyIsSaidToHaveSeenAFormThatNeverCame) {
    engine::Phone::Get().reachability = 0;
    StartIn("en_US");
    engine::Phone::Get().reachability.reset();
    game.Get<composition::ApplicationLifeCycleEvents>().ApplicationWillEnterForeground.Raise();
    game.Seconds(3);
    Allow(9, 0);
    EXPECT_TRUE(Watch("finished"));
    EXPECT_FALSE(game.Get<analytics::Analytics>().Last("cmpShown"));
}

}  // namespace features::ads
