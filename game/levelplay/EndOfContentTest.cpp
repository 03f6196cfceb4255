#include "game/levelplay/EndOfContent.h"

#include "game/analytics/Analytics.h"
#include "game/economy/Inventory.h"
#include "game/economy/VisualInventory.h"
#include "game/feature/testing/TestGame.h"
#include "game/levelplay/GameBoard.h"
#include "game/levelplay/MovesAdjustment.h"
#include "game/levelplay/StartView.h"
#include "game/persistence/UserSettings.h"
#include "game/ui/Label.h"

namespace levelplay {
namespace {

class EndOfContentTest : public testing::Test {
protected:
    EndOfContentTest() {
        game.Get<EndOfContentLevelsSystem>();
        game.Frames(1);
        levels = game.Get<MainLevelsManager>().NumberOfAvailableLevels();
        game.Get<MainLevelsManager>().SetCurrentLevel(levels);
    }
    EndOfContentLevelsLevelSelector& Selector() { return game.Get<EndOfContentLevelsSystem>().selector; }
    void Configure(int fromTheEnd, int toChooseFrom) {
        game.Configure(fmt::format(
            R"({{"EndOfContentLevels": {{"NumberOfLevelsFromTheEnd": {}, "NumberOfLevelsToChoseFrom": {}}}}})",
            fromTheEnd, toChooseFrom));
    }

    features::TestGame game;
    int levels = 0;
};

TEST_F(EndOfContentTest, WhoeverReleasesLessThanNoLevelReleasesNone) {
    game.Configure(R"({"LevelReleaseConfig": {"ucv": true, "mahln": -1}})");
    EXPECT_EQ(game.Get<MainLevelsManager>().NumberOfAvailableLevels(), 0);
    EXPECT_TRUE(Selector().GetLevelProxy().IsValid());
}

TEST_F(EndOfContentTest, AnyChoiceOfLevelsGoesOnForEver) {
    for (auto [fromTheEnd, toChooseFrom] : {std::pair(200, 500), {0, 0}, {5, 20}, {5, 1}, {0, 2}, {levels, 9}}) {
        Configure(fromTheEnd, toChooseFrom);
        const bool hasWindow = toChooseFrom > 0 && fromTheEnd < levels;
        for (int played = 0; played < 60; ++played) {
            const LevelProxy level = Selector().GetLevelProxy();
            ASSERT_TRUE(level.IsValid()) << fromTheEnd << ", " << toChooseFrom;
            EXPECT_EQ(Selector().GetLevelProxy(), level) << "whoever fails plays the same one again";
            if (hasWindow) {
                EXPECT_LT(level.Index(), levels - fromTheEnd);
            }
            Selector().LevelWon(level);
        }
    }
}

TEST_F(EndOfContentTest, AHardLevelEndsASequence) {
    constexpr int fromTheEnd = 5, toChooseFrom = 75;
    Configure(fromTheEnd, toChooseFrom);
    const int first = levels - fromTheEnd - toChooseFrom;
    int sequences = 0;
    std::vector<int> starts;
    for (int played = 0; played < 60; ++played) {
        const LevelProxy level = Selector().GetLevelProxy();
        if (Selector().State().NumberOfSequencesPlayed != sequences) {
            ++sequences;
            for (size_t before = 0; before < std::min<size_t>(starts.size(), 2); ++before)
                EXPECT_NE(starts[starts.size() - 1 - before], level.Index());
            starts.push_back(level.Index());
        }
        const auto& state = Selector().State();  // which events tell beside the level
        const int way = state.LevelSequenceStartIndex - first + state.ProgressionInSequence;
        EXPECT_EQ(first + way % toChooseFrom, level.Index());
        const bool ends = level.Difficulty() == match3::LevelDifficulty::Hard;
        Selector().LevelWon(level);
        EXPECT_EQ(Selector().State().NeedsNewLevelSequence, ends);
    }
    EXPECT_GE(sequences, 4);
}

TEST_F(EndOfContentTest, WhoPlaysOnForDaysMeetsOtherLevelsAndNoneForBeginners) {
    std::set<int> met;
    for (int won = 0; won < 30; ++won) {
        const LevelProxy level = Selector().GetLevelProxy();
        EXPECT_GT(level.HumanNumber(), 20);
        met.insert(level.Index());
        Selector().LevelWon(level);
    }
    EXPECT_GE(met.size(), 25u) << "another part of the levels brings more: see EndOfContentLevels.json";
}

TEST(EndOfContentRecord, WhoeverIsFurtherGoesOn) {
    const EndOfContentLevelsPersistableState there{.NeedsNewLevelSequence = false,
                                                   .NumberOfSequencesPlayed = 5,
                                                   .ProgressionInSequence = 3,
                                                   .LevelSequenceStartIndex = 20};
    const auto startAfterMeeting = [&](bool needsNew, int sequences, int progression) {
        EndOfContentLevelsPersistableState here{needsNew, sequences, progression, 10};
        here.MergeFromOther(there, &there);
        return here.LevelSequenceStartIndex;
    };
    EXPECT_EQ(startAfterMeeting(true, 0, 0), 20) << "a new phone";
    EXPECT_EQ(startAfterMeeting(false, 5, 2), 20);
    EXPECT_EQ(startAfterMeeting(false, 5, 4), 10) << "he would play again what he has just won";
    EXPECT_EQ(startAfterMeeting(true, 5, 0), 10) << "the last one of its sequence";
    EXPECT_EQ(startAfterMeeting(true, 4, 0), 20);
}

TEST_F(EndOfContentTest, TheLastStarArrivesBeforeThePlayerHearsThatItWasTheLast) {
    game.Get<MainLevelsManager>().SetCurrentLevel(levels - 1);
    game.ShowMap();
    game.Get<LevelFlows>().StartNextLevelFlow();
    game.Await<LevelStartView>().PlayButtonClicked.Raise();
    game.Await<GameView>();
    int landed = 0;
    On lands{game.Get<economy::VisualInventory>().ItemLanded, [&](const std::string& id) { landed += id == "star"; }};
    game.Play("wait 3\nwin\nuntil LevelCompletedView\nwait 1\ntap LevelCompletedView(Clone)/touch");
    game.Play("until AllLevelsCompletedView");
    EXPECT_EQ(landed, 1);
}

TEST_F(EndOfContentTest, ThePlayButtonTellsOfItOnceAndThenPlaysWithoutStars) {
    auto& flows = game.Get<LevelFlows>();
    flows.StartNextLevelFlow();
    game.Frames(60);
    ASSERT_TRUE(flows.IsPlaying());
    EXPECT_FALSE(game.View<LevelStartView>());
    game.Play("tap ok");
    game.Frames(60);
    EXPECT_FALSE(flows.IsPlaying());

    flows.StartNextLevelFlow();
    game.Frames(60);
    auto& start = game.Await<LevelStartView>();
    EXPECT_TRUE(start.levelName->text.starts_with("Again: ")) << start.levelName->text;
    start.PlayButtonClicked.Raise();
    auto& screen = game.Await<GameView>();
    for (int frame = 0; frame < 1200 && !screen.IsPauseButtonVisible(); ++frame) game.Frames(1);
    EXPECT_FALSE(screen.board->levelNoLabel->GetObject().IsActive()) << "it has no place of its own";
    const int stars = game.Get<economy::InventoryService>().GetAmount("star");
    screen.board->CheatComplete();
    game.Await<LevelCompletedView>().Clicked.Raise();
    game.Seconds(3);
    EXPECT_EQ(game.Get<economy::InventoryService>().GetAmount("star"), stars);
    EXPECT_EQ(game.Get<MainLevelsManager>().CurrentLevel(), levels);
    EXPECT_EQ((*game.Get<analytics::Analytics>().Last("endOfContentLevelCompleted"))["LevelContext"].Text(),
              "completed");

    // A newer version of the game tells of it again only if it had levels to play.
    auto& system = game.Get<EndOfContentLevelsSystem>();
    const auto isTold = [&system] {
        system.seen.Save({.LastRevisionSeen = -1});
        system.MakeNextFlow();
        return system.seen.Load().LastRevisionSeen != -1;
    };
    EXPECT_FALSE(isTold());
    game.Get<MainLevelsManager>().SetCurrentLevel(levels - 1);
    game.Get<MainLevelsManager>().SetCurrentLevel(levels);
    EXPECT_TRUE(isTold());
    system.Conditions.push_back([] { return false; });
    EXPECT_FALSE(isTold()) << "another feature has a say in it";
    system.Conditions.clear();

    game.Get<persistence::UserSettings>().ReplaceByCloud({.UserId = "bob"});
    game.Get<MainLevelsManager>().SetCurrentLevel(levels - 1);
    game.Get<MainLevelsManager>().SetCurrentLevel(levels);
    flows.StartNextLevelFlow();
    game.Frames(60);
    EXPECT_TRUE(flows.IsPlaying());
    EXPECT_FALSE(game.View<LevelStartView>()) << "who plays next on this phone is told, too";
}

// ---- Moves to start with ----

class MovesAdjustmentTest : public testing::Test {
protected:
    MovesAdjustmentTest() {
        game.Get<MovesAdjustmentSystem>();
        game.Frames(1);
    }
    int Total(int humanNumber) { return game.Get<MovesAdjustment>().Total({"Main", humanNumber - 1}); }
    features::TestGame game;
};

TEST_F(MovesAdjustmentTest, ALevelKeepsWhatItHasGot) {
    EXPECT_EQ(Total(7), 0);
    game.Configure(R"({"MovesAdjustmentForMainLevels": {"e": true, "l": [
        {"ln": 7, "ma": 9, "t": "Winter"}, {"ln": 7, "ma": -3}, {"ln": 8, "ma": -3, "mma": 2}, {"ln": 9, "ma": 0}]}})");
    EXPECT_EQ(Total(7), -3);
    game.Configure(R"({"MovesAdjustmentForMainLevels": {"e": true, "l": [{"ln": 7, "ma": 5}, {"ln": 8, "ma": 2}]}})");
    EXPECT_EQ(Total(7), -3);
    EXPECT_EQ(Total(8), 2);
    EXPECT_EQ(Total(9), 0);
    EXPECT_EQ(Total(7), 5) << "another level has been adjusted since";
}

TEST_F(MovesAdjustmentTest, WhoHasASayIsNamedAlsoIfHeAddsNone) {
    auto& levels = game.Get<MainLevelsManager>();
    levels.SetCurrentLevel(levels.NumberOfAvailableLevels());
    const auto named = [this] { return game.Get<MovesAdjustment>().Calculate({"Main", 50}); };
    EXPECT_TRUE(named().empty());
    game.Configure(R"({"MovesAdjustmentForEndOfContent": {"Enabled": true}})");
    EXPECT_EQ(named(), (std::vector{std::pair(std::string("eoc"), 0)}));
}

TEST_F(MovesAdjustmentTest, ALostRowOfWinsCountsOnAtTheLevelThatEndedIt) {
    auto& wins = game.Get<ConsecutiveWinsCounter>();
    for (int level : {38, 39, 40}) wins.LevelEnded(level, true, false);
    wins.LevelEnded(41, false, false);
    EXPECT_EQ(wins.GetConsecutiveWins(41), 3);
    EXPECT_EQ(wins.GetConsecutiveWins(42), 0);
    wins.LevelEnded(41, false, false);
    EXPECT_EQ(wins.GetConsecutiveWins(41), 3);
    wins.LevelEnded(41, true, false);
    EXPECT_EQ(wins.GetConsecutiveWins(42), 0);
    wins.LevelEnded(42, true, true);
    EXPECT_EQ(wins.GetConsecutiveWins(43), 1);
    game.Configure(R"({"MovesAdjustmentConsecutiveWinsCounter": {"streakShouldNotIncreaseIfBoughtContinue": true}})");
    wins.LevelEnded(43, true, true);
    EXPECT_EQ(wins.GetConsecutiveWins(44), 1);
    wins.LevelEnded(44, false, false);
    game.Frames(1);
    game.Kill();
    EXPECT_EQ(game.Get<ConsecutiveWinsCounter>().GetConsecutiveWins(44), 1) << "also when the game is opened again";
}

TEST(ConsecutiveWins, ARowThatIsLostOnOnePhoneStaysLost) {
    for (auto [here, there, wins] : {std::tuple(0, 3, 0), {3, 0, 0}, {4, 3, 4}, {3, 4, 4}, {4, 5, 5}}) {
        ConsecutiveWinsProgress merged{here, {}};
        const ConsecutiveWinsProgress last{3, {}};
        merged.MergeFromOther({there, {}}, &last);
        EXPECT_EQ(merged.ConsecutiveWins, wins) << here << ", " << there;
    }
}

TEST(ConsecutiveWins, TheHighestThresholdCounts) {
    using Config = ConsecutiveWinsConfig;
    const Config config{.IsEnabled = true,
                        .DifficultyMovesAdjustments = {
                            {{{"Hard"}, {"SuperHard"}},
                             {{.FromConsecutiveWins = 0, .Moves = 2}, {.FromConsecutiveWins = 5, .Moves = -3}}}}};
    EXPECT_EQ(config.GetMovesToAddAtConsecutiveWins(4, "Hard", 25), 2);
    EXPECT_EQ(config.GetMovesToAddAtConsecutiveWins(9, "SuperHard", 25), -3);
    EXPECT_EQ(config.GetMovesToAddAtConsecutiveWins(9, "Normal", 25), 0);

    using enum MovesPercentageRounding;
    for (auto [moves, rounding, taken] : {std::tuple(25, Round, -12),
                                          {25, Floor, -12},
                                          {25, Ceil, -13},
                                          {27, Round, -14},
                                          {27, Floor, -13},
                                          {27, Ceil, -14}})
        EXPECT_EQ((Config::MovesAdjustment{.UseMovesPercentage = true, .MovesPercentage = 50, .Rounding = rounding})
                      .GetMoves(moves),
                  taken);
}

}  // namespace
}  // namespace levelplay
