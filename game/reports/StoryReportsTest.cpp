/*
 * Plays parts of the story in a whole TestGame and checks which analytics events come out of it.
 * The fixture shows the map and sets up the storylines; the tests then run tasks or a day in a
 * Fiber, or raise the events of buttons and views. They move the game's time on with Seconds and
 * Frames, and read the result either from Analytics, which gives the last event of a name, or by
 * listening to EventLogged when several of one name matter.
 */
#include "game/reports/StoryReports.h"

#include "engine/scene/Template.h"
#include "game/feature/testing/TestGame.h"
#include "game/home/HomeScreen.h"
#include "game/levelplay/StartView.h"
#include "game/reports/FirstSteps.h"
#include "game/story/Choices.h"
#include "game/story/StoryController.h"

using namespace reports;

namespace {

// A player at the map, whose story has begun.
class StoryReportsTest : public testing::Test {
protected:
    // Members are initialized in the order in which they are declared, and the ones below take
    // what they need from the game, so it has to stay first.
    features::TestGame game;
    StoryReports& reports = game.Get<StoryReports>();
    analytics::Analytics& analytics = game.Get<analytics::Analytics>();
    map::IMapController& map = game.ShowMap();
    // A reference has to be bound at once, so a lambda called on the spot builds and initializes
    // the storylines before it hands out the main one.
    story::StorylineProgression& main = [this]() -> auto& {
        auto& storylines = game.Get<story::StorylineProgressionCollection>();
        storylines.BuildStorylines();
        storylines.InitializeStorylines();
        return storylines.GetMainStorylineProgression();
    }();
};

}  // namespace

TEST_F(StoryReportsTest, ATaskIsToldFromItsBeginningToItsEnd) {
    main.JumpTo(1);
    auto* task = main.AllTasks().back();

    Fiber run(game.Get<story::TaskRunner>().RunTask(task, map));
    game.Seconds(3.5f);
    const Json* begun = analytics.Last("taskStartedEvent");
    ASSERT_TRUE(begun);
    EXPECT_EQ((*begun)["TaskId"].Text(), task->ID);
    EXPECT_EQ((*begun)["StarCost"].Int(), task->StarsRequired);
    EXPECT_EQ((*begun)["AvailableMainStoryDays"].Int(), 3);
    EXPECT_FALSE(analytics.Last("taskEndedEvent"));

    // Moves the clock by half an hour without playing any frames. The seconds checked below must
    // not contain it.
    engine::Clock::Advance(1800);  // the phone was in his pocket
    game.Get<story::TaskRunEvents>().SkipClicked.Raise();
    game.Frames(60);
    const Json *skipped = analytics.Last("taskSkippedEvent"), *ended = analytics.Last("taskEndedEvent");
    ASSERT_TRUE(skipped && ended);
    EXPECT_EQ((*skipped)["SkipTo"].Text(), "MapActionLast");
    EXPECT_TRUE((*ended)["Skipped"].Bool());
    // The cast in the report cuts the 3.5 seconds before the skip down to 3, which leaves almost
    // half a second for the task to end.
    EXPECT_EQ((*ended)["TaskSecondsPlayed"].Int(), 3);
}

TEST_F(StoryReportsTest, ATaskThatNobodyCanPlayIsTold) {
    // A copy, so that the wrong file name doesn't get into the storyline's own task. RunTask gets
    // its address, so it has to live as long as the run.
    story::ITaskInfo lost = *main.AllTasks()[1];
    lost.TemplateFileName = "2-Nothing";
    Fiber run(game.Get<story::TaskRunner>().RunTask(&lost, map));
    game.Frames(60);
    const Json* told = analytics.Last("clientError");
    ASSERT_TRUE(told);
    EXPECT_EQ((*told)["errorName"].Text(), "StoryTaskFailed");
    EXPECT_EQ((*told)["data1"].Text(), "Chapter 01/2-Nothing");
}

TEST_F(StoryReportsTest, AFeatureMayKeepATaskBack) {
    main.JumpTo(1);
    game.Get<StoryAnalyticsContext>().AddToRegistry([&](auto& task) { return task.ID != main.AllTasks()[1]->ID; });
    Fiber run(game.Get<story::TaskRunner>().RunTask(main.AllTasks()[1], map));
    // No frame has to pass first: the start is told as soon as the fiber runs. The check on the
    // next task, which waits for nothing either, shows that, and so gives this absence its
    // meaning.
    EXPECT_FALSE(analytics.Last("taskStartedEvent"));
    run.Start(game.Get<story::TaskRunner>().RunTask(main.AllTasks()[2], map));
    EXPECT_TRUE(analytics.Last("taskStartedEvent"));
}

TEST_F(StoryReportsTest, EachLineIsToldWithTheTimeThatItWasRead) {
    main.JumpTo(1);
    Fiber run(game.Get<story::TaskRunner>().RunTask(main.AllTasks().at(1), map));
    // Lets the line stand for the given time and then dismisses it. The view is looked up anew at
    // each tap, and the two frames let the story react before the test reads the event.
    auto tap = [&](float afterSeconds) {
        game.Seconds(afterSeconds);
        game.View<story::DialogOverlayView>()->Dismissed.Raise();
        game.Frames(2);
    };
    // The first tap uses the overlay without asking whether it is there.
    game.Await<story::DialogOverlayView>();
    tap(8);
    const Json read = *analytics.Last("dialogClosedEvent");
    EXPECT_EQ(read["Text"].Text(), "Good morning! You put up a sign. \"Gardener wanted.\"");
    EXPECT_FALSE(read["Skipped"].Bool());
    EXPECT_GT(read["SecondsWaited"].Number(), 1);
    // Both times end with the tap, but the total starts with the line and the wait only when all
    // of it is there, so the total has to be greater.
    EXPECT_GT(read["TotalDuration"].Number(), read["SecondsWaited"].Number());
    EXPECT_EQ(read["DayX"].Int(), 1);

    // This tap comes while the text is still appearing and only completes it; the next one, a
    // second later, closes the line. Hence Skipped is true and SecondsWaited is about 1, not 1.1.
    tap(0.1f);  // the rest of the line
    tap(1);
    EXPECT_TRUE((*analytics.Last("dialogClosedEvent"))["Skipped"].Bool());
    EXPECT_NEAR((*analytics.Last("dialogClosedEvent"))["SecondsWaited"].Number(), 1, 0.2);
}

TEST_F(StoryReportsTest, OfAWholeDayEachTaskIsToldToo) {
    main.JumpTo(1, main.AllTasks().at(1));
    // The last taskEndedEvent after the whole day has to belong to this task.
    const auto* last = game.Get<story::WholeDay>().GetTasks().back();

    Fiber run(game.Get<story::WholeDay>().Play(story::DayShow::NoStoryOrCustomization, &map));
    game.Seconds(5);
    const Json *task = analytics.Last("taskEndedEvent"), *day = analytics.Last("completeWholeChapterEndedEvent");
    ASSERT_TRUE(task && day && analytics.Last("completeWholeChapterStartedEvent"));
    EXPECT_EQ((*task)["TaskId"].Text(), last->ID);
    EXPECT_TRUE((*task)["Skipped"].Bool());
    EXPECT_EQ((*day)["SkipOptionName"].Text(), "NoStoryOrCustomization");
    EXPECT_EQ((*day)["StarCost"].Int(), 7);
    // Fractions are cut off, so the day may take from 1 to just under 2 seconds.
    EXPECT_EQ((*day)["ChapterSecondsPlayed"].Int(), 1);
}

// What the player chooses is a task of its own. A skip ends both.
TEST_F(StoryReportsTest, ATaskWithinAnotherHasAnEndAndATimeOfItsOwn) {
    main.JumpTo(1);
    const auto cake =
        std::ranges::find_if(main.AllTasks(), [](auto* task) { return task->TemplateFileName.ends_with("Cake"); });
    // Two tasks end here, and Last would give only one of them, so the seconds are gathered by
    // task id.
    std::map<std::string, int> seconds;
    On ended{analytics.EventLogged, [&](const analytics::LoggedEvent& event) {
                 if (event.Name == "taskEndedEvent")
                     seconds[event.Parameters["TaskId"].Text()] = event.Parameters["TaskSecondsPlayed"].Int();
             }};
    Fiber run(game.Get<story::TaskRunner>().RunTask(*cake, map));
    // Dismisses one line after another until the choice appears. It gives up after 200 rounds of
    // 0.3 seconds, which is 60 seconds of game time, so that a story that is stuck can't hang the
    // test.
    for (int i = 0; i < 200 && !game.View<story::StoryChoiceSelectionView>(); ++i) {
        if (const auto dialog = game.View<story::DialogOverlayView>()) dialog->Dismissed.Raise();
        game.Seconds(0.3f);
    }
    game.View<story::StoryChoiceSelectionView>()->Close(0);
    game.Seconds(4);
    game.Get<story::TaskRunEvents>().SkipClicked.Raise();
    game.Seconds(2);
    EXPECT_NEAR(seconds["Cake/1/Keep"], 3, 1);
    // The outer task also counts the talk before the choice. Were there one start time for both,
    // it would count from the inner start and reach 6 seconds at most, the 4 and 2 played after
    // the choice.
    EXPECT_GT(seconds[(*cake)->ID], 8);
}

// A new player's first steps: who fails begins his first level again.
TEST_F(StoryReportsTest, EachStartOfTheFirstLevelIsTold) {
    // The result isn't used: this makes sure that the logger is there before the first event is
    // raised.
    game.Get<FirstTimeExperienceLogger>();
    std::vector<int64_t> steps;
    On told{analytics.EventLogged, [&](const analytics::LoggedEvent& event) {
                if (event.Name == "ftueFunnel") steps.push_back(event.Parameters["StepNumber"].Int());
            }};
    for (int tries = 0; tries < 2; ++tries) {
        game.Get<story::StoryEvents>().BrowseTasksStarted.Raise();
        game.Get<home::PlayButton>().Pressed.Raise();
        auto& view = Create<levelplay::LevelStartView>("LevelPlaying/LevelStartView");
        view.PlayButtonClicked.Raise();
        // Gone at once, so that the next round begins with a new view.
        view.GetObject().DestroyNow();
    }
    // Both rounds raise the same events, yet step 5 is told only in the first, while 7 and 8 come
    // with every try.
    EXPECT_EQ(steps, (std::vector<int64_t>{5, 7, 8, 7, 8}));
}

TEST_F(StoryReportsTest, OnlyTheFirstTalkOfAllIsAFirstStep) {
    game.Get<FirstTimeExperienceLogger>();
    std::vector<int64_t> steps;
    On told{analytics.EventLogged, [&](const analytics::LoggedEvent& event) {
                if (event.Name == "ftueFunnel") steps.push_back(event.Parameters["StepNumber"].Int());
            }};
    for (int chapter : {1, 2}) {
        main.JumpTo(chapter);
        // Kept in a local, because talk points into this list and is still used when the task is
        // run.
        const auto tasks = main.AllTasks();
        const auto talk = std::ranges::find(tasks, story::TaskType::Intro, &story::ITaskInfo::ActionType);
        ASSERT_NE(talk, tasks.end());
        Fiber run(game.Get<story::TaskRunner>().RunTask(*talk, map));
        game.Seconds(2);
        game.Get<story::TaskRunEvents>().SkipClicked.Raise();
        game.Seconds(2);
    }
    // The talk of chapter 2 is played and skipped just like that of chapter 1, but adds no steps.
    EXPECT_EQ(steps, (std::vector<int64_t>{3, 4}));
}
