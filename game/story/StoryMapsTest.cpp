/*
 * Checks what the story leaves on the map, without playing a task. The first test completes a day,
 * starts the game anew after one hour and after another 24, and compares the darkness. The second
 * raises the events of a run by hand and looks at who is there before and after it turns dark.
 */
#include "game/story/StoryMaps.h"

#include "engine/scene/Outline.h"
#include "engine/scene/Template.h"
#include "game/feature/testing/TestGame.h"
#include "game/home/HomeStory.h"
#include "game/map/Lighting.h"
#include "game/story/TaskText.h"

using namespace story;
using features::TestGame;

namespace {

// A start of the game, up to the garden.
struct Visit {
    explicit Visit(TestGame& game) {
        game.Get<home::HomeStory>();
        map = game.Get<home::MainMapStateFactory>().CreateState();
        loading.Start(game.Get<map::MapLoader>().LoadMap(game.Get<map::MapPersistence>().GetLastMapId()));
        game.Frames(30);
    }
    // Declared before the fiber and so destroyed after it: the state is still there when the
    // loading is stopped.
    std::shared_ptr<home::MainMapState> map;
    Fiber loading;
};

}  // namespace

TEST(StoryMapsTest, AfterARestartItIsAsLateAsTheStoryHasLeftIt) {
    TestGame game;
    // An optional lets one visit end and another begin within the same game.
    std::optional<Visit> visit(game);
    auto& main = game.Get<StorylineProgressionCollection>().GetMainStorylineProgression();
    EXPECT_EQ(map::MapLighting::Darkness(), 0);
    main.JumpTo(1);
    while (main.CurrentChapter() == 1) {
        auto open = main.GetActiveTasks();
        // With no active task, the day can only go on through a pending intro.
        main.CompleteTask(open.empty() ? *main.GetFirstPendingIntroTask() : *open.front());
    }
    // A value that the story has not left, so that the 1 expected below must come from restoring
    // and not from what was still set.
    map::MapLighting::SetDarkness(0.3f);
    visit.reset();
    game.Away(3600);
    visit.emplace(game);
    EXPECT_EQ(map::MapLighting::Darkness(), 1);

    // A full day crosses midnight at whatever hour the test runs. The old visit lasts until
    // emplace replaces it.
    game.Away(24 * 3600);
    visit.emplace(game);
    EXPECT_EQ(map::MapLighting::Darkness(), 0) << "the next morning, though the next day of the story has not begun";
}

// Such as an animal that the player owns: those are away while a story plays.
TEST(StoryMapsTest, WhoDoesSomethingInATaskIsThereOnceItHasTurnedDark) {
    TestGame game;
    // Fetched only to exist: its members listen to the events that are raised below.
    game.Get<StoryMaps>();
    auto& world = game.ShowMap();
    const std::string outline = R"(object garden +MapArea
    object Fox +MapObjectID +MapMoveable
    object Owl +MapObjectID +MapMoveable
    object Crow +MapObjectID +MapMoveable
    object Hen +MapObjectID +MapMoveable
    object Jay +MapObjectID +MapMoveable
    object Kite +MapObjectID +MapMoveable +MapDisablable disableByDefault=true)";
    const auto garden = engine::Template::Read(engine::ReadOutline(outline, "garden"), "garden");
    auto& area = garden->Create();
    world.GetMap().AddArea(area);
    // Fox, Owl and Kite start switched off. Kite is then switched on, so that its absence at the
    // end shows that the start of the run has removed it.
    for (auto& one : area.Children()) one->SetActive(one->name == "Crow" || one->name == "Hen" || one->name == "Jay");
    world.GetMap().Switch("Kite", true);  // by an earlier task
    // Owl and Hen only talk and Crow calls out, while Fox and Kite are moved and so count as
    // actors. Jay is not named at all.
    const auto task = engine::Template::Read(ReadTask("task \"A visit\"\nOwl to Hen: Who?\nSpeak who=Crow "
                                                      "text=Me!\nPlace who=Fox at=[1,2]\nPlace who=Kite at=[3,4]",
                                                      "Visit"),
                                             "Visit");
    // The task plays on the current map, so no change of map gets in the way.
    const ITaskInfo info{.ID = "Visit", .StorylineId = "Main", .MapId = world.GetMap().CurrentMap, .Chapter = 1};
    TaskRunContext run(*task->Root().Get<MapTask>(), info, world);
    game.Get<TaskRunEvents>().TaskRunStarted.Raise(run);
    // The start of the run alone brings nobody; that waits for the dark.
    EXPECT_FALSE(area.FindChild("Fox")->IsActive());
    game.Seconds(0.1f);
    game.Get<StoryFadeEvents>().FadeCompleted.Raise(FadeType::FadeToBlack);
    EXPECT_TRUE(area.FindChild("Fox")->IsActive());
    EXPECT_FALSE(area.FindChild("Owl")->IsActive()) << "it is only heard";
    EXPECT_FALSE(area.FindChild("Kite")->IsActive()) << "it waits until the task brings it";
    EXPECT_TRUE(area.FindChild("Crow")->IsActive()) << "it calls out something";
    EXPECT_TRUE(area.FindChild("Hen")->IsActive()) << "it is spoken to";
    EXPECT_FALSE(area.FindChild("Jay")->IsActive());
}
