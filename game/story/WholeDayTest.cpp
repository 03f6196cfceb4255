#include "game/story/WholeDay.h"

#include "engine/scene/Template.h"
#include "game/feature/testing/TestGame.h"

using namespace story;
using features::TestGame;

namespace {

constexpr int stars = 20;

struct WholeDayTest : testing::Test {
    TestGame game;
    WholeDay& day = game.Get<WholeDay>();
    economy::InventoryService& inventory = game.Get<economy::InventoryService>();
    map::PropsModel& props = game.Get<map::PropsModel>();
    home::MainMapState& map = game.ShowMap();
    StorylineProgression& main = Begin();
    StorylineProgression& Begin() {
        auto& storylines = game.Get<StorylineProgressionCollection>();
        storylines.BuildStorylines();
        storylines.InitializeStorylines();
        return storylines.GetMainStorylineProgression();
    }
    // The first day, from its first task that costs something.
    std::vector<const ITaskInfo*> Open() {
        main.JumpTo(1, main.AllTasks().at(1));
        props.ClearSetVariations();
        inventory.Set("star", stars, std::nullopt);
        return day.GetTasks();
    }
    // Each is paid and has left its mark, or is open and free. Gives how many are done.
    int Check(const std::vector<const ITaskInfo*>& tasks) {
        int done = 0, left = stars;
        for (auto* task : tasks) {
            if (!main.IsTaskCompleted(task->ID)) continue;
            ++done;
            left -= task->StarsRequired;
            for (auto& change : game.Get<StoryProps>().ChangesOf(*task))
                EXPECT_GE(props.GetPropSkin(change.propID), 0) << task->ID;
        }
        EXPECT_EQ(inventory.GetAmount("star"), left);
        EXPECT_EQ(game.Get<views::UIViewManager>().FrontFill(), 0);
        EXPECT_FALSE(game.Get<TaskRunEvents>().CustomSkipMapActionCriteria);
        return done;
    }
};

}  // namespace

TEST_F(WholeDayTest, WhoFinishesItHasAllButTheLastTaskForTheirStars) {
    for (auto shown : {DayShow::NoStoryOrCustomization, DayShow::CustomizationOnly, DayShow::DialoguesOnly}) {
        const auto tasks = Open();
        const int price = day.GetStars();
        EXPECT_EQ(price, 7);
        Fiber run(day.Play(shown, &map));
        if (shown != DayShow::NoStoryOrCustomization) game.Play("tap skipAll");
        for (int second = 0; second < 10 && !run.IsTerminated(); ++second) game.Seconds(1);
        EXPECT_EQ(Check(tasks), static_cast<int>(tasks.size()));
        EXPECT_EQ(inventory.GetAmount("star"), stars - price);
        EXPECT_EQ(main.CurrentChapter(), 1);
        EXPECT_EQ(main.GetActiveTasks(), std::vector{main.AllTasks().back()});
        EXPECT_TRUE(day.GetTasks().empty());
    }
}

TEST_F(WholeDayTest, WhereverHeLeavesItEachTaskIsPaidAndDoneOrOpenAndFree) {
    std::set<int> done;
    for (auto shown : {DayShow::NoStoryOrCustomization, DayShow::CustomizationOnly, DayShow::DialoguesOnly})
        for (int skips : {0, 1, 3})
            for (int frames : {20, 110}) {
                SCOPED_TRACE(fmt::format("{} after {} tasks and {} frames", static_cast<int>(shown), skips, frames));
                const auto tasks = Open();
                Fiber run(day.Play(shown, &map));
                for (int i = 0; i < skips; ++i) {
                    game.Frames(150);
                    game.Get<TaskRunEvents>().SkipClicked.Raise();
                }
                game.Frames(frames);
                run.Terminate();
                game.Frames(1);
                done.insert(Check(tasks));
            }
    EXPECT_GE(done.size(), 3u);
}

TEST(OnlyChoicesTest, TheCameraMovesOnlyFromOneQuestionToTheNext) {
    auto made = engine::Template::Make("Task");
    auto& task = made->Root().Add<MapTask>();
    auto add = [&]<class T>(T*) { made->Root().Add<T>(); };
    MapActionZoom* zoom = nullptr;
    MapActionChoose* choose = nullptr;
    MapActionChangeProp* change = nullptr;
    MapActionDialog* dialog = nullptr;
    add(zoom), add(choose), add(zoom), add(change), add(choose), add(zoom), add(dialog);
    const auto decide = OnlyChoices(task);
    std::vector<CustomSkipMapActionOption> decided;
    for (auto* action : task.GetActions()) decided.push_back(decide(*action));
    using enum CustomSkipMapActionOption;
    EXPECT_EQ(decided, (std::vector{ForceSkip, Default, SkipIfPossible, Default, Default, ForceSkip, ForceSkip}));
}
