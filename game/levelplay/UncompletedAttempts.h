#pragma once

// Who closes the game in the middle of a level has neither escaped a loss nor lost a win. From an attempt's first move to
// its end a signed record lies on the device; if it is still open at the next start, features are told once, and charge
// what a failure would have cost. A level that is won is noted there with its coins until the player has been given all,
// so that a game closed during the show gives it at the next start.

#include "engine/base/DateTime.h"
#include "game/composition/LifeCycle.h"
#include "game/levelplay/PlayFlow.h"
#include "game/persistence/Saved.h"

namespace levelplay {

struct UncompletedLevelAttempt {
    KEY("isInitialized") bool IsInitialized =
        false;  // false in a fresh record, also where the old one was tampered with
    KEY("levelAttemptEnded") bool LevelAttemptEnded = false;
    KEY("consumesNormalLives") bool ConsumesNormalLives = false;
    KEY("levelSessionId") std::string LevelSessionId;
    KEY("levelHumanNumber") int LevelHumanNumber = 0;
    KEY("levelAttemptTimeStamp") engine::DateTime LevelAttemptTimeStamp;  // of the first move
    KEY("levelAttemptCount") int LevelAttemptCount = 0;  // with a move, since the last level that was won
    KEY("levelType") std::string LevelType;
    KEY("levelDifficulty") std::string LevelDifficulty;
    KEY("playFlowContextIdentifier") std::string PlayFlowContextIdentifier;
    KEY("isWon") bool IsWon = false;  // and what that gives is still owed
    KEY("coinsWon") int CoinsWon = 0;
};

class UncompletedLevelAttempts {
public:
    UncompletedLevelAttempts(ILocalStorage& storage, PlayFlowEvents& playFlowEvents,
                             composition::ApplicationLifeCycleEvents& life);

    Event<const UncompletedLevelAttempt&> UncompletedAttemptFound;  // when the start has come to its end
    Event<const UncompletedLevelAttempt&> OwedWinFound;             // then too, and where a won level's flow breaks off
    Event<int> LevelAttemptEnded;                                   // the count, with this one
    std::function<bool()> DidCrashInLastSession;  // then nobody is to blame; by default the phone knows
    const UncompletedLevelAttempt& Data() const { return data; }

    void NoteWin(int coins);  // in the frame in which the level is won
    void WinWasGiven();       // in the frame in which the player has got it

private:
    void Follow(CorePlayFlow& flow);
    void Open();
    void End(bool completed);
    void CheckLastRun();
    void GiveOwedWin();
    void Save() { persisted.Save(data); }

    const persistence::DeviceRecord<UncompletedLevelAttempt> persisted;
    UncompletedLevelAttempt data;
    const LevelAttempt* attempt = nullptr;  // that is being played
    On flowCreated, booted, moved;
    std::vector<On> flowSubscriptions;
};

}  // namespace levelplay
