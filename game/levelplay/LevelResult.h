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
//     // A level that has begun in time counts, however late it is won.
//     const BegunWhile inTime{needs.flows, [this] { return event.IsOn(); }};
//     On decided{needs.results.LevelDecided, [this](const LevelResult& level) {
//         if (level.IsWon() && event.Data() && inTime) ++event.Data()->Progress, event.Save();
//     }};
//
// LevelDecided is raised once for each session, in the frame in which the level is won, or lost or left for good. Change
// your records in the handler itself: what changes in one frame is kept together or not at all, so that a game which is
// killed then, or during the show that follows, neither loses nor doubles anything. The show comes later (AroundLevel.h).
//
// Whoever closes the game in a level has left it: that is told when the next start has come to its end. After a crash
// nobody hears of it, and it costs nothing. A visit without a move has no result, unless it was won. Levels that come again
// after the last one count like all others; only stars and the player's place among the levels are not to be had there.

#include "engine/base/DateTime.h"
#include "engine/base/Event.h"
#include "game/levelplay/PlayRecords.h"
#include "game/persistence/Saved.h"

namespace composition {
class ApplicationLifeCycleEvents;
}

namespace levelplay {

class CorePlayFlow;
class LevelAttempt;
class LevelAttempts;
class PlayFlowEvents;

inline constexpr std::string_view levelsThatComeAgain = "EOC";  // the kind of play after the last level

struct LevelResult {
    LevelEndState EndState = LevelEndState::Abandoned;  // or Completed, or Failed: out of moves, and no more wanted
    bool WasClosed = false;                             // the game was, in the middle of the level: a start tells of it
    bool WasWonSince = false;                           // and he has won it meanwhile, on his other phone
    int Coins = 0;                                      // that the win gives
    KEY("levelSessionId") std::string LevelSessionId;
    KEY("playFlowContextIdentifier") std::string PlayFlowContextIdentifier;  // "Main" …
    KEY("levelHumanNumber") int LevelHumanNumber = 0;
    KEY("levelType") std::string LevelType;
    KEY("levelDifficulty") std::string LevelDifficulty;  // "Normal", "Hard", "SuperHard"
    KEY("consumesNormalLives") bool ConsumesNormalLives = false;
    KEY("levelAttemptTimeStamp") engine::DateTime LevelAttemptTimeStamp;  // of the first move
    KEY("levelAttemptCount") int LevelAttemptCount = 0;  // with this one, since the last level that was won
    KEY("counts") std::map<std::string, int> Counts;

    bool IsWon() const { return EndState == LevelEndState::Completed; }
    bool IsFirstTry() const { return IsWon() && LevelAttemptCount == 1; }
    bool IsHard() const { return LevelDifficulty == "Hard" || LevelDifficulty == "SuperHard"; }
    bool ComesAgain() const { return PlayFlowContextIdentifier == levelsThatComeAgain; }
    int Counted(const std::string& what) const {
        const auto found = Counts.find(what);
        return found == Counts.end() ? 0 : found->second;
    }
};

// Of the level that is being played, from its first move on. If it is still open at the next start, the game was closed.
struct UncompletedLevelAttemptData : LevelResult {
    // False in a fresh record, also where the old one was tampered with.
    KEY("isInitialized") bool IsInitialized = false;
    KEY("levelAttemptEnded") bool LevelAttemptEnded = false;
};

class LevelResults {
public:
    LevelResults(ILocalStorage& storage, PlayFlowEvents& flows, composition::ApplicationLifeCycleEvents& life,
                 LevelAttempts& attempts);

    Event<const LevelResult&> LevelDecided;
    // Of the level that is played, or comes next: 1 is the first. An attempt begins with its first move, and those on the
    // player's other phones count.
    int CurrentAttempt() const;

    // On the board that is being played; forgotten with it.
    void Count(const std::string& what, int amount = 1);
    int Counted(const std::string& what) const { return open.Counted(what); }

    // What the game itself gives or takes, when all others have heard of it: they still see the player where he was.
    std::function<void(const LevelResult&)> Settle;
    void LevelWon(int coins);  // the board says so, in the frame in which nothing can change it any more
    std::function<bool()> DidCrashInLastSession;  // then nobody is to blame; by default the phone knows

private:
    void Follow(CorePlayFlow& flow);
    void Open();
    void Decide(LevelEndState end, int coins = 0);
    void CheckLastRun();
    void Forgive();  // an attempt that we broke off: it ends without a word
    void Save() { persisted.Save(open); }

    LevelAttempts& attempts;
    const persistence::DeviceRecord<UncompletedLevelAttemptData> persisted;
    UncompletedLevelAttemptData open;
    const LevelAttempt* attempt = nullptr;  // that is being played, and not decided yet
    On created, booted, moved;
    std::vector<On> flowSubscriptions;
};
using UncompletedLevelAttempts = LevelResults;

// Wins in a row on two phones. What was lost on one of them stays lost.
int MergedRow(int here, int there, const int* last);

// What held when the level began that is being played, or was last.
class BegunWhile {
public:
    BegunWhile(PlayFlowEvents& flows, std::function<bool()> condition);
    operator bool() const { return held; }

private:
    bool held = true;
    On created, started;
};

}  // namespace levelplay
