/*
 * Decides whether a level attempt gets biased rockets: the A/B test settles whether the player is
 * a candidate, and each new flow then compares its level with the last one recorded on the device.
 */
#include "game/levelplay/spare/FirstAttemptRockets.h"

#include "game/foundation/Logging.h"
#include "game/foundation/Texts.h"
#include "game/levelplay/MainLevels.h"

namespace levelplay {

FirstAttemptRockets::FirstAttemptRockets(liveops::AbTests& tests, PlayFlowEvents& flows,
                                         const MainLevelsManager& levels, ILocalStorage& storage)
    : levels(levels),
      record(storage, "FirstAttemptBiasedRockets", "LastAttemptedLevel"),
      test(tests, liveops::FirstAttemptBiasedRockets(), [this](bool isInGroup) { Decide(isInGroup); }),
      created(flows.PlayFlowCreated, [this](CorePlayFlow& flow) { Follow(flow); }) {}

void FirstAttemptRockets::Decide(bool isInGroup) {
    const int levelsAhead = levels.NumberOfAvailableLevels() - levels.CurrentLevel();
    const auto wanted = test.Parameters<liveops::FirstAttemptBiasedRocketsAbTestMetadata>();
    isCandidate = isInGroup && wanted && levelsAhead >= wanted->MinimumLevelsBeforeEndOfContent;
    // A late test result can only take the bias away; it comes back no sooner than the next flow.
    areBiased = areBiased && isCandidate;
    Log::Debug("AbTests", "[FirstAttemptBiasedRockets] Is in A/B test group: {}", TrueOrFalse(isCandidate));
}

void FirstAttemptRockets::Follow(CorePlayFlow& flow) {
    const int number = flow.LevelProxy.HumanNumber();
    // With 11 recorded, level 12 is biased; once 12 has ended, 12 < 12 fails, also after a
    // restart.
    areBiased = isCandidate && record.Load().LastAttemptedLevel < number;
    ended = flow.LevelEndedHook.Register([this, number](LevelAttempt&) -> Routine<> {
        // Won or lost, the attempt counts.
        record.Save({number});
        areBiased = false;
        return {};
    });
}

}  // namespace levelplay
