/*
 * Plays two levels in three attempts and notes at each start whether the rockets are biased. The
 * test group is answered and refreshed first, and the listeners are in place before the flow
 * starts, so that the first attempt is noted too.
 */
#include "game/backend/BackendTestTypes.h"
#include "game/backend/LiveContent.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/levelplay/LevelFlows.h"
#include "game/levelplay/MainLevels.h"
#include "game/levelplay/spare/FirstAttemptRockets.h"

namespace levelplay {

TEST(FirstAttemptRocketsTest, OnlyTheFirstAttemptAtANewLevelHasThem) {
    features::TestGame game;
    auto& tests = game.Get<liveops::AbTests>();
    auto& flows = game.Get<PlayFlowEvents>();
    const std::string hash = liveops::AbTest(tests, liveops::FirstAttemptBiasedRockets()).TypeId();
    const FirstAttemptRockets rockets(tests, flows, game.Get<MainLevelsManager>(), game.storage);
    game.ReachLevel("039");  // without a lesson
    game.Frames(3);
    const backend::AbTestGroupDTO group{.Id = "a", .Config = Json::Object{{"MinimumLevelsBeforeEndOfContent", 5}}};
    const backend::AbTestDTO test{.Id = "t1", .DefinitionHash = hash, .Group = group};
    game.backend.Answer(backend::AbTestsGet, {std::vector{test}});
    Fiber refresh(tests.Refresh());
    game.Frames(5);

    std::string played;
    // The inner subscription is kept in a variable outside the callback, so it outlasts the call
    // that registers it.
    On started, created(flows.PlayFlowCreated, [&](CorePlayFlow& flow) {
        started = flow.LevelStartedHook.Register([&](LevelAttempt&) -> Routine<> {
            played += rockets.AreBiased() ? "biased " : "usual ";
            return {};
        });
    });
    game.Get<LevelFlows>().StartNextLevelFlow();
    game.Play(
        "tap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 2\n"
        "tap pause\ntap LevelPauseView(Clone)/panel/leave\ngone GameView");
    game.WinLevel();
    game.WinLevel();
    // Level 039 is left once, so its second attempt is usual; winning that one leads to a new
    // level, whose first attempt is biased again.
    EXPECT_EQ(played, "biased usual biased ");
}

}  // namespace levelplay
