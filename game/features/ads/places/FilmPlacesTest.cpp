#include "game/features/ads/places/FilmPlaces.h"

#include "game/feature/testing/TestGame.h"
#include "game/levelplay/LevelFlows.h"

namespace features::ads {
namespace {

// From the first level on.
constexpr auto everywhere = R"({"AdConfig": {"configurationSelectionRules": [{"ruleId": "all"}],
    "configurationsRulesMatching": [{"ruleId": "all", "RewardedVideoContextConfigurationNames": ["moves", "lives", "start"]}],
    "RewardedVideoContextConfiguration": [
        {"Name": "moves", "RewardedVideoContext": "OutOfMoves", "IsActive": true, "dailyLimit": 9,
         "customData": {"_type_": "RewardedAdRewards",
                        "Rewards": {"_type_": "SimplePlacementRewards", "Reward": {"ItemId": "ExtraMoves", "Amount": 5}}}},
        {"Name": "start", "RewardedVideoContext": "LevelStart", "IsActive": true, "dailyLimit": 9,
         "customData": {"_type_": "RewardedAdRewards", "attempts": 2,
                        "Rewards": {"_type_": "SimplePlacementRewards", "Reward": {"ItemId": "BoosterRocket", "Amount": 1}}}},
        {"Name": "lives", "RewardedVideoContext": "OutOfLives", "IsActive": true, "dailyLimit": 9}]}})";

class FilmPlacesTest : public testing::Test {
protected:
    FilmPlacesTest() { Start(); }
    void Start() {
        game.Get<FilmPlacesSystem>();
        game.Configure(everywhere);
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(4);  // without a lesson
        game.Seconds(3);
        game.ShowMap();
    }
    void Play() {
        game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
        game.Play("tap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 4");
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

TEST_F(FilmPlacesTest, WhoTurnsAFilmOffMayStillBuy) {
    Play();
    NextFilmIs("closed");
    game.Play("move\nwait 2\nlose\nuntil OutOfMovesView\ntap film\nwait 3");
    EXPECT_TRUE(game.View<levelplay::OutOfMovesView>());
    EXPECT_EQ(MovesLeft(), 0);
}

TEST_F(FilmPlacesTest, WhoHasFailedFindsTheGiftOfAFilmOnTheBoard) {
    const auto hasRocket = [&] {
        const auto pieces = game.Await<levelplay::GameView>().board->Simulation().World().Entities();
        return std::ranges::any_of(pieces, [](auto* piece) { return piece->Id() == "Rocket"; });
    };
    Play();
    EXPECT_FALSE(hasRocket());
    game.Play(
        "move\nwait 2\nlose\nuntil OutOfMovesView\ntap OutOfMovesView(Clone)/panel/close\nuntil LevelStartView\n"
        "tap LevelStartView(Clone)/below/film/button\nuntil LevelStartView(Clone)/below/film/won\n"
        "tap LevelStartView(Clone)/panel/play\nwait 8");
    EXPECT_TRUE(hasRocket());
    EXPECT_EQ(game.Get<InventoryService>().GetAmount(InventoryItem::BoosterRocket), 0);
}

TEST_F(FilmPlacesTest, WhoHasNoLifeGetsOneForAFilm) {
    auto& inventory = game.Get<InventoryService>();
    game.Play("item Life -5");
    ASSERT_EQ(inventory.GetAmount(InventoryItem::Life), 0);
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Play("tap LevelStartView(Clone)/panel/play\nuntil OutOfLivesView\ntap video\nuntil GameView");
    EXPECT_EQ(inventory.GetAmount(InventoryItem::Life), 1);
}

}  // namespace
}  // namespace features::ads
