#include "game/match3/spare/TestScenario.h"

namespace match3 {
namespace {

TEST(LevelTestScenario, TellsTheBoardThatCameOfIt) {
    static const auto pieces = EntityTemplateDatabase::FromFolder("assets/resources");
    LevelTestScenario scenario;
    scenario.initialState = {"gb vv", "rr"};
    scenario.finalState = {"__ vv", "gb"};
    scenario.inputs = {{0, 0}};
    EXPECT_EQ(scenario.Play(pieces), "");
    scenario.useGravity = false;
    EXPECT_NE(scenario.Play(pieces), "") << "nothing falls";
}

}  // namespace
}  // namespace match3
