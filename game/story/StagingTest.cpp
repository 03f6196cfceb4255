#include "game/story/Staging.h"

#include "engine/scene/Template.h"
#include "game/map/Stage.h"
#include "game/story/Dialogs.h"
#include "game/story/TaskText.h"

using namespace story;

TEST(StagingTest, WhoStandsInATaskAlsoStandsInTheSceneThatItAsksFor) {
    map::Stage lawn;
    lawn.SetGround({{-600, -600}, {-600, 600}, {600, 600}, {600, -600}});
    const Json things =
        Json::Parse(R"({"props": [{"id": "Bench", "position": [0, 0, 0], "seenAt": [-40, 0, 80, 60]}]})");
    DialogCharacterDatabase people;
    for (auto* name : {"Ann", "Bea", "Cid"}) people.characters.emplace_back().Name = name;
    const auto stage = [&](const char* lines, Standing standing) {
        const auto task = engine::Template::Read(ReadTask(lines, "1-A.task"), "1-A.task");
        return FindPlaces(*task->Root().Get<MapTask>(), lawn, things, people, std::move(standing));
    };
    auto around = stage(
        "task \"A\"\nPlace who=Ann by=Bench\nStoryChoices from=Cake question=\"Who?\"\nPlace who=Bea by=Bench\n", {});
    const Standing& there = around.asked[{"Cake", 1}];
    ASSERT_EQ(there.size(), 1u) << "Bea comes later";
    const auto place = [&](Standing standing) {
        return stage("task \"B\"\nPlace who=Cid by=Bench\n", std::move(standing)).places.at(0).at;
    };
    const Vec2 ann = around.places.at(0).at;
    EXPECT_EQ(place({}), ann);
    EXPECT_GT(glm::distance(place(there), ann), 40);
}
