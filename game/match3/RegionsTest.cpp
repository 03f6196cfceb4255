#include "game/match3/Regions.h"

#include "game/match3/LevelSimulation.h"

namespace match3 {

TEST(RegionsTest, ABoardWithoutThemIsOpenEverywhere) {
    const auto pieces = EntityTemplateDatabase::FromFolder("assets/resources");
    const auto level = Level::FromJson(
        R"({"goals": [{"piece": "Milk", "count": 2}], "colors": ["Red", "Blue"], "legend": {"M": "Milk"},
            "board": ["Mrrb", "brbb"]})");
    LevelSimulation simulation(pieces);
    simulation.LoadLevel(*level, 1);
    auto& regions = simulation.System<RegionSystem>();
    EXPECT_TRUE(regions.IsInActiveRegion({40, -3}));
    EXPECT_EQ(regions.CountGoalItems({"Milk"}), 0) << "there is no region to count in";
    EXPECT_FALSE(regions.IsASpawnType({"Milk"}));
    EXPECT_TRUE(regions.IsASpawnType(level->SpawnTypes().front().Type));
    EXPECT_TRUE(regions.IsASpawnType({"Cookie"})) << "a goal of any colour";

    const Region pond{.bottomLeft = {1, 1}, .topRight = {3, 2}};
    for (auto& [at, isIn] : std::vector<std::pair<Point, bool>>{
             {{1, 1}, true}, {{3, 2}, true}, {{0, 1}, false}, {{3, 3}, false}, {{4, 2}, false}})
        EXPECT_EQ(RegionSystem::IsInRegion(at, pond), isIn) << at.x << at.y;
}

}  // namespace match3
