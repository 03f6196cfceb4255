#include "engine/base/Durations.h"
#include "game/backend/LiveContent.h"
#include "game/economy/Inventory.h"
#include "game/feature/AcornsTestTypes.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/levelplay/LevelFlows.h"
#include "game/levelplay/MainLevels.h"

namespace features::test_acorns {

class AcornsTest : public testing::Test {
protected:
    AcornsTest() { Begin(); }
    void Begin() {
        game.Get<Acorns>();
        game.Schedule({{.Id = "a1", .Type = "acorns", .EndAt = end, .Meta = Json::Parse(R"({"steps": [
            {"acorns": 1, "items": [{"Type": "BoosterRocket", "Amount": 1}]},
            {"acorns": 2, "items": [{"Type": "BoosterRocket", "Amount": 1}]},
            {"acorns": 3, "items": [{"Type": "BoosterRocket", "Amount": 5}]}]})")}});
        game.ShowMap();
    }
    int Rockets() { return game.Get<InventoryService>().GetAmount("BoosterRocket"); }
    int Wins() { return game.Get<levelplay::MainLevelsManager>().CurrentLevel() - firstLevel; }

    TestGame game;
    const int64_t end = game.Now() + oneDay;
    const int firstLevel = game.Get<levelplay::MainLevelsManager>().CurrentLevel();
};

TEST_F(AcornsTest, EachStepIsPaidOnce) {
    for (int rockets : {1, 2, 7, 7}) {
        game.WinLevel();
        EXPECT_EQ(Rockets(), rockets);
    }
}

// At every state in which the disk was from the win to the map.
TEST_F(AcornsTest, AKillAtAWinLosesAndDoublesNothing) {
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Play("until LevelStartView\ntap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 2\nwin");
    std::vector<std::map<std::string, std::string>> saved;
    for (int frame = 0; frame < 600; ++frame, game.Frames(1))
        if (saved.empty() || saved.back() != game.storage.texts) saved.push_back(game.storage.texts);
    std::set<int> wins;
    for (auto& texts : saved) {
        game.Kill(texts);
        Begin();
        wins.insert(Wins());
        ASSERT_TRUE(game.Get<Acorns>().event.IsOn());
        EXPECT_EQ(game.Get<Acorns>().event.Data()->Acorns, Wins());
        EXPECT_EQ(Rockets(), Wins());
    }
    EXPECT_EQ(wins, (std::set{0, 1})) << "it was killed before the win was kept, and after";
    game.Away(oneDay);
    game.Get<Acorns>();
    game.Seconds(1);  // the service says so
    game.ShowMap();
    EXPECT_FALSE(game.Get<Acorns>().event.Data());
    EXPECT_EQ(Rockets(), 1) << "the end pays only what is left";
}

}  // namespace features::test_acorns
