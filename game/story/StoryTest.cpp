#include "game/story/Story.h"

#include "game/feature/testing/TestGame.h"

using namespace story;
using features::TestGame;

// Plays the story as it is written, and goes away in the middle.
TEST(StoryTest, WhereverAPlayerLeavesATaskItIsPaidAndDoneOrOpenAndFree) {
    constexpr int stars = 5;
    TestGame game;
    auto& storylines = game.Get<StorylineProgressionCollection>();
    auto& runner = game.Get<TaskRunner>();
    auto& events = game.Get<StoryEvents>();
    auto& runs = game.Get<TaskRunEvents>();
    auto& inventory = game.Get<economy::InventoryService>();
    auto& screen = game.Get<views::UIViewManager>();
    auto& map = game.ShowMap();
    storylines.BuildStorylines();
    storylines.InitializeStorylines();
    auto& main = storylines.GetMainStorylineProgression();

    int played = 0;
    for (int chapter = 1; main.JumpTo(chapter), !main.AllTasks().empty(); ++chapter) {
        const auto tasks = main.AllTasks();
        for (auto* task : tasks)
            for (int frames : {1, 30, 90}) {
                SCOPED_TRACE(fmt::format("{} after {} frames", task->ID, frames));
                main.JumpTo(chapter, task);
                inventory.Set("star", stars, std::nullopt);
                events.TaskCompletedByCurrency.Raise(*task, TaskCost{"star", task->StarsRequired, "Test"});
                Fiber run;
                run.Start(runner.RunTask(task, map));
                game.Frames(frames);
                engine::Resources::UnloadUnused();  // as on a phone that is short of memory
                if (frames > 50) runs.SkipClicked.Raise();
                game.Frames(5);
                run.Terminate();
                game.Frames(1);
                const bool isDone = main.CurrentChapter() > chapter || main.IsTaskCompleted(task->ID);
                EXPECT_EQ(inventory.GetAmount("star"), stars - (isDone ? task->StarsRequired : 0));
                EXPECT_EQ(screen.FrontFill(), 0);
                played += isDone;
            }
    }
    EXPECT_GT(played, 60);
}

TEST(StoryTest, EveryKindOfActionThatAWriterMayUseDoesSomething) {
    TestGame game;
    game.Get<StorySystem>();
    auto& logics = game.Get<MapActionLogicRegistry>();
    int kinds = 0;
    for (auto* type : engine::Type::Implementing(engine::TypeOf<MapAction>)) {
        if (!type->Find("Component") || type->Namespace().ends_with("test")) continue;
        EXPECT_TRUE(logics.Knows(*type)) << type->Name();
        ++kinds;
    }
    EXPECT_GT(kinds, 45);
}
