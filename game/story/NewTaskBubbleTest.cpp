#include "game/story/NewTaskBubble.h"

#include "engine/scene/Template.h"
#include "game/feature/testing/TestGame.h"
#include "game/home/HomeStory.h"
#include "game/ui/UICamera.h"
#include "game/views/SharedViews.h"
#include "game/views/ViewManager.h"

using namespace story;
using features::TestGame;

namespace {

// A new player, who has just seen how the story begins.
struct NewTaskBubbleTest : testing::Test {
    NewTaskBubbleTest() {
        game.Get<home::HomeStory>();
        game.Get<NewTaskButton>();
        game.ShowMap();
        game.Seconds(30);
    }
    const ITaskInfo* Shown() {
        auto* bubble = game.Get<NewTaskButton>().Bubble();
        return bubble && bubble->pivot->IsActive() ? bubble->CurrentTask : nullptr;
    }
    const ITaskInfo& BeginFirstTask() {
        const ITaskInfo* first = Main().AllTasks().at(1);
        Main().JumpTo(Main().CurrentChapter(), first);
        game.Get<StoryEvents>().BrowseTasksStarted.Raise();
        return *first;
    }
    TestGame game;
    StorylineProgression& Main() { return game.Get<StorylineProgressionCollection>().GetMainStorylineProgression(); }
};

}  // namespace

TEST_F(NewTaskBubbleTest, TheFirstTaskIsShownUntilThePlayerSeesToIt) {
    ASSERT_EQ(Shown(), Main().AllTasks().at(1));
    game.Play("tap NewTaskBubble(Clone)/pivot/paper");
    game.Await<TaskPanelView>();
    game.Seconds(0.5f);
    EXPECT_FALSE(Shown());
}

TEST_F(NewTaskBubbleTest, LaterOnesComeAndGoOneAfterTheOtherOnceATaskHasEnded) {
    auto& main = Main();
    auto& events = game.Get<StoryEvents>();
    const ITaskInfo& done = BeginFirstTask();
    ITaskInfo elsewhere = done;
    elsewhere.StorylineId = "Wedding";
    events.NewTaskUnlocked.Raise(done);
    events.NewTaskUnlocked.Raise(elsewhere);
    main.CompleteTask(done);
    const auto unlocked = main.GetActiveTasks();
    ASSERT_EQ(unlocked.size(), 2u);
    events.TaskEnded.Raise(elsewhere);
    game.Seconds(1);
    EXPECT_FALSE(Shown());

    events.TaskEnded.Raise(done);
    std::vector<const ITaskInfo*> seen{nullptr};
    for (int frame = 0; frame < 600; ++frame, game.Frames(1))
        if (Shown() != seen.back()) seen.push_back(Shown());
    EXPECT_EQ(seen, (std::vector<const ITaskInfo*>{nullptr, unlocked[0], unlocked[1], nullptr}));
}

// As by his other phone, while something lies over the map.
TEST_F(NewTaskBubbleTest, OfThoseThatAreDoneBeforeTheirTurnOnlyTheOthersAreShown) {
    auto& main = Main();
    auto& events = game.Get<StoryEvents>();
    const ITaskInfo& first = BeginFirstTask();
    main.CompleteTask(first);
    const auto unlocked = main.GetActiveTasks();
    ASSERT_EQ(unlocked.size(), 2u);
    events.TaskEnded.Raise(first);
    game.Frames(3);
    main.CompleteTask(*unlocked[0]);
    events.NewTasksUnlocked.Raise();
    game.Seconds(1);
    EXPECT_EQ(Shown(), unlocked[1]);
    main.CompleteTask(*unlocked[1]);
    events.NewTasksUnlocked.Raise();
    game.Seconds(1);
    EXPECT_FALSE(Shown());
}

// As when its button leads to the fair.
TEST_F(NewTaskBubbleTest, ItDoesNotComeBackFromBehindAWindowWhileTheScreenChanges) {
    auto& window = engine::Create<views::BasicDialogView>("SharedViewControllers/BasicDialogView");
    game.Get<views::UIViewManager>().ShowViewInstance(window);
    game.Seconds(1);
    window.Close();
    while (game.Get<views::UIViewManager>().FindView<views::BasicDialogView>()) game.Frames(1);
    game.Frames(3);
    EXPECT_FALSE(Shown()) << "nor for the few frames before";
    ui::InputLock change;
    game.Seconds(1);
    EXPECT_FALSE(Shown());
    change.Release();
    game.Seconds(1);
    EXPECT_TRUE(Shown());
}
