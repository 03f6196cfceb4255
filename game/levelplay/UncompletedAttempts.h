#pragma once

// Ending the program must not spare a player what losing costs. From the first move of an attempt to its end the device
// remembers it; if it is still remembered at the next start, that is told here, and each feature takes its due.

#include "engine/base/DateTime.h"
#include "game/composition/LifeCycle.h"
#include "game/levelplay/PlayFlow.h"
#include "game/persistence/UserSettings.h"

namespace levelplay {

struct UncompletedLevelAttempt {
    KEY("isInitialized") bool IsInitialized = false;
    KEY("levelAttemptEnded") bool LevelAttemptEnded = false;
    KEY("consumesNormalLives") bool ConsumesNormalLives = false;
    KEY("levelSessionId") std::string LevelSessionId;
    KEY("levelHumanNumber") int LevelHumanNumber = 0;
    KEY("levelAttemptTimeStamp") engine::DateTime LevelAttemptTimeStamp;  // of its first move
    KEY("levelAttemptCount") int LevelAttemptCount = 0;                   // since the last win
    KEY("levelType") std::string LevelType;
    KEY("levelDifficulty") std::string LevelDifficulty;
    KEY("playFlowContextIdentifier") std::string PlayFlowContextIdentifier;
};

class UncompletedLevelAttempts {
public:
    UncompletedLevelAttempts(ILocalStorage& storage, PlayFlowEvents& events,
                             composition::ApplicationLifeCycleEvents& life);

    Event<const UncompletedLevelAttempt&> UncompletedAttemptFound;       // once the game has started
    Event<int> LevelAttemptEnded;                                        // attempts since the last win
    std::function<bool()> DidCrashInLastSession = [] { return false; };  // then nobody is to blame

    const UncompletedLevelAttempt& Data() const { return data; }

private:
    void Begin(const LevelAttempt& attempt);
    void End(bool completed);

    const persistence::DeviceRecord<UncompletedLevelAttempt> stored;
    UncompletedLevelAttempt data;
    bool hasMoved = false;
    On created, started, ended, moved, booted;
};
using IUncompletedLevelAttempts = UncompletedLevelAttempts;

}  // namespace levelplay
