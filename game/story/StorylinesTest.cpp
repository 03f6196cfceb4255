
#include "engine/scene/Template.h"
#include "game/economy/Inventory.h"
#include "game/economy/ItemDefinitions.h"
#include "game/story/ActionLogicTestTypes.h"
#include "game/story/StoryController.h"
#include "game/story/StoryProps.h"
#include "game/story/StorylinesTestTypes.h"
#include "game/story/spare/AllChapters.h"
#include "game/story/spare/FirstTask.h"

using namespace story;

namespace {

// Two released chapters: an intro, then two tasks side by side, then the last one. Ids are names and the chapter.
class StorylinesTest : public testing::Test, protected test::NewStory {
protected:
    std::vector<std::string> log;
    On unlocked{events.NewTaskUnlocked, [this](auto& task) { log.push_back("+" + task.ID); }};
    On completed{events.ChapterCompleted, [this](auto, int chapter) { log.push_back(fmt::format("day {}", chapter)); }};

    StorylinesTest() {
        auto& database = assets.Add<TaskInfoDatabase>();
        for (int chapter : {1, 2}) {
            const std::string n = std::to_string(chapter);
            std::vector<std::pair<FlowchartBox, ITaskInfo>> tasks{
                {{0, 3, 26}, {.ID = "final" + n, .RequiresNextDay = true}},
                {{1, 2, 1}, {.ID = "pots" + n}},
                {{0, 2, 1}, {.ID = "bench" + n}},
                {{0, 1, 26}, {.ID = "intro" + n, .ActionType = TaskType::Intro}}};
            CalculateHierarchy(tasks);
            for (auto& [box, task] : tasks) {
                task.StorylineId = "Main";
                task.Chapter = chapter;
                database.tasks.push_back(task);
            }
        }
        database.AfterLoad();
    }
    const ITaskInfo& Task(const std::string& id) { return assets.LoadAsset<TaskInfoDatabase>()->GetTaskInfo(id); }
    std::string Active() {
        std::string ids;
        for (auto* task : story.GetActiveTasks()) ids += task->ID + " ";
        return ids;
    }
};

}  // namespace

TEST_F(StorylinesTest, AChapterOpensTaskByTaskAndLeadsToTheNext) {
    story.Initialize();
    ASSERT_TRUE(story.GetFirstPendingIntroTask());
    EXPECT_EQ(story.GetFirstPendingIntroTask()->ID, "intro1");
    EXPECT_TRUE(story.NoTasksCompleted());
    EXPECT_EQ(Active(), "");

    story.SetTaskActive(Task("intro1"));  // it has been played
    EXPECT_EQ(Active(), "bench1 pots1 ");
    EXPECT_FALSE(story.GetClaimableTask());
    story.CompleteTask(Task("bench1"));
    EXPECT_EQ(story.GetChapterProgressionNormalized(), 0.5f);
    EXPECT_EQ(story.GetClaimableTask()->ID, "bench1");
    story.CompleteTask(Task("pots1"));
    EXPECT_EQ(Active(), "") << "the second chapter is not out yet";

    released.chapters = 2;
    released.OnAvailableChaptersUpdated.Raise();
    EXPECT_EQ(Active(), "final1 ");
    released.chapters = 1;  // and taken back again
    EXPECT_TRUE(story.CheckAndApplyChanges());
    EXPECT_EQ(Active(), "");

    released.chapters = 2;
    story.CheckAndApplyChanges();
    story.CompleteTask(Task("final1"));
    EXPECT_EQ(story.CurrentChapter(), 2);
    EXPECT_EQ(story.GetFirstPendingIntroTask()->ID, "intro2");
    EXPECT_EQ(story.GetLastCompletedTask()->ID, "final1");
    EXPECT_EQ(log, (std::vector<std::string>{"+bench1", "+pots1", "+final1", "+final1", "day 1"}));
}

TEST_F(StorylinesTest, WhatANewerBuildPutsBeforeATaskThatIsDoneIsAskedForAllTheSame) {
    auto tasks = assets.LoadAsset<TaskInfoDatabase>()->tasks;
    tasks.insert(tasks.begin() + 1, {.ID = "gate1", .ParentTaskIds = {"intro1"}, .StorylineId = "Main", .Chapter = 1});
    std::ranges::find(tasks, "bench1", &ITaskInfo::ID)->ParentTaskIds = {"gate1"};
    auto& newer = assets.Add<TaskInfoDatabase>();
    newer.tasks = std::move(tasks);
    newer.AfterLoad();
    released.chapters = 2;
    auto& state = *settings.GetSettings<MainStorylinePersistableState>();
    state.CurrentChapter = 1;
    for (const char* done : {"intro1", "bench1"}) state.TaskStates[done] = TaskState::Completed;
    story.Initialize();
    EXPECT_EQ(Active(), "gate1 pots1 ");
    story.CompleteTask(Task("pots1"));
    EXPECT_EQ(Active(), "gate1 ");
    story.CompleteTask(Task("final1"));  // which his other phone has opened, where there is no gate
    EXPECT_EQ(story.CurrentChapter(), 1);
    const auto before = state;
    story.CompleteTask(Task("gate1"));
    EXPECT_EQ(story.CurrentChapter(), 2);

    state = before;
    state.TaskStates["gate1"] = TaskState::Completed;  // on the other phone
    story.CheckAndApplyChanges();
    EXPECT_EQ(story.CurrentChapter(), 2);
}

TEST_F(StorylinesTest, TheVeryFirstTaskIsBeforeHimOnceItIsOpen) {
    story.Initialize();
    EXPECT_FALSE(IsFirstTaskActive(story)) << "it waits to play by itself";
    story.UnlockTask(Task("intro1"), false);
    EXPECT_TRUE(IsFirstTaskActive(story));
}

TEST_F(StorylinesTest, AStoryThatComesWithNewContentBeginsAtOnce) {
    story.TakeNewContent();
    ASSERT_TRUE(story.GetFirstPendingIntroTask());
    story.SetTaskActive(Task("intro1"));
    story.TakeNewContent();
    EXPECT_EQ(Active(), "bench1 pots1 ") << "he goes on where he was";
}

TEST_F(StorylinesTest, AJumpLeavesTheGardenAsIfAllBeforeHadBeenPlayed) {
    released.chapters = 2;
    story.Initialize();
    auto& things = assets.Add<map::PropsDatabase>();
    const std::vector<map::PropVariationInfo> looks{
        {.id = 0}, {.id = 1, .isPickable = true}, {.id = 2, .isPickable = true}};
    for (auto* id : {"Bench", "Pots", "Gate"}) things.props.push_back({.id = id, .variations = looks});
    things.props.push_back({.id = "Arch", .variations = {{.id = 0}, {.id = 1, .isPickable = true, .theme = "Winter"}}});
    auto& effects = assets.Add<TaskPropInfoDatabase>();
    auto leaves = [&](std::string task, int chapter, TaskPropChange change) {
        effects.tasks.push_back({.taskId = task, .storylineId = "Main", .chapter = chapter, .propChanges = {change}});
    };
    leaves("bench1", 1, {.propID = "Bench", .wasChoice = true});
    leaves("pots2", 2, {.propID = "Pots", .wasChoice = true});
    leaves("intro2", 2, {.propID = "Arch", .wasChoice = true});
    leaves("final2", 2, {.propID = "Gate", .variation = 2});

    EXPECT_FALSE(story.JumpTo(2, &Task("bench1"))) << "it is another day's";
    story.JumpTo(2, &Task("bench2"));
    EXPECT_EQ(Active(), "bench2 ");
    EXPECT_TRUE(story.IsTaskCompleted("pots2"));
    StoryProps garden(props, assets, events);
    props.SetPropSkin("Bench", 2);  // his own choice
    garden.ApplyPropStateForStorylineProgress(story);
    EXPECT_EQ(props.GetPropSkin("Bench"), 2);
    EXPECT_EQ(props.GetPropSkin("Pots"), 1);
    EXPECT_EQ(props.GetPropSkin("Gate"), -1);
    garden.ResetPropStateForStorylineProgress(story);
    EXPECT_EQ(props.GetPropSkin("Bench"), 1);
    props.SetPropSkin("Pots", 0);  // an older garden, in which it was still broken
    garden.EnsureAllUnlockedPropsArePickable({&story});
    EXPECT_EQ(props.GetPropSkin("Pots"), 1);
    EXPECT_EQ(props.GetPropSkin("Arch"), 1) << "it has no other look to choose";
    story.JumpTo(1, &Task("pots1"));  // back
    garden.ResetPropStateForStorylineProgress(story);
    EXPECT_EQ(props.GetPropSkin("Bench"), 1);
    EXPECT_EQ(props.GetPropSkin("Pots"), -1);
}

TEST_F(StorylinesTest, WhatHeChoosesForAThingThatItsTaskHasBrokenFirstStays) {
    assets.Add<map::PropsDatabase>().props.push_back(
        {.id = "Bench", .variations = {{.id = 0}, {.id = 1, .isPickable = true}, {.id = 2, .isPickable = true}}});
    assets.Add<TaskPropInfoDatabase>().tasks.push_back(
        {.taskId = "bench1",
         .storylineId = "Main",
         .chapter = 1,
         .propChanges = {{.propID = "Bench", .variation = 0}, {.propID = "Bench", .wasChoice = true}}});
    StoryProps garden(props, assets, events);
    for (auto [before, after] : {std::pair(2, 2), {0, 1}}) {  // at the task's end; the second was cut off
        props.SetPropSkin("Bench", before);
        events.TaskEnded.Raise(Task("bench1"));
        EXPECT_EQ(props.GetPropSkin("Bench"), after);
    }
}

TEST_F(StorylinesTest, AThingThatATaskHasMadeLikeAnotherGoesOnFollowingIt) {
    assets.Add<map::PropsDatabase>().props = {
        {.id = "Rose", .variations = {{0, "None"}, {1, "Wall", "", true}, {2, "Well", "", true}}},
        {.id = "Bucket", .variations = {{0, "None"}, {1, "Well"}, {2, "Wall"}}}};
    assets.Add<TaskPropInfoDatabase>().tasks.push_back(
        {.taskId = "bench1",
         .storylineId = "Main",
         .chapter = 1,
         .propChanges = {{.propID = "Bucket", .sourcePropID = "Rose", .wasChoice = true}}});
    StoryProps garden(props, assets, events);
    const auto bucketOnceRoseIs = [&](int look) {
        props.SetPropSkin("Rose", look);
        return props.GetPropSkin("Bucket");
    };
    EXPECT_EQ(bucketOnceRoseIs(2), -1) << "it has not come yet";
    EXPECT_EQ(bucketOnceRoseIs(1), -1);
    garden.ApplyPropStateForTask(Task("bench1"));
    EXPECT_EQ(props.GetPropSkin("Bucket"), 2) << "of the same name";
    int shown = 0;
    On told{props.PropStateChanged, [&] { ++shown; }};
    EXPECT_EQ(bucketOnceRoseIs(2), 1);
    EXPECT_EQ(shown, 1);
    props.SetPropSkin("Bucket", 0);
    EXPECT_EQ(bucketOnceRoseIs(1), 0) << "another task has taken it away";
}

TEST_F(StorylinesTest, ToolsThatKnowNoReleaseSeeEveryDay) {
    NullAvailableChapters all;
    StorylineProgression tale("Main", {settings, assets, props, events, all});
    tale.GotoChapter(2);
    EXPECT_EQ(tale.AllTasks().size(), 4u);
}

TEST_F(StorylinesTest, AToolSaysHowManyDaysAVersionOpens) {
    auto& database = assets.Add<MaxChaptersDatabase>();
    for (auto& [id, days] : {std::pair("Main", 3), {"Wedding", 1}, {"Main", 4}}) SetMaxChapter(database, id, days);
    ASSERT_EQ(database.maxChapters.size(), 2u);
    EXPECT_EQ(database.maxChapters[0].MaxAvailableChapter, 4);
    for (auto* id : {"Main", "Nobody's"}) RemoveMaxChapter(database, id);
    ASSERT_EQ(database.maxChapters.size(), 1u);
    EXPECT_EQ(database.maxChapters[0].StoryId, "Wedding");
}

TEST_F(StorylinesTest, ASaveOfNewerContentStillStarts) {
    auto& state = *settings.GetSettings<MainStorylinePersistableState>();
    state.CurrentChapter = 9;
    state.LastCompletedTaskId = "party9";
    story.Initialize();
    EXPECT_FALSE(story.GetLastCompletedTask());
    EXPECT_TRUE(story.AllTasks().empty());
    EXPECT_EQ(story.GetChapterProgressionNormalized(), 0);
}

TEST_F(StorylinesTest, ProgressOfAnotherPhoneIsThereAtOnce) {
    released.chapters = 2;
    assets.Add<StorylineDatabase>().mainStorylineData.storylineId = "Main";
    StorylineProgressionCollection stories({settings, assets, props, events, released});
    stories.BuildStorylines();
    stories.InitializeStorylines();
    int looked = 0;
    On garden{props.PropStateChanged, [&] { ++looked; }};
    auto& state = *settings.GetSettings<MainStorylinePersistableState>();
    state.CurrentChapter = 2;
    state.TaskStates = {{"intro2", TaskState::Completed}, {"bench2", TaskState::Completed}};
    settings.SettingsSynced.Raise();
    auto& main = stories.GetMainStorylineProgression();
    ASSERT_EQ(main.GetActiveTasks().size(), 1u);
    EXPECT_EQ(main.GetActiveTasks()[0]->ID, "pots2");
    EXPECT_EQ(looked, 1);
}

TEST_F(StorylinesTest, AFeatureMayKeepItsStoryItself) {
    released.chapters = 2;
    assets.Add<StorylineDatabase>().mainStorylineData.storylineId = "Main";
    StorylinePersistableState own{.CurrentChapter = 2};
    StorylineProgressionCollection stories({settings, assets, props, events, released});
    stories.OwnRecords.emplace_back([&](const std::string& id) {
        return id == "Main" ? StorylineProgression::Record([&]() -> auto& { return own; }) : nullptr;
    });
    stories.BuildStorylines();
    auto& story = stories.GetMainStorylineProgression();
    story.Initialize();
    EXPECT_EQ(story.Chapter(), (StorylineChapter{"Main", 2}));
    EXPECT_EQ(story.AllTasks(), story.TasksOf(2));
    story.JumpTo(1);
    EXPECT_EQ(own.CurrentChapter, 1);
    EXPECT_EQ(settings.GetSettings<MainStorylinePersistableState>()->CurrentChapter, 0);
}

TEST_F(StorylinesTest, ABoughtTaskIsPaidAndCompletedOnceHoweverItsRunEnds) {
    struct Loader : ITaskLoader {
        std::unique_ptr<engine::Template> made;
        Routine<LoadedTask> LoadTask(const ITaskInfo*) override {
            co_return LoadedTask{made ? made->Root().Get<MapTask>() : nullptr, nullptr};
        }
    } loader;
    economy::InventoryItemsDefinitions items;
    economy::InventoryService inventory{items, settings};
    inventory.Set("star", 3, std::nullopt);
    auto& database = assets.Add<StorylineDatabase>();
    database.mainStorylineData.storylineId = "Main";
    StorylineProgressionCollection stories({settings, assets, props, events, released});
    stories.BuildStorylines();
    stories.InitializeStorylines();
    auto& main = stories.GetMainStorylineProgression();
    main.SetTaskActive(Task("intro1"));

    MapActionLogicRegistry logics;
    logics.Add<test::MapActionCount>([](this auto, auto& action) -> Routine<> {
        for (int i = 1; i < action.frames; ++i) co_await Frame{};
    });
    SkipController skipping;
    TaskRunEvents runEvents;
    TaskRunner runner(stories, loader, logics, skipping, events, runEvents);
    TaskCompletion completion(events, runner, stories, inventory);
    test::NoMap map;
    Fiber fiber(FiberBucket::Manual);
    auto buy = [&](const std::string& id) {
        events.TaskCompletedByCurrency.Raise(Task(id), TaskCost{"star", 1, "CompleteTask"});
        fiber.Start(runner.RunTask(&Task(id), map));
        fiber.Step();
    };

    buy("bench1");  // its content is not there
    EXPECT_FALSE(fiber.Step());
    EXPECT_FALSE(main.IsTaskCompleted("bench1"));
    EXPECT_EQ(inventory.GetAmount("star"), 3);

    loader.made = engine::Template::Make("Task");
    loader.made->Root().Add<MapTask>();
    loader.made->Root().Add<test::MapActionCount>().frames = 3;
    buy("bench1");
    EXPECT_FALSE(main.IsTaskCompleted("bench1"));
    EXPECT_EQ(inventory.GetAmount("star"), 3);
    fiber.StepUntilTerminated();
    EXPECT_TRUE(main.IsTaskCompleted("bench1"));
    EXPECT_EQ(inventory.GetAmount("star"), 2);

    buy("pots1");
    fiber.Terminate();  // the map is left
    EXPECT_TRUE(main.IsTaskCompleted("pots1"));
    EXPECT_EQ(inventory.GetAmount("star"), 1);
}

TEST(StorylineState, TheFartherOfTwoPhonesWinsAndGiftsComeOnce) {
    using enum TaskState;
    const auto noon = DateTime(2026, 5, 1, 12), later = noon.AddSeconds(60);
    const StorylinePersistableState own{.CurrentChapter = 3,
                                        .TaskStates = {{"A", Completed}, {"B", Active}},
                                        .ClaimableTaskId = "A",
                                        .LastCompletedTaskId = "A",
                                        .LastClaimedReward = 3.5f,
                                        .LastCompletedTaskTime = noon};

    auto same = own;
    same.Merge({.CurrentChapter = 3,
                .TaskStates = {{"B", Completed}, {"C", Active}},
                .LastCompletedTaskId = "B",
                .LastCompletedTaskTime = later});
    EXPECT_EQ(same.TaskStates, (std::map<std::string, TaskState>{{"A", Completed}, {"B", Completed}, {"C", Active}}));
    EXPECT_EQ(same.LastCompletedTaskId, "B");
    EXPECT_EQ(same.LastClaimedReward, 3.5f);

    auto behind = own;
    behind.Merge({.CurrentChapter = 4,
                  .TaskStates = {{"D", Active}},
                  .LastCompletedTaskId = "C",
                  .LastClaimedReward = 4.25f,
                  .LastCompletedTaskTime = later});
    EXPECT_EQ(behind.TaskStates, (std::map<std::string, TaskState>{{"D", Active}}));
    EXPECT_EQ(behind.LastCompletedTaskId, "C");
    EXPECT_EQ(behind.LastClaimedReward, 4.25f);
    EXPECT_EQ(behind.ClaimableTaskId, "A");

    auto ahead = own;
    ahead.Merge({.CurrentChapter = 2, .TaskStates = {{"A", Active}}});
    EXPECT_EQ(ahead.TaskStates, own.TaskStates);
}

TEST(StorylineMergeTest, AStoryThatIsNewHereComesWhole) {
    ExtraStorylinesPersistableState own, there;
    own.StorylineStates["Wedding"].CurrentChapter = 2;
    there.StorylineStates["House"] = {.CurrentChapter = 1, .ClaimableTaskId = "lamp"};
    own.MergeFromOther(there, nullptr);
    EXPECT_EQ(own.StorylineStates.at("House").ClaimableTaskId, "lamp");
    EXPECT_EQ(own.StorylineStates.at("Wedding").CurrentChapter, 2);
}
