#include "game/story/WholeDay.h"

#include "engine/input/Input.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"
#include "game/economy/Inventory.h"
#include "game/feature/testing/TestGame.h"
#include "game/home/HomeScreen.h"
#include "game/home/HomeStory.h"
#include "game/map/ChooseProp.h"
#include "game/map/Lighting.h"
#include "game/persistence/UserSettings.h"
#include "game/story/Actions.h"
#include "game/story/ChapterDownloads.h"
#include "game/story/Dialogs.h"
#include "game/story/Release.h"
#include "game/story/StoryController.h"
#include "game/story/StoryProps.h"
#include "game/story/StoryScreens.h"
#include "game/video/Video.h"
#include "game/views/ViewManager.h"

using namespace story;
using features::TestGame;

namespace {

constexpr int stars = 20;

struct WholeDayTest : testing::Test {
    TestGame game;
    WholeDay& Day() { return game.Get<WholeDay>(); }
    StorylineProgression& Main() { return game.Get<StorylineProgressionCollection>().GetMainStorylineProgression(); }
    int Stars() { return game.Get<economy::InventoryService>().GetAmount("star"); }
    bool IsPlaying() { return game.Get<home::HomeStory>().controller->IsStoryInProgress(); }

    void Enter() {
        game.Get<home::HomeStory>();
        game.ShowMap();
    }
    // The first day, from its first task that costs something.
    std::vector<const ITaskInfo*> Begin(DayShow shown) {
        Main().JumpTo(1, Main().AllTasks().at(1));
        game.Get<map::PropsModel>().ClearSetVariations();
        game.Get<economy::InventoryService>().Set("star", stars, std::nullopt);
        auto tasks = Day().GetTasks();
        game.Get<StoryEvents>().DayBought.Raise(shown);
        return tasks;
    }
    // Each is paid and has left its mark, or is open and free. Gives how many are done.
    int Check(const std::vector<std::string>& tasks) {
        int done = 0, left = stars;
        for (auto& id : tasks) {
            if (!Main().IsTaskCompleted(id)) continue;
            const auto& task = **std::ranges::find(Main().AllTasks(), id, &ITaskInfo::ID);
            ++done;
            left -= task.StarsRequired;
            for (auto& change : game.Get<StoryProps>().ChangesOf(task))
                EXPECT_GE(game.Get<map::PropsModel>().GetPropSkin(change.propID), 0) << task.TemplateFileName;
        }
        EXPECT_EQ(Stars(), left);
        EXPECT_EQ(game.Get<views::UIViewManager>().FrontFill(), 0);
        EXPECT_FALSE(game.Get<TaskRunEvents>().CustomSkipMapActionCriteria);
        return done;
    }
};

std::vector<std::string> IdsOf(const std::vector<const ITaskInfo*>& tasks) {
    std::vector<std::string> ids;
    for (auto* task : tasks) ids.push_back(task->ID);
    return ids;
}

}  // namespace

TEST_F(WholeDayTest, TheLastTaskOfADayIsNeverPassedOver) {
    Enter();
    game.Get<persistence::UserSettings>().GetSettings<ReleasedChaptersState>()->MaxReleasedChapters["Main"] = 99;
    for (int day = 1; Main().JumpTo(day), !Main().AllTasks().empty(); ++day)
        EXPECT_EQ(std::ranges::count(Day().GetTasks(), Main().AllTasks().back()), 0) << "day " << day;
}

TEST_F(WholeDayTest, NorIsOneThatWaitsForTheNextDay) {
    Enter();
    auto& tasks = game.Get<content::IVistelAssetLoader>().LoadAsset<TaskInfoDatabase>()->tasks;
    auto& waiting = *std::ranges::find(tasks, Day().GetTasks().at(1)->ID, &ITaskInfo::ID);
    const OnExit restore{[&] { waiting.RequiresNextDay = false; }};
    waiting.RequiresNextDay = true;
    EXPECT_EQ(std::ranges::count(Day().GetTasks(), &waiting), 0);
}

TEST_F(WholeDayTest, WhoFinishesItHasAllButTheLastTaskForTheirStars) {
    Enter();
    for (auto shown : {DayShow::NoStoryOrCustomization, DayShow::CustomizationOnly, DayShow::DialoguesOnly}) {
        const auto tasks = Begin(shown);
        const int price = Day().GetStars();
        EXPECT_EQ(price, 7);
        if (shown != DayShow::NoStoryOrCustomization) game.Play("tap skipAll");
        for (int second = 0; second < 10 && IsPlaying(); ++second) game.Seconds(1);
        EXPECT_FALSE(IsPlaying());
        EXPECT_EQ(Check(IdsOf(tasks)), static_cast<int>(tasks.size()));
        EXPECT_EQ(Stars(), stars - price);
        EXPECT_EQ(Main().CurrentChapter(), 1);
        EXPECT_EQ(Main().GetActiveTasks(), std::vector{Main().AllTasks().back()});
        EXPECT_TRUE(Day().GetTasks().empty());
        EXPECT_EQ(game.Get<map::PropsModel>().GetPropSkin("Cake"), 1) << "nobody has asked him what becomes of it";
    }
}

TEST_F(WholeDayTest, WhereverHeLosesTheGameEachTaskIsPaidAndDoneOrOpenAndFree) {
    struct Moment {
        DayShow shown;
        int skips, frames, done;
    };
    using enum DayShow;
    for (auto [shown, skips, frames, done] : {Moment{NoStoryOrCustomization, 0, 20, 0},
                                              {NoStoryOrCustomization, 0, 80, 6},
                                              {CustomizationOnly, 1, 40, 1},
                                              {DialoguesOnly, 0, 110, 0},
                                              {DialoguesOnly, 2, 50, 2}}) {
        SCOPED_TRACE(fmt::format("{} after {} tasks and {} frames", static_cast<int>(shown), skips, frames));
        Enter();
        const auto tasks = IdsOf(Begin(shown));
        for (int i = 0; i < skips; ++i) {
            game.Frames(150);
            game.Get<TaskRunEvents>().SkipClicked.Raise();
        }
        game.Frames(frames);
        game.Kill();
        Enter();
        EXPECT_EQ(Check(tasks), done);
    }
}

TEST_F(WholeDayTest, WhoLocksThePhoneAtItsEndFindsTheMorningTheNextDay) {
    Enter();
    auto left = Begin(DayShow::NoStoryOrCustomization).size();
    On done{game.Get<StoryEvents>().TaskCompleted, [&](auto& task) { left -= task.StorylineId == "Main"; }};
    while (left > 0) game.Frames(1);
    game.Frames(2);
    map::MapLighting::SetDarkness(1);
    game.Play("phone.lock 86400");
    ASSERT_TRUE(IsPlaying()) << "the buttons come back";
    while (IsPlaying()) game.Frames(1);
    game.Frames(1);
    EXPECT_EQ(map::MapLighting::Darkness(), 0);
}

TEST_F(WholeDayTest, WhatItNeedsIsFetchedBeforeItGetsDark) {
    Enter();
    game.Seconds(2);  // the map itself comes out of the dark
    bool isAsked = false;
    const On offline = game.Get<TaskRunner>().TaskRequested.Register([&](auto*) {
        isAsked = true;
        return [](this auto) -> Routine<bool> { co_return true; }();  // he would rather not wait
    });
    const auto tasks = IdsOf(Begin(DayShow::CustomizationOnly));
    auto& screen = game.Get<views::UIViewManager>();
    for (; !isAsked; game.Frames(1)) ASSERT_EQ(screen.FrontFill(), 0);
    while (IsPlaying()) game.Frames(1);
    EXPECT_EQ(Check(tasks), 0);
}

TEST_F(WholeDayTest, AFilmThatHeLeavesOutIsNotFetched) {
    constexpr int day = 3;
    Enter();
    game.Get<ChapterDownloads>();
    game.Get<persistence::UserSettings>().GetSettings<ReleasedChaptersState>()->MaxReleasedChapters["Main"] = day;
    Main().JumpTo(day);
    Main().JumpTo(day, *std::ranges::find(Main().AllTasks(), "4-Bridge", &ITaskInfo::TemplateFileName));
    game.Get<economy::InventoryService>().Set("star", stars, std::nullopt);
    game.Get<StoryEvents>().DayBought.Raise(DayShow::CustomizationOnly);
    game.Await<map::ChoosePropView>();
    EXPECT_FALSE(game.Get<content::ExistenceQuerier>().IsAssetBundleCached({video::BundleOf("OldDays"), {}}));
}

TEST_F(WholeDayTest, HeMaySkipAllAlsoAfterHeWasAsked) {
    Enter();
    Begin(DayShow::CustomizationOnly);
    game.Await<map::ChoosePropView>();  // with a button of its own for that
    auto& button = *game.View<SkipView>()->GetObject().FindBelow<SkipAllButton>(engine::Inactive::Include);
    ui::GetButton(button)->Clicked.Raise(*ui::GetButton(button));
    EXPECT_TRUE(Day().isAllSkipped);
}

TEST_F(WholeDayTest, TheBackKeyDoesNotAskAListenerWhetherHeLeaves) {
    Enter();
    Begin(DayShow::DialoguesOnly);
    for (int second = 0; second < 20 && IsPlaying(); ++second) {
        for (bool isDown : {true, false}) {
            engine::Input::KeyChanged(engine::Key::Escape, isDown);
            game.Seconds(0.5f);
        }
        ASSERT_FALSE(engine::Scene::FindFirst<home::QuitGameFromMapView>()) << "after " << second << " seconds";
    }
}

TEST(OnlyChoicesTest, TheCameraMovesOnlyFromOneQuestionToTheNextAndRestsOnWhatWasBuilt) {
    auto made = engine::Template::Make("Task");
    auto& task = made->Root().Add<MapTask>();
    auto add = [&]<class T>(T*) { made->Root().Add<T>(); };
    MapActionZoom* zoom = nullptr;
    MapActionChoose* choose = nullptr;
    MapActionChangeProp* change = nullptr;
    MapActionDialog* dialog = nullptr;
    MapActionWait* wait = nullptr;
    add(wait), add(zoom), add(choose), add(zoom), add(change), add(choose), add(zoom), add(wait), add(dialog),
        add(wait);
    const auto decide = OnlyChoices(task);
    std::vector<CustomSkipMapActionOption> decided;
    for (auto* action : task.GetActions()) decided.push_back(decide(*action));
    using enum CustomSkipMapActionOption;
    EXPECT_EQ(decided, (std::vector{ForceSkip, ForceSkip, Default, SkipIfPossible, Default, Default, ForceSkip, Default,
                                    ForceSkip, ForceSkip}));
}
