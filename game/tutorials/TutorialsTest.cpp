#include "game/tutorials/Tutorials.h"

#include "engine/assets/Resources.h"
#include "engine/graphics/Device.h"
#include "game/analytics/Analytics.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/LogTestTypes.h"
#include "game/home/HomeStory.h"
#include "game/home/MapButtons.h"
#include "game/ui/UICamera.h"

using namespace tutorials;

namespace {

class TutorialsTest : public testing::Test {
protected:
    TutorialsTest() {
        on = On(game.Get<Tutorials>().Ended, [this](auto& definition, auto*) { ended += definition.name + " "; });
    }
    static UIView& Show(features::TestGame& game, const std::string& name) {
        Object& object = Object::Create(name + "(Clone)");
        object.SetActive(false);
        object.Add<ui::UIElement>().mSize = {640, 960};
        auto& view = object.Add<UIView>();
        AddButton(object, "yes", -200);
        AddButton(object, "no", 200);
        game.Get<views::UIViewManager>().ShowViewInstance(view);
        return view;
    }
    static ui::UIButton& AddButton(Object& view, const char* name, float y) {
        Object& made = engine::Resources::Load<engine::Template>("Kinds/button")->Create(&view);
        made.name = name;
        made.SetLayerBelow(view.layer);
        made.transform.SetLocalPosition({0, y, 0});
        return *made.Get<ui::UIButton>();
    }
    static ui::UIButton& ButtonOf(const UIView& view, const char* name) {
        return *view.GetObject().FindChild(name)->Get<ui::UIButton>();
    }
    static TutorialDefinition Define(const std::string& name, const std::string& view, const std::string& target) {
        return {.name = name,
                .steps = {{.stepName = "one", .viewName = view, .message = "Tap!", .target = target}},
                .persistId = name};
    }

    features::TestGame game;
    Tutorials& tutorials = game.Get<Tutorials>();
    std::string ended;
    On on;
};

}  // namespace

TEST_F(TutorialsTest, OnlyWhatIsLitCanBeTappedUntilItWas) {
    UIView& view = Show(game, "Dialog");
    auto &yes = ButtonOf(view, "yes"), &no = ButtonOf(view, "no");
    no.SetEnabled(false);
    int clicks = 0;
    On clicked{yes.Clicked, [&] { ++clicks; }}, other{no.Clicked, [&] { clicks += 100; }};
    ASSERT_TRUE(tutorials.TryToRunTutorialDefinition(Define("first", "Dialog", "yes")));
    EXPECT_FALSE(tutorials.TryToRunTutorialDefinition(Define("second", "Dialog", "no"))) << "one at a time";
    game.Seconds(1);
    EXPECT_TRUE(tutorials.IsOnScreen());
    game.Play("tap no");
    EXPECT_EQ(ended, "");
    game.Play("tap yes");
    game.Seconds(1);
    EXPECT_EQ(clicks, 1);
    EXPECT_EQ(ended, "first ");
    EXPECT_TRUE(tutorials.HasCompletedTutorial("first"));
    EXPECT_TRUE(yes.IsEnabled() && !no.IsEnabled()) << "as they were";
    EXPECT_EQ(game.Get<views::UIViewManager>().Layers().size(), 1u);
    EXPECT_FALSE(ui::UICamera::InputDisabled());
    EXPECT_FALSE(tutorials.TryToRunTutorialDefinition(Define("first", "Dialog", "yes"))) << "once is enough";
}

// As when a new booster is still on its way to the button that the hint is about.
TEST_F(TutorialsTest, NobodyIsAskedToTapWhileNoTapCounts) {
    Show(game, "Dialog");
    ui::InputLock flight;
    tutorials.TryToRunTutorialDefinition(Define("first", "Dialog", "yes"));
    game.Seconds(1);
    EXPECT_FALSE(tutorials.IsOnScreen());
    flight.Release();
    game.Seconds(0.1f);
    EXPECT_TRUE(tutorials.IsOnScreen());
}

TEST_F(TutorialsTest, WhatComesFromATemplateIsFoundByItsName) {
    UIView& view = Show(game, "Dialog");
    Object& made = Object::Create("Gift(Clone)", &Object::Create("row(Clone)", &view.GetObject()));
    for (auto* path : {"Gift", "Gift(Clone)", "row/Gift", "row(Clone)/Gift", "row/Gift(Clone)"})
        EXPECT_EQ(FindInView(view, path), &made) << path;
    for (auto* path : {"", "Gif", "Gift/row", "row/yes", "(Clone)"}) EXPECT_FALSE(FindInView(view, path)) << path;
}

TEST_F(TutorialsTest, TheLogNamesWhatALessonWaitsFor) {
    foundation::LogLines log;
    Show(game, "Dialog");
    ASSERT_TRUE(tutorials.TryToRunTutorialDefinition(Define("first", "Dialog", "maybe")));
    game.Seconds(2);
    EXPECT_FALSE(log.Text().contains("waits for"));
    game.Seconds(10);
    EXPECT_EQ(log.Text(), "Tutorials: 'first' waits for 'maybe' in Dialog\n") << "once";
}

TEST_F(TutorialsTest, ALessonWhoseButtonIsMissingKeepsNoOtherAway) {
    auto& all = engine::Resources::Load<TutorialsDatabase>("TutorialsDatabase")->tutorialDefinitions;
    const OnExit restore{[&, before = all] { all = before; }};
    all = {Define("first", "Dialog", "maybe"), Define("second", "Dialog", "yes")};
    Show(game, "Dialog");
    game.Seconds(4);
    EXPECT_FALSE(tutorials.IsOnScreen());
    tutorials.TryToRunAllTutorials();  // as with the next view
    game.Seconds(1);
    ASSERT_TRUE(tutorials.IsOnScreen());
    EXPECT_EQ(tutorials.RunningTutorial()->name, "second");
}

// Or it would take a gift, or begin a film, for who wants to leave.
TEST_F(TutorialsTest, TheBackKeyPutsAHintAwayAndDoesNothingElse) {
    UIView& view = Show(game, "Dialog");
    auto &yes = ButtonOf(view, "yes"), &no = ButtonOf(view, "no");
    no.clickOnEscapeKey = true;
    int clicks = 0, left = 0;
    On clicked{yes.Clicked, [&] { ++clicks; }}, closed{no.Clicked, [&] { ++left; }};
    const auto hint = Define("first", "Dialog", "yes");
    tutorials.TryToRunTutorialDefinition(hint);
    game.Seconds(1);
    game.Play("key escape\nwait 1");
    EXPECT_EQ(clicks + left, 0);
    EXPECT_EQ(ended, "first ");
    EXPECT_FALSE(tutorials.TryToRunTutorialDefinition(hint)) << "he doesn't want it";
    game.Play("key escape\nwait 1");
    EXPECT_EQ(left, 1);
    EXPECT_FALSE(tutorials.HasCompletedTutorial("first")) << "after the next start he may";
    game.Play("tap yes\nwait 1");
    EXPECT_TRUE(tutorials.HasCompletedTutorial("first")) << "he can do it without";
    tutorials.TryToRunTutorialDefinition(Define("words", "Dialog", ""));
    game.Seconds(1);
    game.Play("key escape\nwait 1");
    EXPECT_TRUE(tutorials.HasCompletedTutorial("words")) << "he has read them";
}

TEST_F(TutorialsTest, TheHandStaysOnWhatIsLitWhenTheWindowChanges) {
    Object& yes = *Show(game, "Dialog").GetObject().FindChild("yes");
    ui::GetElement(yes)->autoSizing = ui::UIAutoSizing::BottomAnchor;
    tutorials.TryToRunTutorialDefinition(Define("first", "Dialog", "yes"));
    game.Seconds(1);
    auto* above = game.Get<views::UIViewManager>().Layers().back()->View.Get();
    const Object& hand = *above->GetObject().FindAnywhereBelow("hand");
    const auto way = [&] { return Vec2(hand.transform.Position() - yes.transform.Position()); };
    const Vec2 before = way();
    const float place = yes.transform.Position().y;
    const Vec2 screen = engine::Device::ScreenSize();
    engine::Device::SetScreenSize(screen * Vec2(1, 1.3f));
    game.Seconds(0.2f);
    EXPECT_NE(yes.transform.Position().y, place);
    EXPECT_EQ(way(), before);
    engine::Device::SetScreenSize(screen);
}

// Who drags the list away would look for the button in vain.
TEST_F(TutorialsTest, ListsStandStillWhileSomethingIsLit) {
    Object& list = Object::Create("list", &Show(game, "Dialog").GetObject());
    list.Add<ui::UIScrollablePanel>();
    const auto& drags = *list.Get<engine::BoxCollider>();
    tutorials.TryToRunTutorialDefinition(Define("first", "Dialog", "yes"));
    game.Seconds(1);
    EXPECT_FALSE(drags.IsEnabled());
    game.Play("tap yes");
    game.Seconds(1);
    EXPECT_TRUE(drags.IsEnabled());
}

TEST_F(TutorialsTest, WhatLiesFurtherDownInAListIsBroughtIntoSight) {
    Object& view = Show(game, "Dialog").GetObject();
    Object& object = engine::Resources::Load<engine::Template>("Kinds/list")->Create(&view);
    object.SetLayerBelow(view.layer);
    auto& list = *object.Get<ui::UIListPanel>();
    list.BeginAdding();
    for (int i = 0; i < 20; ++i) {
        auto& row = AddButton(object, i == 15 ? "wanted" : "other", 0);
        list.AddToContent(*ui::GetElement(row.GetObject()));
    }
    list.EndAdding();
    tutorials.TryToRunTutorialDefinition(Define("first", "Dialog", "wanted"));
    game.Seconds(2);
    game.Play("tap wanted\nwait 1");
    EXPECT_EQ(ended, "first ");
}

TEST_F(TutorialsTest, AViewThatGoesEndsItsTutorialWhichIsThenNotDone) {
    UIView& view = Show(game, "Dialog");
    tutorials.TryToRunTutorialDefinition(Define("first", "Dialog", "yes"));
    game.Seconds(1);
    game.Get<views::UIViewManager>().CloseAll();
    game.Seconds(0.2f);
    EXPECT_EQ(ended, "first ");
    EXPECT_FALSE(tutorials.HasCompletedTutorial("first"));
    EXPECT_FALSE(ui::UICamera::InputDisabled());

    // One whose next view never comes gives way to others.
    auto lost = Define("lost", "Dialog", "yes");
    lost.steps.push_back({.viewName = "Never"});
    Show(game, "Dialog");
    ASSERT_TRUE(tutorials.TryToRunTutorialDefinition(lost));
    game.Seconds(1);
    game.Play("tap yes");
    game.Seconds(1);
    EXPECT_FALSE(tutorials.IsOnScreen()) << "pop-ups need not wait for it";
    EXPECT_FALSE(tutorials.TryToRunTutorialDefinition(Define("next", "Dialog", "no")));
    game.Seconds(3);
    EXPECT_TRUE(tutorials.TryToRunTutorialDefinition(Define("next", "Dialog", "no")));
    (void)view;
    EXPECT_FALSE(game.Get<analytics::Analytics>().Last("tutorialEnded")) << "nobody has finished it";
}

// As when a page of the shop turns while its hint is shown.
TEST_F(TutorialsTest, AButtonThatGoesTakesItsStepAlongAndWhatComesInItsPlaceCanBeTappedThen) {
    Object& view = Show(game, "Dialog").GetObject();
    tutorials.TryToRunTutorialDefinition(Define("first", "Dialog", "yes"));
    game.Seconds(1);
    auto& buy = AddButton(view, "buy", 0);
    int bought = 0;
    On clicked{buy.Clicked, [&] { ++bought; }};
    game.Play("tap buy");
    EXPECT_EQ(bought, 0) << "only what is lit can be tapped";
    view.FindChild("yes")->Destroy();
    game.Seconds(0.2f);
    EXPECT_EQ(ended, "first ");
    EXPECT_FALSE(tutorials.HasCompletedTutorial("first"));
    game.Play("tap buy");
    EXPECT_EQ(bought, 1);
    EXPECT_TRUE(view.FindChild("no")->Get<ui::UIButton>()->IsEnabled());
}

// As when his progress comes from the cloud only now, and with it a scene that waits.
TEST_F(TutorialsTest, AStoryThatBeginsTakesTheHintOverTheMapAlong) {
    auto& map = game.ShowMap();
    game.Seconds(1);
    tutorials.TryToRunTutorialDefinition(Define("first", "MainMapButtonsView", ""));
    game.Seconds(1);
    ASSERT_TRUE(tutorials.IsOnScreen());
    Fiber hiding(map.UI.HideUI());
    game.Seconds(1);
    EXPECT_EQ(ended, "first ");
    EXPECT_FALSE(tutorials.HasCompletedTutorial("first"));
    EXPECT_FALSE(ui::UICamera::InputDisabled());
}

TEST_F(TutorialsTest, TheFirstThingToDoIsToPlay) {
    game.Get<ViewTutorialsClientSystem>();
    game.Get<home::LevelFlowPlayButtonSystem>();
    game.Get<home::HomeStory>();
    game.ShowMap();
    game.Seconds(6);  // the story's first scene
    ASSERT_TRUE(tutorials.RunningTutorial());
    EXPECT_EQ(tutorials.RunningTutorial()->name, "CompleteIntro");
    bool breaksFlow = false;
    Fiber popUps(game.Get<ViewTutorialsClientSystem>().WaitForTutorial(breaksFlow));
    game.Play("tap Play");
    game.Seconds(0.2f);
    EXPECT_TRUE(breaksFlow && popUps.IsTerminated());
    EXPECT_EQ(ended, "CompleteIntro ");

    int asked = 0;
    tutorials.AddCondition("once", [&] { return ++asked > 0; });
    EXPECT_THROW(tutorials.AddCondition("once", [] { return true; }), std::logic_error);
    auto unknown = Define("unknown", "MainMapButtonsView", "Play");
    unknown.tutorialConditionId = "Nobody/KnowsIt";
    EXPECT_FALSE(tutorials.TryToRunTutorialDefinition(unknown));
    tutorials.AddBlocker([] { return true; });
    EXPECT_FALSE(tutorials.TryToRunTutorialDefinition(Define("any", "MainMapButtonsView", "Play")));
}

// As the gift for who has just updated the game.
TEST_F(TutorialsTest, AHintThatIsStillOnItsWayComesBeforePopUps) {
    for (int start = 0; start < 2; ++start) {  // after the story's first scene, and at once
        game.Away(60);
        game.Get<ViewTutorialsClientSystem>();
        game.Get<home::HomeStory>();
        bool hasPoppedUp = false;
        const liveops::NoBreakPopUp news{game.Get<liveops::Placements>(), "News", liveops::Turn::News,
                                         [&](auto&) -> Routine<> {
                                             hasPoppedUp = true;
                                             return {};
                                         }};
        game.ShowMap();
        game.Seconds(6);
        EXPECT_TRUE(game.Get<Tutorials>().IsOnScreen());
        EXPECT_FALSE(hasPoppedUp);
    }
}

TEST_F(TutorialsTest, AStarIsSpentOnceThereAreEnoughForTheFirstTask) {
    game.Get<ConfigurationService>().Update(Json::Parse(R"({"StartChapter": {"Chapter": 3}})"));  // it costs two there
    auto& lessons = game.Get<ViewTutorialsClientSystem>();
    game.Get<home::HomeStory>();
    game.ShowMap();
    auto& story = game.Get<story::StorylineProgressionCollection>().GetMainStorylineProgression();
    const auto& task = *story.AllTasks()[1];
    ASSERT_EQ(task.StarsRequired, 2);
    story.SetTaskActive(task);
    for (int won : {0, 1, 2, 3}) {
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(won);
        EXPECT_EQ(lessons.IsAt(true, 1), won == 2) << won;
        EXPECT_EQ(lessons.IsAt(false, 1), won == 0) << won;
    }
}

TEST_F(TutorialsTest, WhoSwitchesThemOffHasNoneAfterTheNextStartEither) {
    AllowTutorials(false);
    game.Away(60);
    Show(game, "Dialog");
    auto& after = game.Get<Tutorials>();
    EXPECT_FALSE(after.TryToRunTutorialDefinition(Define("first", "Dialog", "yes")));
    AllowTutorials(true);
    EXPECT_TRUE(after.TryToRunTutorialDefinition(Define("first", "Dialog", "yes")));
}

// Or it would come again and again.
TEST_F(TutorialsTest, ALessonIsDoneUnlessItsFeatureShouldKeepThatAndIsNotThere) {
    auto& all = engine::Resources::Load<TutorialsDatabase>("TutorialsDatabase")->tutorialDefinitions;
    const auto authored = all;
    OnExit restore{[&] { all = authored; }};
    tutorials.AddModel("KeepsNothingItself", {});
    for (auto* model : {"", "DefaultTutorialModel", "KeepsNothingItself", "Nobody"}) {
        auto lesson = Define(fmt::format("kept by '{}'", model), "Dialog", "yes");
        lesson.tutorialModelId = model;
        all.push_back(lesson);
        tutorials.SetCompletedTutorial(lesson.persistId, true);
        EXPECT_EQ(tutorials.HasCompletedTutorial(lesson.persistId), model != std::string_view("Nobody")) << model;
    }
}

TEST_F(TutorialsTest, StatisticsTellAllLessonsAndTheirStepsApart) {
    std::set<std::string> known;
    for (auto& definition : engine::Resources::Load<TutorialsDatabase>("TutorialsDatabase")->tutorialDefinitions) {
        EXPECT_TRUE(!definition.stepsFolderGuid.empty() && known.insert(definition.stepsFolderGuid).second)
            << definition.name << " needs a stepsFolderGuid of its own, such as 'wheel-1'";
        for (auto& step : definition.steps)
            EXPECT_TRUE(!step.stepName.empty() && known.insert(definition.name + "/" + step.stepName).second)
                << "Each step of " << definition.name << " needs a stepName of its own";
    }
}
