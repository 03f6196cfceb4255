#include "game/levelplay/Characters.h"

#include "engine/assets/Resources.h"
#include "game/match3/LevelSimulation.h"

namespace levelplay {
namespace {

TEST(Characters, AnotherDeviceGivesCharactersAndTakesNone) {
    RpgPersistableState here{"A", {"A", "C"}};
    const RpgPersistableState there{"B", {"A", "B"}}, before{"A", {"A"}};
    here.MergeFromOther(there, &before);
    EXPECT_EQ(here.CurrentCharacterId, "B");
    EXPECT_EQ(here.Unlocked, (std::vector<std::string>{"A", "C", "B"}));

    RpgPersistableState chosen{"C", {"A", "C"}};
    chosen.MergeFromOther(there, &before);
    EXPECT_EQ(chosen.CurrentCharacterId, "C");
}

// Levels are measured without a character.
TEST(Characters, TheFirstOneHasThePowersOfABoardByItself) {
    const auto database = engine::Resources::Load<RpgCharacterDatabase>("Rpg/CharacterDatabase");
    const auto pieces = match3::EntityTemplateDatabase::FromResources();
    const match3::LevelSimulation simulation(pieces);
    const auto describe = [](const std::vector<match3::ClusterPower>& powers) {
        std::string text;
        for (auto& power : powers)
            text += fmt::format("{} {} {}, ", power.clusterSize, power.colors.size(), power.typeToSpawn.id);
        return text;
    };
    EXPECT_EQ(describe(database->characters.at(0).ClusterPowers()), describe(simulation.ClusterPowers));
}

TEST(Characters, AllMakeSomethingOfLargeClusters) {
    const auto database = engine::Resources::Load<RpgCharacterDatabase>("Rpg/CharacterDatabase");
    ASSERT_TRUE(database);
    ASSERT_TRUE(database->Get("A"));
    const auto pieces = match3::EntityTemplateDatabase::FromResources();
    for (auto& character : database->characters) {
        EXPECT_GE(character.abilities.size(), 3u) << character.id;
        for (auto& ability : character.abilities)
            EXPECT_TRUE(pieces.FindTemplate(ability.typeToSpawn)) << character.id << ": " << ability.typeToSpawn;
    }
}

}  // namespace
}  // namespace levelplay
