#pragma once

// For the experiment FirstAttemptBiasedRockets: whether rockets on the board are to be drawn in its way now. That is on the
// first attempt at each level beyond all that the player has tried. No board asks for it yet.

#include "game/levelplay/PlayFlow.h"
#include "game/liveops/spare/MoreExperiments.h"

namespace levelplay {

class MainLevelsManager;

struct FirstAttemptRocketsRecord {
    KEY("LastAttemptedLevel") int LastAttemptedLevel = -1;
};

class FirstAttemptRockets {
public:
    FirstAttemptRockets(liveops::AbTests& tests, PlayFlowEvents& flows, const MainLevelsManager& levels,
                        ILocalStorage& storage);
    bool AreBiased() const { return areBiased; }

private:
    void Decide(bool isInGroup);
    void Follow(CorePlayFlow& flow);

    const MainLevelsManager& levels;
    const persistence::DeviceRecord<FirstAttemptRocketsRecord> record;
    bool isCandidate = false, areBiased = false;
    liveops::AbTest test;
    On created, ended;
};

}  // namespace levelplay
