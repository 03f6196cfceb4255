/*
 * Checks how a session reckons its moves, points and state, each time on the first level of Main.
 * Reset comes before the checks in every test, since it sets the starting moves and the seed and
 * clears the extra moves.
 */
#include "game/levelplay/LevelSession.h"
#include "game/match3/Level.h"

namespace levelplay {
namespace {

TEST(LevelSession, MovesToStartWith) {
    const LevelProxy level("Main", 0);
    const int own = level.GetLevelAsset()->Moves;
    const auto hard = [](auto&) { return std::optional(15); };
    const auto notHard = [](auto&) { return std::optional<int>(); };
    const auto fewer = [](auto&) { return -3; };
    const auto none = [](auto&) { return -100; };
    // Own moves stay where the hard-level rule gives nothing; otherwise its 15 replaces them. The
    // adjustment comes on top, 15 - 3 = 12, and the minimum is applied last, lifting 12 to 25.
    // Without a minimum, or with one of 0, one move still remains.
    for (auto& [rules, moves] : std::vector<std::pair<StartingMovesRules, int>>{
             {{}, own},
             {{.HardLevel = notHard, .Adjustment = fewer}, own - 3},
             {{.HardLevel = hard, .Adjustment = fewer}, 12},
             {{.HardLevel = hard, .Adjustment = fewer, .Minimum = [] { return 25; }}, 25},
             {{.Adjustment = none}, 1},
             {{.Adjustment = none, .Minimum = [] { return 0; }}, 1},
         }) {
        LevelSession session(level, rules);
        session.Reset(5);
        EXPECT_EQ(session.MovesLeft, moves);
        EXPECT_EQ(session.LevelSeed, 5);
    }
}

TEST(LevelSession, ExtraMovesAreCountedBySource) {
    LevelSession session(LevelProxy("Main", 0));
    // A negative seed isn't kept: the session must end up with one of zero or more.
    session.Reset(-1);
    EXPECT_GE(session.LevelSeed, 0);
    session.AddExtraMoves(5, ExtraMovesSource::Continue);
    session.AddExtraMoves(5, ExtraMovesSource::Continue);
    session.UseMove();
    EXPECT_EQ(session.GetExtraMovesAddedBySource("Continue"), 10);
    EXPECT_EQ(session.GetExtraMovesAddedBySource("GamePiece"), 0);
    // Twice 5 moves added and one used leave 9 above the start, while the count by source stays at
    // 10.
    EXPECT_EQ(session.MovesLeft, session.GetStartingMovesAvailable() + 9);
    session.Reset(1);
    EXPECT_EQ(session.GetExtraMovesAddedBySource("Continue"), 0);
}

TEST(LevelSession, PointsAndStateAreTold) {
    LevelSession session(LevelProxy("Main", 0));
    session.Reset(1);
    std::vector<int> points;
    On added{session.PointsAdded, [&](int value) { points.push_back(value); }};
    On changed{session.StateChanged, [&](LevelSession& told) { EXPECT_EQ(told.State(), SessionState::GoalReached); }};
    for (int value : {20, 0, 5}) session.AddPoints(value);
    session.SetState(SessionState::GoalReached);
    // Adding 0 points raises no event.
    EXPECT_EQ(points, (std::vector{20, 5}));
    EXPECT_EQ(session.Points, 25);
    EXPECT_GT(session.TotalGoalAmount(), 0);
}

}  // namespace
}  // namespace levelplay
