#pragma once

// How a level ended. Whoever counts levels counts from here, and from nowhere else:
//
//     // A streak: a win is one more, anything else ends it.
//     On decided{needs.results.LevelDecided, [this](const LevelResult& level) {
//         state->Tier = level.IsWon() ? state->Tier + 1 : 0;
//         state.Save();
//     }};
//
//     // Energy: the more the fewer attempts it took.
//     On decided{needs.results.LevelDecided, [this](const LevelResult& level) {
//         if (level.IsWon()) Give(level.IsHard() ? config->Hard : config->Regular, level.LevelAttemptCount);
//     }};
//
//     // What is gathered on the board, and counts only if the level is won.
//     On felled{board.TreeFelled, [this] { needs.results.Count("Acorn"); }};
//     On decided{needs.results.LevelDecided, [this](const LevelResult& level) {
//         if (level.IsWon()) state->Acorns += level.Counted("Acorn");
//         state.Save();
//     }};
//
// LevelDecided is raised once for each session, in the frame in which the level is won, or lost or left for good. Change
// your records in the handler itself: what changes in one frame is kept together or not at all, so that a game which is
// killed then, or during the show that follows, neither loses nor doubles anything. The show comes later (AroundLevel.h).
//
// Whoever closes the game in a level has left it: that is told when the next start has come to its end. A visit without a
// move has no result, unless it was won. Levels that come again after the last one count like all others; only stars and
// the player's place among the levels are not to be had there.

#include "engine/base/DateTime.h"
#include "engine/base/Event.h"
#include "engine/types/Marks.h"
#include "game/foundation/Names.h"
#include "game/levelplay/PlayRecords.h"

namespace levelplay {

using namespace foundation;

class CoinAftermath;
class CorePlayFlow;
class PlayFlowEvents;
class UncompletedLevelAttempts;

struct LevelResult {
    LevelEndState EndState = LevelEndState::Abandoned;  // or Completed, or Failed: out of moves, and no more wanted
    std::string LevelSessionId;
    std::string PlayFlowContextIdentifier;  // "Main"; "EOC" for levels that come again
    int LevelHumanNumber = 0;
    std::string LevelType, LevelDifficulty;  // "Normal", "Hard", "SuperHard"
    engine::DateTime LevelAttemptTimeStamp;  // of the first move
    int LevelAttemptCount = 1;               // with this one, since the last level that was won
    bool ConsumesNormalLives = false;
    int Coins = 0;  // that the win gives
    std::map<std::string, int> Counts;

    bool IsWon() const { return EndState == LevelEndState::Completed; }
    bool IsFirstTry() const { return IsWon() && LevelAttemptCount == 1; }
    bool IsHard() const { return LevelDifficulty == "Hard" || LevelDifficulty == "SuperHard"; }
    bool ComesAgain() const { return PlayFlowContextIdentifier == "EOC"; }
    int Counted(const std::string& what) const {
        const auto found = Counts.find(what);
        return found == Counts.end() ? 0 : found->second;
    }
};

class LevelResults {
public:
    LevelResults(PlayFlowEvents& flows, CoinAftermath& aftermath, UncompletedLevelAttempts& attempts);

    Event<const LevelResult&> LevelDecided;

    // In the level that is being played; forgotten when the next one starts.
    void Count(const std::string& what, int amount = 1) { counts[what] += amount; }
    int Counted(const std::string& what) const;

private:
    void Follow(CorePlayFlow& flow);
    void Tell(LevelEndState end, int coins = 0);

    UncompletedLevelAttempts& attempts;
    std::map<std::string, int> counts;
    On created, won, leftLastTime;
    std::vector<On> hooks;
};

}  // namespace levelplay
