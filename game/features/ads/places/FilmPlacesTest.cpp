#include "game/features/ads/places/FilmPlaces.h"

#include "engine/device/Plugin.h"
#include "engine/render/Camera.h"
#include "engine/scene/Scene.h"
#include "game/app/OnScreen.h"
#include "game/audio/Sounds.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/levelplay/LevelCompleted.h"
#include "game/levelplay/LevelFlows.h"
#include "game/levelplay/StartView.h"
#include "game/match3/Headless.h"
#include "game/persistence/UserSettings.h"
#include "game/views/MaskOverlay.h"

namespace features::ads {
namespace {

// From the first level on.
constexpr auto everywhere = R"({"AdConfig": {"configurationSelectionRules": [{"ruleId": "all"}],
    "configurationsRulesMatching": [{"ruleId": "all", "RewardedVideoContextConfigurationNames": ["moves", "lives", "start", "level", "coins"]}],
    "RewardedVideoContextConfiguration": [
        {"Name": "moves", "RewardedVideoContext": "OutOfMoves", "IsActive": true, "dailyLimit": 9,
         "customData": {"_type_": "RewardedAdRewards", "placementLimitForThisLevel": 1,
                        "Rewards": {"_type_": "SimplePlacementRewards", "Reward": {"ItemId": "ExtraMoves", "Amount": 5}}}},
        {"Name": "start", "RewardedVideoContext": "LevelStart", "IsActive": true, "dailyLimit": 9,
         "customData": {"_type_": "RewardedAdRewards", "probabilityConfig": {"probabilityList": [0], "overrideFromLevelAttempt": 2},
                        "Rewards": {"_type_": "SimplePlacementRewards", "Reward": {"ItemId": "BoosterRocket", "Amount": 1}}}},
        {"Name": "level", "RewardedVideoContext": "InLevel", "IsActive": true, "dailyLimit": 9,
         "customData": {"_type_": "RewardedAdRewards",
                        "Rewards": {"_type_": "SimplePlacementRewards", "Reward": {"ItemId": "BoosterRocket", "Amount": 1}}}},
        {"Name": "coins", "RewardedVideoContext": "Aftermath", "IsActive": true, "dailyLimit": 9,
         "customData": {"_type_": "RewardedAdRewards",
                        "Rewards": {"_type_": "RandomRewardPlacementRewards", "Rewards": [
                            {"ItemId": "AftermathSkilledMultiplier", "Amount": 30}, {"ItemId": "AftermathSkilledMultiplier", "Amount": 15},
                            {"ItemId": "AftermathSkilledMultiplier", "Amount": 20}]}}},
        {"Name": "lives", "RewardedVideoContext": "OutOfLives", "IsActive": true, "dailyLimit": 9}]}})";

class FilmPlacesTest : public testing::Test {
protected:
    FilmPlacesTest() { Start(); }
    void Start() {
        game.Get<FilmPlacesSystem>();
        game.Configure(everywhere);
        game.Get<tutorials::Tutorials>().SetCompletedTutorial("FilmBeforeLevel", true);
        game.ReachLevel("005");  // without a lesson
        game.Seconds(3);
        game.ShowMap();
    }
    void Play() {
        game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
        game.Play("tap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 4");
    }
    // A board has none at first; large groups leave some behind.
    int Rockets() {
        const auto pieces = game.Await<levelplay::GameView>().board->Simulation().World().Entities();
        return static_cast<int>(std::ranges::count(pieces, "Rocket", [](auto* piece) { return piece->Id(); }));
    }
    int MovesLeft() { return game.Await<levelplay::GameView>().board->MovesLeft(); }
    static void NextFilmIs(const char* outcome) {
        engine::Plugin::Find("AdMediation")->Script("show", {.answer = outcome});
    }
    TestGame game;
};

TEST_F(FilmPlacesTest, OutOfMovesAFilmBringsFiveOnceInAnAttempt) {
    Play();
    game.Play("move\nwait 2\nlose\nuntil OutOfMovesView\ntap film\ngone OutOfMovesView\nwait 1");
    EXPECT_EQ(MovesLeft(), 5);
    game.Play("lose\nuntil OutOfMovesView\nwait 1");
    const auto& view = game.Await<levelplay::OutOfMovesView>();
    EXPECT_FALSE(view.GetObject().Get<OutOfMovesRewardedAdHandler>()->watchAdButton->IsActive());
    game.Play("tap OutOfMovesView(Clone)/panel/close\nuntil LevelStartView");
}

TEST_F(FilmPlacesTest, WhatWasPromisedIsGivenWhateverTheServiceSaysMeanwhile) {
    Play();
    game.Play("move\nwait 2\nlose\nuntil OutOfMovesView\nwait 1");
    std::string config = everywhere;
    const std::string five = R"("Amount": 5)";
    game.Configure(config.replace(config.find(five), five.size(), R"("Amount": 0)"));
    game.Play("tap film\ngone OutOfMovesView\nwait 1");
    EXPECT_EQ(MovesLeft(), 5);
}

TEST_F(FilmPlacesTest, MovesOfAFilmThatEndedAreThereAtTheNextAttemptIfTheGameIsKilled) {
    Play();
    const int usual = MovesLeft();
    game.Play("move\nwait 2\nlose\nuntil OutOfMovesView\ntap film\nwait 4.5");
    game.Kill();
    Start();
    Play();
    EXPECT_EQ(MovesLeft(), usual + 5);
    game.Play("move\nwait 2");
    game.Kill();
    Start();
    Play();
    EXPECT_EQ(MovesLeft(), usual) << "they were used";
}

TEST_F(FilmPlacesTest, MovesThatHeHasPaidForAreThereAtTheNextAttemptIfTheGameIsKilled) {
    Play();
    const int usual = MovesLeft();
    for (const char* paid : {"item Coin 150", "item Continue 1"}) {
        game.Play("move\nwait 2\nlose\nuntil OutOfMovesView\nwait 1");
        game.Play(paid);
        game.Await<levelplay::OutOfMovesView>().ContinueClicked.Raise();
        game.Play("gone OutOfMovesView\nwait 1");
        EXPECT_EQ(MovesLeft(), 5);
        game.Kill();
        Start();
        Play();
        EXPECT_EQ(MovesLeft(), usual + 5) << paid;
    }
    game.Play("move\nwait 2");
    game.Kill();
    Start();
    Play();
    EXPECT_EQ(MovesLeft(), usual) << "they were used";
}

// He has left meanwhile, plays it again, or has won it without them.
TEST_F(FilmPlacesTest, MovesThatArePaidLateAreOnTheNextBoardOfTheirLevel) {
    Play();
    const int usual = MovesLeft();
    const GameItem five = game.Get<PendingGifts>().AsGameItem({InventoryItem::ExtraMoves, 5});
    const auto arrive = [&] { game.Get<GameItemsDistributor>().GiveItems({five}, {}); };
    game.Play("move\nwait 2");
    arrive();
    EXPECT_EQ(MovesLeft(), usual - 1 + 5);
    game.Play("move\nwait 2");
    game.Kill();
    Start();
    arrive();
    Play();
    EXPECT_EQ(MovesLeft(), usual + 5);
    game.Play("move\nwait 2");
    game.Kill();
    Start();
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(5);
    arrive();
    EXPECT_EQ(game.Get<PendingGifts>().MovesNow(), 0);
}

TEST_F(FilmPlacesTest, TheFirstBeforeALevelIsExplained) {
    auto& tutorials = game.Get<tutorials::Tutorials>();
    tutorials.SetCompletedTutorial("FilmBeforeLevel", false);
    Play();
    game.Play(
        "move\nwait 2\nlose\nuntil OutOfMovesView\nwait 1\ntap OutOfMovesView(Clone)/panel/close\nuntil "
        "LevelStartView\n"
        "until StepView\nwait 1\ntap 0.5 0.6\nwait 1");
    EXPECT_TRUE(tutorials.HasCompletedTutorial("FilmBeforeLevel"));
    game.Play("tap LevelStartView(Clone)/below/film/button\nuntil LevelStartView(Clone)/below/film/won");
}

TEST_F(FilmPlacesTest, WhoTurnsAFilmOffMayStillBuy) {
    Play();
    NextFilmIs("closed");
    game.Play("move\nwait 2\nlose\nuntil OutOfMovesView\ntap film\nwait 3");
    EXPECT_TRUE(game.View<levelplay::OutOfMovesView>());
    EXPECT_EQ(MovesLeft(), 0);
}

TEST_F(FilmPlacesTest, WhoHasFailedFindsTheGiftOfAFilmOnTheBoard) {
    Play();
    EXPECT_EQ(Rockets(), 0);
    game.Play(
        "move\nwait 2\nlose\nuntil OutOfMovesView\nwait 1\ntap OutOfMovesView(Clone)/panel/close\nuntil "
        "LevelStartView\n"
        "tap LevelStartView(Clone)/below/film/button\nuntil LevelStartView(Clone)/below/film/won\n"
        "tap LevelStartView(Clone)/panel/play\nwait 8");
    EXPECT_EQ(Rockets(), 1);
    EXPECT_EQ(game.Get<InventoryService>().GetAmount(InventoryItem::BoosterRocket), 0);
}

TEST_F(FilmPlacesTest, BeforeALessonNoFilmIsOffered) {
    game.ReachLevel("007");
    const auto isOffered = [&] {
        return game.Await<levelplay::LevelStartView>()
            .GetObject()
            .Get<LevelStartViewAdComponent>()
            ->adButton->IsActiveInHierarchy();
    };
    Play();
    game.Play(
        "until TutorialStepView\ntap 0.5 0.6\nwait 2\nmove\nwait 2\nlose\nuntil OutOfMovesView\n"
        "wait 1\ntap OutOfMovesView(Clone)/panel/close\nuntil LevelStartView");
    EXPECT_TRUE(isOffered()) << "he has had it";
    game.Play("tap LevelStartView(Clone)/panel/close\ngone LevelStartView\nwait 2");
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Play("until LevelStartView");
    EXPECT_FALSE(isOffered()) << "it comes again";
}

// The pause button is there as long as taps are taken.
TEST_F(FilmPlacesTest, PlayFollowsALessonWithoutAFrameInWhichTapsAreLost) {
    game.ReachLevel("007");
    Play();
    game.Play("dismiss TutorialStepView(Clone)/dismiss");
    const auto& view = game.Await<levelplay::GameView>();
    for (int frame = 0; frame < 60; ++frame, game.Play("step 1")) ASSERT_TRUE(view.IsPauseButtonVisible()) << frame;
}

TEST_F(FilmPlacesTest, AfterAWhileAGiftComesUpBesideTheBoardTheFirstOneWithoutAFilm) {
    for (int films : {0, 1}) {
        Play();
        EXPECT_EQ(Rockets(), 0);
        game.Play("wait 15\nuntil present/gift\nwait 1");
        EXPECT_EQ(engine::Scene::Find("OverlayCamera") != nullptr, films == 0) << "the first one is explained";
        auto* hammer = game.Get<levelplay::BoosterModel>().Find("BoosterClearSingle");
        hammer->SetSelected(true);
        game.Play("tap present/gift\nwait 1");
        EXPECT_TRUE(engine::Scene::Find("gift")->IsActive()) << "he aims at a piece";
        hammer->SetSelected(false);
        game.Play("tap present/gift\ngone present/gift\nwait 4");
        EXPECT_EQ(Rockets(), 1) << films;
        EXPECT_EQ(game.Get<Films>().WatchedToday("InLevel"), films);
        if (films == 0) game.Kill();
        if (films == 0) Start();
        if (films == 0) Play();
        if (films == 0) EXPECT_EQ(Rockets(), 1) << "he had made no move with it";
        game.Play(
            "move\nwait 2\nwin\nuntil LevelCompletedView\nwait 2\ntap LevelCompletedView(Clone)/touch\ngone "
            "GameView\nwait 3");
    }
}

TEST_F(FilmPlacesTest, TheFirstGiftBesideTheBoardCostsNobodyAFilm) {
    for (const char* player : {"ann", "bob"}) {
        game.Get<persistence::UserSettings>().ReplaceByCloud({.UserId = player});
        game.Away(60);
        Start();
        Play();
        game.Play("wait 15\nuntil present/gift\nwait 1\ntap present/gift\ngone present/gift\nwait 4");
        EXPECT_EQ(Rockets(), 1) << player;
        EXPECT_EQ(game.Get<Films>().WatchedToday("InLevel"), 0) << player;
    }
}

TEST_F(FilmPlacesTest, ItIsDarkAroundTheFirstGiftUntilTheNextPressWhichIsAMoveLikeAnyOther) {
    Play();
    game.Play("wait 15\nuntil present/gift\nwait 1");
    const Handle<Object> dark = engine::Scene::Find("OverlayCamera");
    ASSERT_TRUE(dark && dark->IsActive());
    const auto& board = *game.Await<levelplay::GameView>().board;
    match3::Random choice(1);
    const Vec3 group =
        board.VisualLevelSimulation().WorldPositionFromLocation(match3::ChooseTap(board.Simulation(), choice).value());
    const Vec3 place = views::MaskOverlay::FindCameraFromSceneObject(board.GetObject())->WorldToViewport(group);
    const int moves = MovesLeft();
    game.Play(fmt::format("tap {} {}\nwait 1", place.x, place.y));
    EXPECT_EQ(MovesLeft(), moves - 1);
    EXPECT_FALSE(dark->IsActive());
}

TEST_F(FilmPlacesTest, NoGiftComesUpBehindAnotherWindow) {
    Play();
    game.Play("tap pause\nuntil LevelPauseView\nwait 25");
    EXPECT_FALSE(engine::Scene::Find("gift")->IsActive());
}

TEST_F(FilmPlacesTest, AGiftIsTakenAlsoWhilePiecesFall) {
    Play();
    game.Play("wait 15\nuntil present/gift\nwait 1\nmove\ntap present/gift\ngone present/gift\nwait 4");
    EXPECT_EQ(Rockets(), 1);
}

TEST_F(FilmPlacesTest, AMoveRightAfterAGiftTakesNothingAway) {
    Play();
    game.Play("wait 15\nuntil present/gift\nwait 1\ntap present/gift\nmove\nwait 4");
    EXPECT_EQ(Rockets(), 1);
}

// Before he has made a move with those of a film, they are still noted for a next attempt.
TEST_F(FilmPlacesTest, AGiftBesideTheBoardBringsNoMovesOfAnotherFilmAgain) {
    Play();
    game.Play(
        "wait 15\nuntil present/gift\nwait 1\nmove\nwait 2\nlose\nuntil OutOfMovesView\ntap film\n"
        "gone OutOfMovesView\nwait 1\ntap present/gift\ngone present/gift\nwait 4");
    EXPECT_EQ(MovesLeft(), 5);
    EXPECT_EQ(Rockets(), 1);
}

TEST_F(FilmPlacesTest, AFilmMultipliesTheCoinsOfAWinByWhatThePlayerHasStoppedAt) {
    auto& inventory = game.Get<InventoryService>();
    int won = 0;
    On decided{game.Get<levelplay::LevelResults>().LevelDecided, [&](auto& level) { won = level.Coins; }};
    Play();
    const int before = inventory.Coins();
    game.Play("move\nwait 2\nwin\nuntil LevelCompletedView\nwait 2");
    ASSERT_GT(won, 0);
    EXPECT_EQ(inventory.Coins(), before + won);
    auto* widget = game.Await<levelplay::LevelCompletedView>().GetObject().FindBelow<AdsRewardWidget>();
    ASSERT_TRUE(widget);
    while (std::abs(widget->pointer->transform.LocalPosition().x) > 10) game.Frames(1);
    widget->Pressed.Raise();
    game.Seconds(5);
    game.Kill();  // while the film still covers the game
    EXPECT_EQ(game.Get<InventoryService>().Coins(), before + won * 3);
}

TEST_F(FilmPlacesTest, AFilmThatComesWhileTheLastMovesBurstIsOfferedToo) {
    Play();
    std::string config = everywhere;
    const std::string isActive = R"("Aftermath", "IsActive": )";
    config.replace(config.find(isActive) + isActive.size(), 4, "false");
    game.Configure(config);
    game.Play("move\nwait 2\nwin\nstep 3");
    ASSERT_FALSE(game.View<levelplay::LevelCompletedView>());
    game.Configure(everywhere);
    game.Play("until LevelCompletedView\nwait 2");
    EXPECT_TRUE(game.Await<levelplay::LevelCompletedView>().GetObject().FindBelow<AdsRewardWidget>());
}

TEST_F(FilmPlacesTest, TheDialGoesQuietWhileNobodyPlays) {
    Play();
    game.Play("move\nwait 2\nwin\nuntil LevelCompletedView\nwait 2");
    const auto ticksInASecond = [&] {
        int ticks = 0;
        for (int frame = 0; frame < 60; ++frame) {
            const int before = audio::Sounds::NumOfAudioSourcesPlaying();
            game.Frames(1);
            ticks += audio::Sounds::NumOfAudioSourcesPlaying() > before;
        }
        return ticks;
    };
    EXPECT_GT(ticksInASecond(), 0);
    game.Seconds(5);
    EXPECT_EQ(ticksInASecond(), 0);
}

TEST_F(FilmPlacesTest, WhoHasGoneOnAfterAWinIsShownNoFilm) {
    Play();
    game.Play("move\nwait 2\nwin\nuntil LevelCompletedView\nwait 2");
    auto& view = game.Await<levelplay::LevelCompletedView>();
    view.Clicked.Raise();
    game.Frames(2);
    view.GetObject().FindBelow<AdsRewardWidget>()->Pressed.Raise();
    game.Play("gone GameView\nwait 20");
    EXPECT_EQ(game.Get<Films>().WatchedToday("Aftermath"), 0);
}

// It comes up under the thumb of who is about to go on.
TEST_F(FilmPlacesTest, ATapAsTheDialComesUpBeginsNoFilm) {
    Play();
    game.Play("move\nwait 2\nwin\nuntil AftermathFilm");
    for (const bool isMeant : {false, true}) {
        for (const char* button : {"dial", "film"})
            app::FindActive(fmt::format("AftermathFilm(Clone)/{}", button))->Send("OnClick");
        game.Seconds(6);
        EXPECT_EQ(game.Get<Films>().WatchedToday("Aftermath"), isMeant ? 1 : 0);
    }
}

TEST_F(FilmPlacesTest, WhoIsToTapToContinueIsToldSo) {
    Play();
    NextFilmIs("closed");
    game.Play("move\nwait 2\nwin\nuntil LevelCompletedView\nwait 2");
    const auto& view = game.Await<levelplay::LevelCompletedView>().GetObject();
    view.FindBelow<AdsRewardWidget>()->Pressed.Raise();
    game.Frames(2);
    EXPECT_FALSE(view.FindChild("hint")->IsActive()) << "a film comes";
    game.Seconds(6);
    EXPECT_TRUE(view.FindChild("hint")->IsActive()) << "he has turned it off";
}

// The service may send any number of them.
TEST_F(FilmPlacesTest, TheDialStopsWhereverItsMultipliersCameFrom) {
    for (
        const char* list :
        {R"({"ItemId": "AftermathSimpleMultiplier", "Amount": 20})",
         R"({"ItemId": "AftermathSkilledMultiplier", "Amount": 20}, {"ItemId": "AftermathSkilledMultiplier", "Amount": 20})",
         R"({"ItemId": "AftermathSkilledMultiplier", "Amount": 2}, {"ItemId": "AftermathSkilledMultiplier", "Amount": 2},
            {"ItemId": "AftermathSkilledMultiplier", "Amount": 2})",
         R"({"ItemId": "AftermathNonSkilledMultiplier", "Amount": 20, "weight": 1}, {"ItemId": "AftermathSkilledMultiplier", "Amount": 10, "weight": 0},
                                {"ItemId": "AftermathSkilledMultiplier", "Amount": 12, "weight": 0}, {"ItemId": "AftermathSkilledMultiplier", "Amount": 15, "weight": 0})"}) {
        std::string config = everywhere;
        const size_t begin = config.find(R"({"ItemId": "AftermathSkilledMultiplier")");
        config.replace(begin, config.find(']', begin) - begin, list);
        game.Configure(config);
        game.Play("level 5");  // a few later a new booster would come up
        Play();
        game.Play("move\nwait 2\nwin\nuntil LevelCompletedView\nwait 2");
        const int coins = game.Get<InventoryService>().Coins();
        auto& widget = *game.Await<levelplay::LevelCompletedView>().GetObject().FindBelow<AdsRewardWidget>();
        const bool hasDial = widget.dial->IsActive();
        widget.Pressed.Raise();
        game.Seconds(3);
        if (hasDial)
            EXPECT_EQ(widget.fields.at(2).label->text, "x2") << "the highest, and the one that he gets: " << list;
        game.Play("gone GameView\nwait 3");
        EXPECT_GT(game.Get<InventoryService>().Coins(), coins) << list;
    }
}

TEST_F(FilmPlacesTest, WhereThereAreSeveralInARowThePlayerMayGoOnOrStop) {
    std::string config = everywhere;
    const std::string five = R"({"_type_": "SimplePlacementRewards", "Reward": {"ItemId": "ExtraMoves", "Amount": 5}})";
    config.replace(config.find(five), five.size(),
                   fmt::format(R"({{"_type_": "ConsecutivePlacementRewards", "RewardsPerAd": [{{"Rewards": {}}},
        {{"Rewards": {{"_type_": "SimplePlacementRewards", "Reward": {{"ItemId": "BoosterRocket", "Amount": 1}}}}}}]}})",
                               five));
    game.Configure(config);
    Play();
    game.Play("move\nwait 2");
    const int before = Rockets();
    game.Play(
        "lose\nuntil OutOfMovesView\ntap film\nuntil ConsecutiveAdView\ntap watch\n"
        "gone ConsecutiveAdView\nuntil ConsecutiveAdView\ntap exit\ngone OutOfMovesView\nwait 4");
    EXPECT_EQ(MovesLeft(), 5);
    EXPECT_EQ(Rockets(), before + 1);
}

class TwoFilmsTest : public FilmPlacesTest {  // before a level that was lost once
protected:
    TwoFilmsTest();
};

TwoFilmsTest::TwoFilmsTest() {
    std::string config = everywhere;
    const std::string one =
        R"({"_type_": "SimplePlacementRewards", "Reward": {"ItemId": "BoosterRocket", "Amount": 1}})";
    config.replace(config.find(one), one.size(), R"({"_type_": "ConsecutivePlacementRewards", "RewardsPerAd": [
        {"Rewards": {"_type_": "SimplePlacementRewards", "Reward": {"ItemId": "BoosterRocket", "Amount": 1}}},
        {"Rewards": {"_type_": "SimplePlacementRewards", "Reward": {"ItemId": "BoosterBomb", "Amount": 1}}}]})");
    game.Configure(config);
    Play();
    game.Play(
        "move\nwait 2\nlose\nuntil OutOfMovesView\nwait 1\ntap OutOfMovesView(Clone)/panel/close\nuntil "
        "LevelStartView\n"
        "tap LevelStartView(Clone)/below/film/button\nuntil ConsecutiveAdView");
}

TEST_F(TwoFilmsTest, WhoDoesNotWantTheSecondOneIsAlsoToldWhereHisGiftWaits) { game.Play("tap exit\nuntil StepView"); }

TEST_F(TwoFilmsTest, BothGiftsAreSeen) {
    game.Play("tap watch\nuntil LevelStartView(Clone)/below/film/won");
    auto& start = *game.Await<levelplay::LevelStartView>().GetObject().Get<LevelStartViewAdComponent>();
    EXPECT_FALSE(start.tick->IsActive()) << "they are still on their way";
    game.Seconds(2);
    EXPECT_TRUE(start.tick->IsActive());
    std::vector<std::string> seen;
    for (auto& gift : start.wonGifts)
        if (gift->GetObject().IsActiveInHierarchy()) seen.push_back(gift->SpriteName);
    EXPECT_EQ(seen, (std::vector<std::string>{"BoosterRocket", "BoosterBomb"}));
    start.ShowWon(game.Get<InventoryService>(), {{InventoryItem::ExtraMoves, 3}, {"BoosterBomb", 1}});
    EXPECT_EQ(start.amounts[0]->text + start.amounts[1]->text, "+3");
    game.Play("until StepView");
}

TEST_F(FilmPlacesTest, WithoutAFactorAWinDoublesItsCoins) {
    int won = 0;
    On decided{game.Get<levelplay::LevelResults>().LevelDecided, [&](auto& level) { won = level.Coins; }};
    for (const char* gift :
         {R"("CoolDownInSeconds": 0}, )", R"("customData": {"_type_": "RewardedAdRewards", "Rewards": {
            "_type_": "SimplePlacementRewards", "Reward": {"ItemId": "Coin", "Amount": 500}}}}, )",
          R"("customData": {"_type_": "RewardedAdRewards", "Rewards": {"_type_": "SimplePlacementRewards",
            "Reward": {"ItemId": "AftermathSimpleMultiplier", "Amount": 30}}}}, )"}) {
        std::string config = everywhere;
        const size_t begin = config.find(R"("customData")", config.find(R"("Aftermath")"));
        config.erase(begin, config.find(R"({"Name": "lives")", begin) - begin);
        config.insert(begin, gift);
        game.Configure(config);
        Play();
        const int before = game.Get<InventoryService>().Coins();
        game.Play("move\nwait 2\nwin\nuntil LevelCompletedView\nwait 2");
        game.Await<levelplay::LevelCompletedView>().GetObject().FindBelow<AdsRewardWidget>()->Pressed.Raise();
        game.Play("gone GameView\nwait 3");
        EXPECT_EQ(game.Get<InventoryService>().Coins(), before + 2 * won) << gift;
    }
}

TEST_F(FilmPlacesTest, WhoHasNoLifeGetsOneForAFilm) {
    auto& inventory = game.Get<InventoryService>();
    game.Play("item Life -5");
    ASSERT_EQ(inventory.GetAmount(InventoryItem::Life), 0);
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    NextFilmIs("closed");
    game.Play("tap LevelStartView(Clone)/panel/play\nuntil OutOfLivesView\ntap video\nwait 10");
    EXPECT_EQ(inventory.GetAmount(InventoryItem::Life), 0);
    NextFilmIs("finished");
    bool hasFlown = false;
    On landed{game.Get<economy::VisualInventory>().ItemLanded,
              [&](const std::string& item) { hasFlown |= item == InventoryItem::Life; }};
    game.Play("tap video\nuntil GameView");
    EXPECT_EQ(inventory.GetAmount(InventoryItem::Life), 1);
    EXPECT_TRUE(hasFlown) << "to its counter, as one that he buys";
}

TEST_F(FilmPlacesTest, CoinsOfAFilmBeforeALevelAreHisAtOnce) {
    std::string config = everywhere;
    const std::string one = R"({"ItemId": "BoosterRocket", "Amount": 1})";
    config.replace(config.find(one), one.size(), R"({"ItemId": "Coin", "Amount": 20})");
    game.Configure(config);
    Play();
    game.Play(
        "move\nwait 2\nlose\nuntil OutOfMovesView\nwait 1\ntap OutOfMovesView(Clone)/panel/close\nuntil "
        "LevelStartView");
    const auto& offer = *game.Await<levelplay::LevelStartView>().GetObject().Get<LevelStartViewAdComponent>();
    EXPECT_EQ(offer.possibleGift->GetObject().FindBelow<ui::UILabel>()->text, "x20");
    const int before = game.Get<InventoryService>().Coins();
    game.Play(
        "tap LevelStartView(Clone)/below/film/button\nuntil LevelStartView(Clone)/below/film/won\n"
        "tap LevelStartView(Clone)/panel/play\nwait 8");
    EXPECT_EQ(game.Get<InventoryService>().Coins(), before + 20);
}

TEST_F(FilmPlacesTest, AMoveUsesUpNoGiftsForAnotherKindOfPlay) {
    game.Get<PendingGifts>().Set({{"BoosterRocket", 1}}, "EOC");
    Play();
    game.Play("move\nwait 2");
    const persistence::DeviceRecord<AdReward> stored{game.storage, "Ads", "PreLevelPersistedReward"};
    EXPECT_TRUE(stored.Exists());
}

TEST_F(FilmPlacesTest, WhoHasGotPastALevelLeavesNoGiftsForTheNextPlayerOfThisPhone) {
    auto& levels = game.Get<levelplay::MainLevelsManager>();
    levels.SetCurrentLevel(3);
    game.Get<PendingGifts>().Set({{"BoosterRocket", 1}}, "Main");
    levels.SetCurrentLevel(4);  // on his other one
    Play();
    EXPECT_FALSE((persistence::DeviceRecord<AdReward>{game.storage, "Ads", "PreLevelPersistedReward"}).Exists());
}

}  // namespace
}  // namespace features::ads
