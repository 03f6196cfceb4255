#include "game/match3/Pieces.h"
#include "game/match3/spare/LevelEditor.h"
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

TEST(LevelEditorSettings, TheEditorsPiecesTakeThePlaceOfTheGames) {
    LevelEditorSettings settings;
    settings.substituteTemplates = {{"Box", R"({"Health": {"Hitpoints": 3}})"}, {"Box", "{}"}};
    const auto pieces = settings.PieceDatabase(EntityTemplateDatabase::FromFolder("assets/resources"));
    EXPECT_EQ(pieces.FindTemplate("Box")->GetLogicComponent<Health>()->Hitpoints(), 3);
    EXPECT_TRUE(pieces.FindTemplate("Cookie"));

    struct Fill : KeyActionCustomization {
        std::string GetActionName() const override { return "Fill"; }
    } first, second;
    LevelEditorKeys keys;
    keys.keyActionCustomizations = {nullptr, &first, &second};
    EXPECT_EQ(keys.GetKeyActionCustomization("Fill"), &first);
    EXPECT_FALSE(keys.GetKeyActionCustomization("Paint"));
}

}  // namespace
}  // namespace match3
