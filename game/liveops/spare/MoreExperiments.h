#pragma once

// Experiments that nobody is in: one is decided, the others were thought of and never begun. Nothing registers them, and nobody
// asks what they would switch. Whoever begins one makes an AbTest of its definition.

#include "game/foundation/Logging.h"
#include "game/foundation/Texts.h"
#include "game/liveops/AbTests.h"

namespace liveops {

// Since then everybody has them.
inline AbTest::Definition LoadingScreens() {
    return {.name = "AnimatedLoadingScreens",
            .conversion = "Use new animated loading screens instead of fade to black transitions."};
}

// Rockets on the first attempt at a level, by numbers that never reach their end.
struct FirstAttemptBiasedRocketsAbTestMetadata {
    KEY("MinimumLevelsBeforeEndOfContent") int MinimumLevelsBeforeEndOfContent = 0;  // who has fewer left takes no part
};
inline AbTest::Definition FirstAttemptBiasedRockets() {
    return {.name = "FirstAttemptBiasedRockets",
            .parameters = DescribeParameters(TypeOf<FirstAttemptBiasedRocketsAbTestMetadata>),
            .conversion =
                "Unbiased RNG method random.Range vs. the biased one which never results in value "
                "(maxExclusive - 1). Tested just for rockets on first attempt."};
}

// Levels with one character alone.
inline AbTest::Definition OnlyOdrinLevels() {
    return {.name = "OnlyOdrin-WF-Levels", .version = 2, .conversion = "Play WF levels with the Only Odrin behaviour."};
}
inline AbTest::Definition OnlyOdrinCharacter() {
    return {.name = "OnlyOdrin-Forced-Character", .conversion = "Forced Character Test."};
}
class OnlyOdrinAbTestManager {
public:
    explicit OnlyOdrinAbTestManager(AbTests& tests)
        : levels(tests, OnlyOdrinLevels(), [this](bool isIn) { Tell("OnlyOdrinAbTest", "WF Levels", levels, isIn); }),
          character(tests, OnlyOdrinCharacter(), [this](bool isIn) {
              Tell("OnlyOdrinForcedCharacterAbTest", "Forced Character", character, isIn);
          }) {
        hasBegun = true;
    }
    bool IsWFLevelsTestActive() const { return levels.IsInGroup(); }
    bool IsForcedCharacterTestActive() const { return character.IsInGroup(); }
    bool IsAnyTestActive() const { return IsWFLevelsTestActive() || IsForcedCharacterTestActive(); }

private:
    void Tell(const char* experiment, const char* name, const AbTest& test, bool isIn) const {
        if (hasBegun && isIn) Log::Debug("AbTests", "{}.TestReceived()", experiment);
        Log::Debug("AbTests", "[OnlyOdrin AbTest: {}] --> IsTestActive: {}, isControl: {}", name,
                   TrueOrFalse(test.IsActive()), TrueOrFalse(test.IsActive() && !isIn));
    }
    bool hasBegun = false;  // what comes from now on is new to the player
    AbTest levels, character;
};

}  // namespace liveops
