#include "game/story/StoryScreens.h"

#include "engine/assets/Resources.h"
#include "engine/graphics/Device.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Crop.h"
#include "engine/scene/Outline.h"
#include "engine/scene/Template.h"
#include "engine/skeleton/SkeletalAnimation.h"
#include "game/composition/FoundationSystems.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/Localization.h"
#include "game/home/HomeScreen.h"
#include "game/map/Definitions.h"
#include "game/map/Map.h"
#include "game/map/MapCamera.h"
#include "game/persistence/UserSettings.h"
#include "game/story/Actions.h"
#include "game/story/Story.h"
#include "game/story/TaskPanel.h"
#include "game/story/spare/BlackBarSlave.h"
#include "game/story/spare/ChapterNumbers.h"
#include "game/story/spare/DialogNames.h"
#include "game/ui/Button.h"
#include "game/ui/UICamera.h"
#include "game/video/Video.h"
#include "game/views/MultiLabel.h"

using namespace story;

namespace {

struct StoryScreensTest : testing::Test {
    StoryScreensTest() {
        game.Get<StorySystem>();
        run.emplace(task, info, game.ShowMap());
    }

    template <class T> T& Action() { return task.GetObject().Add<T>(); }
    MapAction& ShowTemplate(const char* path) {
        auto& show = Action<MapActionShowTemplate>();
        show.shown = content::StreamingAsset(path);
        return show;
    }
    MapActionHideTemplate& HideTemplateAfterTap() {
        auto& hide = Action<MapActionHideTemplate>();
        hide.tapToContinue = true;
        return hide;
    }
    Routine<> Play(MapAction& action) { return game.Get<MapActionLogicRegistry>().Run(action, *run); }
    engine::Object& AddToMap(const char* place) {
        auto& area = engine::Template::Read(engine::ReadOutline(place, "place"), "place")->Create();
        run->Map.GetMap().AddArea(area);
        return area;
    }
    void FindFirstPlace() {  // of a search
        auto& view = game.Await<MultiTapView>();
        game.Frames(2);
        auto& place = *view.GetObject().FindAllBelow<ui::UIButton>().front();
        place.Clicked.Raise(place);
    }
    float Black() { return game.Get<views::UIViewManager>().FrontFill(); }
    void EndTask() { game.Get<StoryEvents>().TaskEnded.Raise(info); }

    features::TestGame game;
    MapTask& task = engine::Object::Create("Task").Add<MapTask>();
    ITaskInfo info;
    std::optional<TaskRunContext> run;
};

}  // namespace

TEST_F(StoryScreensTest, BarsFollowTheEdgesOfTheWindow) {
    const Vec2 usual = engine::Device::ScreenSize();
    const OnExit restore{[=] { engine::Device::SetScreenSize(usual); }};
    Fiber bars(Play(Action<MapActionShowBars>()));
    game.Seconds(0.5f);
    for (Vec2 window : {usual, {720, 1700}, {1600, 900}}) {
        engine::Device::SetScreenSize(window);
        game.Frames(3);
        const auto& view = *game.View<BarsView>();
        const Vec2 screen = ui::GetElementSize(view.GetObject()), bar = view.topBarWidget->Size();
        EXPECT_NEAR(view.topBarWidget->GetTransform().LocalPosition().y + bar.y / 2, screen.y / 2, 1) << window.y;
        EXPECT_GE(bar.x, screen.x);
    }
}

TEST_F(StoryScreensTest, BarsStayUntilTheTaskEnds) {
    auto top = [&] { return game.View<BarsView>()->topBarWidget->GetTransform().LocalPosition().y; };
    Fiber first(Play(Action<MapActionShowBars>()));
    const float out = top();
    game.Seconds(0.5f);
    EXPECT_TRUE(first.IsTerminated());
    const float in = top();
    EXPECT_LT(in, out - 50);
    Fiber again(Play(Action<MapActionShowBars>()));
    EXPECT_TRUE(again.IsTerminated()) << "they are there already";
    Fiber hiding(Play(Action<MapActionHideBars>()));
    game.Frames(3);
    hiding.Terminate();
    EXPECT_EQ(top(), out) << "a slide that is cut off arrives all the same";
    Fiber shown(Play(Action<MapActionShowBars>()));
    game.Seconds(0.5f);
    Fiber leaving(Play(Action<MapActionHideBars>())), back(Play(Action<MapActionShowBars>()));
    game.Seconds(0.5f);
    EXPECT_EQ(top(), in) << "they turn round on their way";
    EndTask();
    game.Frames(2);
    EXPECT_FALSE(game.View<BarsView>());
}

TEST_F(StoryScreensTest, WhoStillTalksIsReadToTheEndBeforeThePlayerIsAsked) {
    const auto top = [&] { return game.View<BarsView>()->topBarWidget->GetTransform().LocalPosition().y; };
    AddToMap(R"(object garden +MapArea
    object Seat +MapObjectID +MapProp defaultVariationID=0
        object Broken +MapPropVariation id=0
        object Mended +MapPropVariation id=1 icon=Seat)");
    auto& choose = Action<MapActionChoose>();
    choose.mapDecorationId = "Seat";
    for (MapAction* asks :
         std::vector<MapAction*>{&choose, &Action<MapActionMultiTap>(), &Action<MapActionImageReveal>()}) {
        SCOPED_TRACE(engine::Type::Of(*asks).Name());
        Fiber bars(Play(Action<MapActionShowBars>()));
        game.Seconds(0.5f);
        const float in = top();
        auto& line = Action<MapActionDialog>();
        line.text = "Well, listen to that.";
        Fiber talk(Play(line)), asked(Play(*asks));
        game.Seconds(2);
        EXPECT_EQ(top(), in);
        game.View<DialogOverlayView>()->Dismissed.Raise();
        game.Seconds(2);
        EXPECT_GT(top(), in);
        EXPECT_FALSE(game.View<DialogOverlayView>());
    }
}

TEST_F(StoryScreensTest, NothingGoesForAThingThatNeverComes) {
    Fiber bars(Play(Action<MapActionShowBars>()));
    auto& line = Action<MapActionDialog>();
    line.text = "Well, listen to that.";
    Fiber talk(Play(line));
    game.Seconds(5);
    game.View<DialogOverlayView>()->Dismissed.Raise();
    const float in = game.View<BarsView>()->topBarWidget->GetTransform().LocalPosition().y;
    auto& choose = Action<MapActionChoose>();
    choose.mapDecorationId = "Nowhere";
    Fiber asked(Play(choose));
    game.Seconds(12);
    EXPECT_TRUE(asked.IsTerminated());
    EXPECT_TRUE(game.View<DialogOverlayView>());
    EXPECT_EQ(game.View<BarsView>()->topBarWidget->GetTransform().LocalPosition().y, in);
}

TEST_F(StoryScreensTest, ALineThatIsSkippedGoesAlsoIfNobodyIsAskedNext) {
    auto& line = Action<MapActionDialog>();
    line.text = "Well, listen to that.";
    auto& next = Action<MapActionWaitForAreasLoad>();
    auto& last = Action<MapActionWait>();
    last.Delay = 60;
    ActionsRunner player(std::make_shared<TaskRunContext>(task, info, run->Map), game.Get<MapActionLogicRegistry>(),
                         game.Get<TaskRunEvents>(), game.Get<SkipController>());
    Fiber playing{FiberBucket::Update};
    playing.Start(player.RunActions({&line, &next, &last}));
    game.Seconds(1);
    EXPECT_TRUE(game.View<DialogOverlayView>());
    game.Get<TaskRunEvents>().SkipClicked.Raise();
    game.Seconds(1);
    EXPECT_FALSE(game.View<DialogOverlayView>());
    EXPECT_FALSE(playing.IsTerminated());
}

TEST_F(StoryScreensTest, ATalkEndsWhenTheWholeScreenGoes) {
    auto& dialogs = game.Get<DialogPlayer>();
    for (const bool isLeaving : {false, true}) {
        SCOPED_TRACE(isLeaving);
        Fiber talk(dialogs.Say(&*run, "Odrin", "", "Well, listen to that."));
        game.Frames(5);
        if (isLeaving) {
            talk.Terminate();
            talk.Start(dialogs.CloseDialog());
            game.Frames(2);
        }
        game.Get<views::UIViewManager>().CloseAll();
        game.Frames(3);
        EXPECT_TRUE(talk.IsTerminated());
        EXPECT_FALSE(dialogs.IsDialogRunning());
    }
}

TEST_F(StoryScreensTest, WhatStandsOnABarMovesWithIt) {
    auto& words = engine::Object::Create("words");
    words.transform.SetLocalPosition({7, 1, -3});
    words.Add<BlackBarSlave>().isTop = true;
    game.Frames(1);
    EXPECT_EQ(words.transform.Position(), Vec3(7, 1, -3)) << "there are no bars";
    Fiber bars(Play(Action<MapActionShowBars>()));
    float before = 1e6f;
    for (int i = 0; i < 3; ++i) {
        game.Seconds(0.1f);
        const Vec3 place = words.transform.Position();
        EXPECT_LT(place.y, before);
        before = place.y;
        EXPECT_EQ(place, Vec3(Vec2(game.View<BarsView>()->topBarWidget->GetTransform().Position()), -3));
    }
}

TEST_F(StoryScreensTest, APictureTakesThePlaceOfTheMap) {
    auto& map = run->Map.GetMap();
    auto& show = Action<MapActionShowImage>();
    show.image = content::StreamingAsset("Story/LetterDry");
    Fiber shown(Play(show));
    EXPECT_FALSE(map.Visible());
    game.Seconds(1);
    EXPECT_EQ(Black(), 0);
    EXPECT_TRUE(game.View<StoryImageView>());
    Fiber hidden(Play(Action<MapActionHideImage>()));
    game.Seconds(2);
    EXPECT_TRUE(map.Visible());
    EXPECT_FALSE(game.View<StoryImageView>());
    EXPECT_EQ(Black(), 0);
}

TEST_F(StoryScreensTest, APictureThatHasToBeFetchedIsBlackUntilThen) {
    auto& show = Action<MapActionShowImage>();
    show.image = content::StreamingAsset("StillFar");
    Fiber shown(Play(show));
    game.Seconds(1);
    EXPECT_EQ(game.View<StoryImageView>()->image->color, Color(0, 0, 0, 1));
}

TEST_F(StoryScreensTest, TheNextPictureIsBetweenTheSameBars) {
    Fiber bars(Play(Action<MapActionShowBars>()));
    game.Seconds(1);
    for (const bool keepsBars : {false, true}) {
        SCOPED_TRACE(keepsBars);
        auto& first = Action<MapActionShowImage>();
        first.preserveBlackBars = keepsBars;
        for (auto* picture : {&first, &Action<MapActionShowImage>()}) {
            Fiber shown(Play(*picture));
            game.Seconds(1);
            const bool isBetween = game.Get<views::UIViewManager>().GetTopLayerView() == &*game.View<BarsView>();
            EXPECT_EQ(isBetween, keepsBars);
        }
        Fiber hidden(Play(Action<MapActionHideImageWithoutFading>()));
        game.Seconds(1);
    }
}

TEST_F(StoryScreensTest, WhatComesWhileAPictureFadesStays) {
    auto& show = Action<MapActionShowImage>();
    for (const bool showsNext : {true, false}) {
        SCOPED_TRACE(showsNext);
        Fiber shown(Play(show));
        game.Seconds(1);
        Fiber hidden(Play(Action<MapActionHideImage>()));
        game.Seconds(0.2f);
        Fiber next(showsNext ? Play(show) : Play(Action<MapActionHideImageWithoutFading>()));
        game.Seconds(2);
        EXPECT_EQ(static_cast<bool>(game.View<StoryImageView>()), showsNext);
        EXPECT_EQ(run->Map.GetMap().Visible(), !showsNext);
        EXPECT_EQ(Black(), 0);
    }
}

TEST_F(StoryScreensTest, APictureThatATaskForgetsFadesAtItsEnd) {
    Fiber shown(Play(Action<MapActionShowImage>()));
    game.Seconds(1);
    Fiber end(game.Get<TaskRunEvents>().TaskRunEnded.InvokeAll({nullptr, &info, false}));
    game.Seconds(0.25f);
    EXPECT_TRUE(Black() > 0 && Black() < 1);
    game.Seconds(2);
    EXPECT_TRUE(end.IsTerminated());
    EXPECT_TRUE(run->Map.GetMap().Visible());
    EXPECT_FALSE(game.View<StoryImageView>());
    EXPECT_EQ(Black(), 0);
}

TEST_F(StoryScreensTest, WhoeverSkipsAPictureIsNotLeftInTheDark) {
    game.Get<views::UIViewManager>().SetFrontFill(1);  // it would have come out of the dark
    run->IsSkipping = true;
    Fiber shown(Play(Action<MapActionShowImage>()));
    EXPECT_EQ(Black(), 0);
    EXPECT_FALSE(game.View<StoryImageView>());
}

TEST_F(StoryScreensTest, WhoeverSkipsWhatCoversTheMapSeesItForWhatComesNext) {
    auto& show = ShowTemplate("Story/TreasureMapView");
    auto& hide = HideTemplateAfterTap();
    auto& search = Action<MapActionInterruptSkip>();
    auto& next = Action<MapActionWait>();
    next.Delay = 60;
    const auto context = std::make_shared<TaskRunContext>(task, info, run->Map);
    for (float seconds : {0.3f, 2.f}) {  // while it comes, and while it waits for a tap
        SCOPED_TRACE(seconds);
        ActionsRunner player(context, game.Get<MapActionLogicRegistry>(), game.Get<TaskRunEvents>(),
                             game.Get<SkipController>());
        Fiber playing{FiberBucket::Update};
        playing.Start(player.RunActions({&show, &hide, &search, &next}));
        game.Seconds(seconds);
        EXPECT_TRUE(game.View<MapActionTemplateView>());
        EXPECT_FALSE(run->Map.GetMap().Visible());
        game.Get<TaskRunEvents>().SkipClicked.Raise();
        game.Seconds(1);
        EXPECT_FALSE(context->IsSkipping);
        EXPECT_FALSE(game.View<MapActionTemplateView>());
        EXPECT_TRUE(run->Map.GetMap().Visible());
        EXPECT_EQ(Black(), 0);
    }
}

TEST_F(StoryScreensTest, NobodyWaitsForATapOnWhatAFilmHasReplaced) {
    auto& show = ShowTemplate("Story/TreasureMapView");
    auto& hide = HideTemplateAfterTap();
    auto& film = Action<MapActionPlayVideo>();
    film.video = "OldDays";
    Fiber shown(Play(show));
    game.Seconds(2);
    Fiber waiting(Play(hide)), playing(Play(film));
    game.Seconds(2);
    EXPECT_TRUE(waiting.IsTerminated());
    EXPECT_TRUE(game.View<video::PlayVideoView>()) << "it goes on";
}

TEST_F(StoryScreensTest, AFilmThatIsCutOffLeavesTheMap) {
    auto& film = Action<MapActionPlayVideo>();
    film.video = "OldDays";
    for (float seconds : {0.2f, 0.7f, 3.f}) {
        SCOPED_TRACE(seconds);
        Fiber shown(Play(film));
        game.Seconds(seconds);
        shown.Terminate();
        game.Frames(2);
        EXPECT_TRUE(run->Map.GetMap().Visible());
        EXPECT_FALSE(game.View<video::PlayVideoView>());
        EXPECT_EQ(Black(), 0);
    }
}

TEST_F(StoryScreensTest, APictureComesOffAnotherAsFarAsTheTaskSays) {
    auto& reveal = Action<MapActionImageReveal>();
    reveal.mode = MapActionImageReveal::ImageRevealMode::ControlledByMapActions;
    Fiber shown(Play(reveal));
    game.Seconds(0.25f);
    EXPECT_TRUE(Black() > 0 && Black() < 1) << "the map does not vanish at once";
    game.Seconds(1.5f);
    EXPECT_TRUE(shown.IsTerminated());
    EXPECT_EQ(Black(), 0);
    auto& step = Action<MapActionImageRevealSetProgress>();
    step.animationDuration = 0;
    for (float percentage : {50.f, 20.f}) {
        step.percentage = percentage;
        Fiber wiped(Play(step));
        const auto& edge = *game.View<ImageRevealView>()->edge;
        EXPECT_FLOAT_EQ((edge.place - edge.Start()) / (edge.End() - edge.Start()), percentage / 100);
    }
    step.percentage = 101;
    EXPECT_THROW(Fiber wiped(Play(step)), std::out_of_range);
    step.percentage = 100;
    step.animationDuration = 3;
    Fiber wiping(Play(step)), hidden(Play(Action<MapActionHideImageReveal>()));
    game.Seconds(4);
    EXPECT_TRUE(wiping.IsTerminated()) << "it does not mind that the picture has gone";
    EXPECT_FALSE(game.View<ImageRevealView>());
}

TEST_F(StoryScreensTest, AHandShowsEachPlayerHowToWipeAPictureUntilHeKnows) {
    const auto showsHand = [&] {
        Fiber shown(Play(Action<MapActionImageReveal>()));
        game.Seconds(2);
        const bool shows = game.View<ImageRevealView>()->tapAnimationParent->IsActive();
        game.Get<StoryEvents>().TaskEnded.Raise(info);
        game.Seconds(1);
        return shows;
    };
    EXPECT_TRUE(showsHand());
    for (int seen = 0; seen < 9; ++seen) showsHand();
    EXPECT_FALSE(showsHand());
    game.Get<persistence::UserSettings>().ReplaceByCloud({.UserId = "bob"});
    EXPECT_TRUE(showsHand());
}

TEST_F(StoryScreensTest, WhatFollowsTheLookOfAnotherThingArrivesBeforeOurEyes) {
    auto& area = AddToMap(R"(object garden +MapArea
    object BlueBloom +MapObjectID +MapProp defaultVariationID=0
        object None +MapPropVariation id=0
        object Wall +MapPropVariation id=1 +PropAnimator +PropBounceAnimation Duration=1 SquashAmount=[1,0.5,1])");
    game.Get<map::PropsModel>().SetPropSkin("BlueRose", 1);
    auto& sync = Action<MapActionSyncPropVariations>();
    sync.sourceMapPropId = "BlueRose";
    sync.destinationMapPropId = "BlueBloom";
    const Fiber bloom(Play(sync));
    EXPECT_TRUE(bloom.IsTerminated()) << "nobody waits for it";
    game.Seconds(0.5f);
    auto* rose = area.FindAnywhereBelow("Wall");
    EXPECT_TRUE(rose->IsActive());
    EXPECT_LT(rose->transform.LocalScale().y, 0.9f);
}

TEST_F(StoryScreensTest, APictureMayLieOnAnotherSurface) {
    auto& view = Create<StoryImageView>("Story/StoryImageView");
    auto& water = engine::Object::Create("Water", &view.GetObject()).Add<StoryPicture>();
    view.shadedMeshes = {&water};
    EXPECT_EQ(&view.Select("Water"), &water);
    EXPECT_FALSE(view.image->GetObject().IsActive());
    EXPECT_EQ(&view.Select("Fire"), view.image.Get()) << "there is none of that name";
    EXPECT_FALSE(water.GetObject().IsActive());
}

TEST_F(StoryScreensTest, OnSomeDaysALineHasWordsInOtherStyles) {
    game.Get<ConfigurationService>().Update(
        Json::Parse(R"({"DialogVariationConfig": {"UseMultiLabelSinceGivenStoryDay": true,
            "StoryDayToStartUsingMultiLabel": 12, "ExtraStoryDaysWithMultiLabel": [4]}})"));
    auto& dialogs = game.Get<DialogPlayer>();
    for (int day : {3, 4, 12}) {
        SCOPED_TRACE(day);
        info.Chapter = day;
        Fiber line(dialogs.Say(&*run, "Odrin", "", "It is <big>mine</big>!"));
        game.Frames(3);
        const auto view = game.View<DialogOverlayView>();
        ASSERT_TRUE(view);
        EXPECT_EQ(static_cast<bool>(view->richMessage), day != 3);
        EXPECT_FALSE(view->more->IsActive()) << "he still speaks";
        game.Seconds(4);
        EXPECT_TRUE(view->more->IsActive());
        if (day != 3) EXPECT_EQ(view->richMessage->LabelLines().at(0).at(1)->text, "mine");
        view->Dismissed.Raise();
        game.Frames(2);
        EXPECT_TRUE(line.IsTerminated());
        dialogs.Destroy();
    }
}

TEST_F(StoryScreensTest, NobodyHearsWhichDayItIsWhileSomeBeginOnAnother) {
    game.Get<ConfigurationService>().Update(Json::Parse(R"({"StartChapter": {"Chapter": 1}})"));
    auto& stories = game.Get<StorylineProgressionCollection>();
    stories.BuildStorylines();
    stories.InitializeStorylines();
    auto& main = stories.GetMainStorylineProgression();
    main.CompleteTask(*main.GetFirstPendingIntroTask());
    Fiber visit(game.Get<TaskPanel>().Show());
    EXPECT_EQ(game.Await<TaskPanelView>().day->text, "Today");
    visit.Terminate();
    for (auto& [said, isShown] : {std::pair("Day 2", false), {"Seven years ago", true}}) {
        SCOPED_TRACE(said);
        auto& title = Action<MapActionMessage>();
        title.message = said;
        Fiber shown(Play(title));
        game.Frames(3);
        EXPECT_EQ(static_cast<bool>(game.View<StoryMessageView>()), isShown);
        game.Seconds(5);
        EXPECT_TRUE(shown.IsTerminated());
        EXPECT_EQ(Black(), 0);
    }
}

TEST_F(StoryScreensTest, AllThatFoundPlacesChangeIsChangedWhateverIsTappedNext) {
    std::string outline = "object Garden +MapArea\n";
    for (const char* name : {"Well", "Arch", "Gate"})
        outline += fmt::format(
            "    object {} +MapObjectID +MapProp defaultVariationID=1 +PropBounceAnimation Duration=2 "
            "+PropAnimator\n        object Old +MapPropVariation id=1\n        object New "
            "+MapPropVariation id=2\n",
            name);
    const auto garden = engine::Template::Read(engine::ReadOutline(outline, "Garden"), "Garden");
    auto& map = run->Map.GetMap();
    map.AddArea(garden->Create());
    const auto count = [&] {
        return std::ranges::count_if(std::array{"Well", "Arch", "Gate"}, [&](const char* name) {
            return map.AreasService.GetMapComponent<map::MapProp>(name)->CurrentVariationId() == 2;
        });
    };
    auto& search = Action<MapActionMultiTap>();
    search.taps = {{.isCorrect = true, .changePropInfos = {{"Well", 2}, {"Arch", 2}}},
                   {.isCorrect = true, .changePropInfos = {{"Gate", 2}}}};
    Fiber found(Play(search));
    const auto view = Handle(&game.Await<MultiTapView>());
    game.Frames(2);
    const auto tap = [&] {
        auto& button = *view->GetObject().FindAllBelow<ui::UIButton>().front();
        button.Clicked.Raise(button);
        game.Frames(3);
    };
    EXPECT_EQ(count(), 0);
    tap();
    EXPECT_EQ(count(), 2) << "none waits for the other";
    tap();
    EXPECT_EQ(count(), 3);
    EXPECT_TRUE(found.IsTerminated()) << "nobody waits until they are built";
    const auto sparks = [&] {
        return view && std::ranges::any_of(view->GetObject().FindAllBelow<engine::ParticleSystem>(),
                                           [](auto* one) { return one->IsAlive(); });
    };
    EXPECT_TRUE(sparks()) << "they burn out";
    game.Seconds(2);
    EXPECT_FALSE(game.View<MultiTapView>());
}

TEST_F(StoryScreensTest, EachOfTwoFingersSetsOffWhatIsHiddenBelowIt) {
    std::string outline = "object Garden +MapArea\n";
    for (const char* name : {"Leaves", "Feathers"})
        outline += fmt::format(
            "    object {} +MapObjectID +PlayableParticleEffectMapComponent\n"
            "        particles some playOnStart=false looping=true\n",
            name);
    auto& map = run->Map.GetMap();
    map.AddArea(engine::Template::Read(engine::ReadOutline(outline, "Garden"), "Garden")->Create());
    auto& search = Action<MapActionMultiTap>();
    search.taps = {{.isCorrect = true, .tapVisualEffects = {"Leaves"}},
                   {.isCorrect = true, .tapVisualEffects = {"Feathers"}}};
    Fiber found(Play(search));
    auto& view = game.Await<MultiTapView>();
    game.Frames(2);
    for (auto* button : view.GetObject().FindAllBelow<ui::UIButton>()) button->Clicked.Raise(*button);
    game.Frames(2);
    for (const char* name : {"Leaves", "Feathers"})
        EXPECT_TRUE(map.AreasService.GetMapComponent<PlayableParticleEffectMapComponent>(name)->IsPlaying()) << name;
}

// Who has skipped to it is there before its place.
TEST_F(StoryScreensTest, WhatIsSearchedMayArriveLateOrNotAtAll) {
    auto& search = Action<MapActionMultiTap>();
    search.taps = {{.thing = "Well", .isCorrect = true}, {.thing = "Nowhere"}, {.thing = "Barrow"}};
    Fiber found(Play(search));
    game.Seconds(1);
    const auto read = engine::Template::Read(
        engine::ReadOutline(
            "object Yard +MapArea\n    object Well 300,0,-200 +MapObjectID\n    object Barrow +MapObjectID", "Yard"),
        "Yard");
    auto& map = run->Map.GetMap();
    map.AddArea(read->Create());
    map.AreasService.GetMapComponent<map::MapObjectID>("Barrow")->GetObject().SetActive(false);  // put away
    game.Seconds(6);
    const auto places = game.Await<MultiTapView>().GetObject().FindAllBelow<ui::UIButton>();
    ASSERT_EQ(places.size(), 1u) << "nobody looks for what is not there";
    EXPECT_EQ(places.front()->GetObject().name, "Well");
    places.front()->Clicked.Raise(*places.front());
    game.Frames(3);
    EXPECT_TRUE(found.IsTerminated());
}

// Else he would look for it for ever, also after the next start.
TEST_F(StoryScreensTest, WhatThePlayerLooksForIsInThePictureAndStaysThere) {
    AddToMap("object Yard +MapArea\n    object Well 900,0,-900 +MapObjectID\n    object Fox +MapObjectID +MapMoveable");
    const auto& areas = run->Map.GetMap().AreasService;
    auto& camera = *areas.GetMapComponent<map::MapMoveable>("Camera");
    auto& fox = *areas.GetMapComponent<map::MapMoveable>("Fox");
    fox.SetOut({-4000, 0, 0}, {});
    camera.Follow(&fox, 0, {}, map::MapMoveable::FollowBehaviour::LerpThenLock);
    game.Seconds(0.5f);
    auto& search = Action<MapActionMultiTap>();
    search.taps = {{.thing = "Well", .isCorrect = true}, {.tapLocation = {-3000, 0}}};
    Fiber found(Play(search));
    const auto& view = game.Await<MultiTapView>();
    game.Frames(2);
    EXPECT_EQ(view.GetObject().FindAllBelow<ui::UIButton>().size(), 1u) << "the other one is out of it, and wrong";
    const Vec3 before = camera.Position();
    game.Seconds(1);
    EXPECT_EQ(camera.Position(), before);
    game.Play("tap Well");
    game.Frames(3);
    EXPECT_TRUE(found.IsTerminated());
}

TEST_F(StoryScreensTest, WhoHasSeenTheNextPlaceNeedNotHearAllAboutTheFirst) {
    auto& search = Action<MapActionMultiTap>();
    search.taps = {{.tapLocation = {-150, 0}, .isCorrect = true, .speaker = "Odrin", .text = "A well!"},
                   {.tapLocation = {150, 0}, .isCorrect = true, .speaker = "Odrin", .text = "A gate!"}};
    Fiber found(Play(search));
    auto& view = game.Await<MultiTapView>();
    game.Frames(2);
    const auto places = view.GetObject().FindAllBelow<ui::UIButton>();
    places[0]->GetObject().name = "Well";
    places[1]->GetObject().name = "Gate";
    game.Play("tap Well\nuntil DialogView\nwait 1\ntap Gate\nwait 1");
    EXPECT_TRUE(view.GetObject().FindAllBelow<ui::UIButton>().empty()) << "both are found";
    EXPECT_TRUE(game.View<DialogOverlayView>());
}

TEST_F(StoryScreensTest, PlacesToTapStayOnTheMapInAWindowOfAnySize) {
    const Vec2 usual = engine::Device::ScreenSize();
    const OnExit restore{[=] { engine::Device::SetScreenSize(usual); }};
    auto& map = run->Map.GetMap();
    const Vec2 place(map::ClientGameSetup::Get().FromWorld({100, 0, 50}));
    auto& search = Action<MapActionMultiTap>();
    search.taps = {{.tapLocation = {100, 50}, .isCorrect = true}};
    Fiber found(Play(search));
    auto& view = game.Await<MultiTapView>();
    for (Vec2 window : {usual, {720, 1700}, {1600, 900}}) {
        engine::Device::SetScreenSize(window);
        game.Frames(3);
        const Vec3 button = view.GetObject().FindAllBelow<ui::UIButton>().front()->GetTransform().LocalPosition();
        const Vec2 part = Vec2(button) / ui::GetElementSize(view.GetObject());
        const Rect now = map.Camera.View();
        const Vec2 expected = (place - now.Center()) / Vec2(now.width, now.height);
        EXPECT_NEAR(part.x, expected.x, 0.01f) << window.x;
        EXPECT_NEAR(part.y, expected.y, 0.01f) << window.x;
    }
}

TEST_F(StoryScreensTest, ASecondPictureBesideTheMapTakesThePlaceOfTheFirstAndItsLineFollowsTheWindow) {
    const Vec2 usual = engine::Device::ScreenSize();
    const OnExit restore{[=] { engine::Device::SetScreenSize(usual); }};
    auto& split = Action<MapActionSplit>();
    split.percentage = 30;
    Fiber opened(Play(split));
    game.Seconds(1.5f);
    EXPECT_TRUE(opened.IsTerminated());
    auto& view = *game.View<SplitView>();
    split.percentage = 60;
    Fiber next(Play(split));
    EXPECT_TRUE(next.IsTerminated());
    EXPECT_FLOAT_EQ(view.edge->place, 0.3f) << "the line stays until it goes";
    engine::Device::SetScreenSize({720, 1700});
    game.Frames(3);
    split.imagePosition = MapActionSplit::SplitImagePosition::ImageOnTheRight;
    Fiber other(Play(split));
    const float place = view.imageQuad->GetTransform().LocalPosition().x;
    for (Vec2 window : {usual, {720, 1700}, {1600, 900}}) {
        engine::Device::SetScreenSize(window);
        game.Frames(3);
        const Vec2 screen = ui::GetElementSize(view.GetObject()),
                   picture = ui::GetElementSize(view.imageQuad->GetObject());
        EXPECT_NEAR(view.splittingQuad->GetTransform().LocalPosition().x, -0.2f * screen.x, 1) << window.x;
        EXPECT_NEAR(picture.x / picture.y, 720. / 1280, 0.01) << "it keeps its shape";
        EXPECT_TRUE(picture.x > screen.x - 1 && picture.y > screen.y - 1) << "and covers the screen";
    }
    engine::Device::SetScreenSize({720, 1700});
    game.Frames(3);
    Fiber closed(Play(Action<MapActionCloseSplit>()));
    EXPECT_NEAR(view.imageQuad->GetTransform().LocalPosition().x, place, 1) << "only the line moves";
    while (!closed.IsTerminated()) game.Frames(1);
    EXPECT_FALSE(game.View<SplitView>());
    Fiber another(Play(split));  // while the view of the last one is still there
    game.Seconds(1.5f);
    EXPECT_TRUE(game.View<SplitView>());
}

TEST_F(StoryScreensTest, ATemplateWithoutAPlaceToTapGoesByItselfAfterItsTime) {
    Fiber shown(Play(ShowTemplate("Story/StoryMessageView")));
    game.Seconds(2);
    auto& hide = HideTemplateAfterTap();
    hide.autoContinueAfter = 3;
    Fiber hidden(Play(hide));
    game.Seconds(2.5f);
    EXPECT_TRUE(game.View<StoryMessageView>());
    EXPECT_EQ(Black(), 0);
    game.Seconds(3);
    EXPECT_TRUE(hidden.IsTerminated());
    EXPECT_FALSE(game.View<StoryMessageView>());
}

TEST_F(StoryScreensTest, OfSomeOnlyTheHeadIsSeenWhileTheyAreThere) {
    auto& dialogs = game.Get<DialogPlayer>();
    const auto people = game.Get<content::IVistelAssetLoader>().LoadAsset<DialogCharacterDatabase>();
    people->Find("Pemmet")->useCustomDialogUI = true;
    std::string seen;
    for (const char* who : {"Odrin", "Pemmet", "Odrin", "Juno"}) {
        Fiber line(dialogs.Say(&*run, who, "", "Yes."));
        game.Seconds(3);
        seen += game.View<DialogOverlayView>()->GetObject().name.contains("HeadsOnly") ? "head " : "whole ";
        game.View<DialogOverlayView>()->Dismissed.Raise();
        game.Frames(2);
    }
    people->Find("Pemmet")->useCustomDialogUI = false;
    EXPECT_EQ(seen, "whole head head whole ");
}

TEST_F(StoryScreensTest, TwoOfTheSameSideFaceEachOther) {
    const auto people = game.Get<content::IVistelAssetLoader>().LoadAsset<DialogCharacterDatabase>();
    const auto seen = [&](engine::SkeletalAnimation& figure) {
        if (!figure.GetObject().IsActive()) return std::string("nobody");
        const auto who = std::ranges::find(people->characters, figure.data, &DialogCharacter::skeleton);
        return (figure.GetTransform().LocalScale().x < 0 ? "turned " : "") + who->Name;
    };
    const struct {
        const char *speaker, *listener, *stand;
    } lines[] = {
        {"Pemmet", "", "nobody, Pemmet"},
        {"Belinda", "", "turned Belinda, Pemmet"},
        {"Juno", "Belinda", "turned Belinda, Juno"},  // and not in the place of whom she talks to
        {"Tomas", "", "turned Belinda, Tomas"},       // both are taken
        {"Odrin", "", "Odrin, Tomas"},
        {"Ines", "Odrin", "Odrin, turned Ines"},
        {"Odrin", "Rosa", "Odrin, Rosa"},
    };
    for (auto& line : lines) {
        Fiber said(game.Get<DialogPlayer>().Say(&*run, line.speaker, "", "Yes.", true, {line.listener, ""}));
        game.Seconds(2);
        auto& view = *game.View<DialogOverlayView>();
        EXPECT_EQ(seen(*view.left) + ", " + seen(*view.right), line.stand) << line.speaker;
        view.Dismissed.Raise();
        game.Frames(2);
    }
}

TEST_F(StoryScreensTest, ALineMayBringAViewOfItsOwn) {
    const Handle own = engine::Resources::Load<engine::Template>("Story/DialogOverlayViewHeadsOnly");
    const auto isOwnSeen = [&] { return game.View<DialogOverlayView>()->GetObject().name.contains("HeadsOnly"); };
    auto& line = Action<MapActionDialog>();
    line.speaker = "Odrin";
    line.text = "Yes.";
    std::string seen;
    for (const bool isOwn : {false, true, false}) {
        line.dialogOverlayViewTemplate = isOwn ? own : nullptr;
        Fiber said(Play(line));
        game.Seconds(3);
        seen += isOwnSeen() ? "own " : "usual ";
        game.View<DialogOverlayView>()->Dismissed.Raise();
        game.Frames(2);
    }
    EXPECT_EQ(seen, "usual own usual ");

    auto& search = Action<MapActionMultiTap>();
    search.taps = {{.isCorrect = true, .speaker = "Odrin", .text = "A well!", .dialogOverlayViewTemplate = own}};
    Fiber found(Play(search));
    FindFirstPlace();
    game.Seconds(3);
    EXPECT_TRUE(isOwnSeen()) << "also what is said of a found place";
}

TEST_F(StoryScreensTest, ToolsNameWhoIsSeenInALine) {
    MapActionDialog line;
    line.speaker = "Odrin";
    line.pose = "happy";
    line.listener = "Rosa";
    std::string names;
    for (int actor : {0, 1, 2}) names += GetDialogPoseID(line, actor) + ";";
    EXPECT_EQ(names, "Odrin/happy;;;");
    EXPECT_EQ(NameInLists(nullptr, "happy"), "None");
    EXPECT_EQ(NameInLists(std::array{DialogCharacter{.Name = "Rosa", .Tag = "Guests"}}.data(), "sad"),
              "Guests / Rosa / sad");
}

TEST_F(StoryScreensTest, AMoodMayBeAMomentOfAnAnimation) {
    const auto data = engine::Resources::Load<engine::SkeletonData>("Skeletons/Odrin");
    auto& laugh = *std::ranges::find(data->animations, "Laugh", &engine::SkeletonAnimation::name);
    laugh.timelines.push_back({.kind = engine::Timeline::Kind::Event, .keys = {{.time = 0.25f, .event = {"Sly"}}}});
    const OnExit restore{[&] { laugh.timelines.pop_back(); }};
    Fiber line(game.Get<DialogPlayer>().Say(&*run, "Odrin", "sly", "Hm."));
    game.Seconds(2);
    const auto shown = game.View<DialogOverlayView>()->left->GetTracks().Current(0);
    ASSERT_TRUE(shown);
    EXPECT_EQ(shown->animation, &laugh);
    EXPECT_EQ(shown->Time(), 0.25f);

    game.View<DialogOverlayView>()->Dismissed.Raise();
    game.Frames(2);
    line.Start(game.Get<DialogPlayer>().Say(&*run, "Odrin", "laugh", "Ha!"));
    game.Seconds(2);
    EXPECT_GT(game.View<DialogOverlayView>()->left->GetTracks().Current(0)->Time(), 1) << "he really laughs";
}

TEST_F(StoryScreensTest, WhoIsSpokenToIsSeenBeforeHisFirstWord) {
    auto& line = Action<MapActionDialog>();
    line.speaker = "Pemmet";
    line.text = "Who sat there?";
    line.listener = "Odrin";
    std::string seen;
    for (const char* pose : {"", "sad"}) {
        line.listenerPose = pose;
        Fiber talk(Play(line));
        game.Seconds(2);
        auto& view = *game.View<DialogOverlayView>();
        seen += view.nameLabel->text + " " + view.left->AnimationName() + ", ";
        EXPECT_EQ(view.right->AnimationName(), "Listen") << "who has said all closes his mouth";
        view.Dismissed.Raise();
        game.Frames(2);
    }
    EXPECT_EQ(seen, "Pemmet Listen, Pemmet Sad, ");

    auto& search = Action<MapActionMultiTap>();
    search.taps = {{.isCorrect = true, .speaker = "Pemmet", .text = "A boot!", .listener = "Odrin"}};
    Fiber found(Play(search));
    FindFirstPlace();
    game.Seconds(2);
    EXPECT_EQ(game.View<DialogOverlayView>()->left->AnimationName(), "Listen");
}

TEST_F(StoryScreensTest, ALongPhoneShowsAsMuchToTheSidesOfAScene) {
    const Vec2 usual = engine::Device::ScreenSize();
    const OnExit restore{[=] { engine::Device::SetScreenSize(usual); }};
    auto& zoom = Action<MapActionZoom>();
    zoom.zoomTarget = {0, -1000, 450, 800};
    for (Vec2 window : {Vec2(720, 1280), Vec2(720, 1600), Vec2(768, 1024)}) {
        engine::Device::SetScreenSize(window);
        game.Frames(1);
        Fiber moved(Play(zoom));
        game.Seconds(2);
        const Rect seen = run->Map.GetMap().Camera.View();
        EXPECT_GT(seen.width, 449) << window.y;
        EXPECT_NEAR(seen.Center().y, -600, 1) << window.y;
    }
}

TEST_F(StoryScreensTest, WhoTalksLeavesRoomForTheMapOnAScreenOfAnyShape) {
    const Vec2 usual = engine::Device::ScreenSize();
    const OnExit restore{[=] { engine::Device::SetScreenSize(usual); }};
    for (Vec2 window : {Vec2(720, 1280), Vec2(640, 960), Vec2(768, 1024)}) {
        engine::Device::SetScreenSize(window);
        auto& line = Action<MapActionDialog>();
        line.speaker = "Belinda";  // the tallest, with her hat
        line.text = "Hello!";
        Fiber said(Play(line));
        game.Seconds(1);
        auto& figure = *game.View<DialogOverlayView>()->right;
        auto& camera = ui::UICamera::FindCameraForLayer(figure.GetObject().layer)->GetCamera();
        float top = 0;
        for (auto& piece : figure.GetSkeleton().Pieces())
            for (auto& corner : piece.vertices)
                top = std::max(top, camera.WorldToScreen(figure.GetTransform().PointToWorld(corner.position)).y);
        EXPECT_GT(top, window.y * 0.5f) << window.x;
        EXPECT_LT(top, window.y * 0.7f) << window.x;
        const auto cut = engine::Crop::Around(figure.GetObject());
        const Vec3 lowerEdge = game.View<DialogOverlayView>()->bubble->transform.PointToWorld({0, -95, 0});
        EXPECT_TRUE(cut && cut->y > lowerEdge.y) << "a sleeve hangs out below the words";
        said.Terminate();
        Fiber closed(Play(Action<MapActionCloseDialog>()));
        game.Seconds(1);
    }
}

TEST_F(StoryScreensTest, WhoBelongsToTheEdgeOfTheScreenStandsThereBesideANotchToo) {
    auto& dialogs = game.Get<DialogPlayer>();
    const Vec2 usual = engine::Device::ScreenSize();
    auto* people = &*game.Get<content::IVistelAssetLoader>().LoadAsset<DialogCharacterDatabase>();
    const OnExit restore{[=] {
        ui::SetNotch(false);
        engine::Device::SetScreenSize(usual);
        people->Find("Odrin")->ignoreSafeArea = false;
    }};
    engine::Device::SetScreenSize({1600, 900});
    ui::SetNotch(true);
    std::vector<float> places;
    for (auto& [pose, isAtEdge] :
         std::vector<std::pair<std::string, bool>>{{"", false}, {"", true}, {"blank", false}}) {
        people->Find("Odrin")->ignoreSafeArea = isAtEdge;
        Fiber line(dialogs.Say(&*run, "Odrin", pose, "Yes."));
        game.Seconds(3);
        places.push_back(game.View<DialogOverlayView>()->left->GetTransform().LocalPosition().x);
        game.View<DialogOverlayView>()->Dismissed.Raise();
        game.Frames(2);
    }
    EXPECT_LT(places[1], places[0] - 50);
    EXPECT_EQ(places[2], places[1]);
}

TEST_F(StoryScreensTest, WhoHasNoFigureIsHeardAllTheSame) {
    auto& dialogs = game.Get<DialogPlayer>();
    const auto people = game.Get<content::IVistelAssetLoader>().LoadAsset<DialogCharacterDatabase>();
    people->characters.push_back({.Name = "Ghost", .side = DialogCharacter::Side::Left, .figure = "Skeletons/Nobody"});
    const OnExit forget{[&] { people->characters.pop_back(); }};
    std::string seen;
    for (const char* who : {"Ghost", "Pemmet", "Odrin", "Ghost"}) {
        Fiber line(dialogs.Say(&*run, who, "", "Boo!"));
        game.Seconds(3);
        auto& view = *game.View<DialogOverlayView>();
        seen += view.nameLabel->text + (view.left->GetObject().IsActive() ? "+ " : " ");
        view.Dismissed.Raise();
        game.Frames(2);
    }
    EXPECT_EQ(seen, "Ghost Pemmet Odrin+ Ghost ");
}

TEST_F(StoryScreensTest, WhoIsGivenAnotherFigureWhileHeIsThereTakesHisPoseInIt) {
    auto& dialogs = game.Get<DialogPlayer>();
    const auto people = game.Get<content::IVistelAssetLoader>().LoadAsset<DialogCharacterDatabase>();
    auto& odrin = *people->Find("Odrin");
    const auto say = [&] {
        Fiber line(dialogs.Say(&*run, "Odrin", "sad", "Oh."));
        game.Seconds(2);
        const auto shown = game.View<DialogOverlayView>()->left->GetTracks().Current(0);
        game.View<DialogOverlayView>()->Dismissed.Raise();
        game.Frames(2);
        return shown ? shown->animation : nullptr;
    };
    EXPECT_EQ(say(), odrin.skeleton->FindAnimation("Sad"));
    const auto own = odrin.skeleton;
    const OnExit restore{[&] { odrin.skeleton = own; }};
    odrin.skeleton = engine::Resources::Load<engine::SkeletonData>("Skeletons/Juno");
    EXPECT_EQ(say(), odrin.skeleton->FindAnimation("Sad"));
}

TEST(ChapterNumbersTest, EachDayHasTheLookOfItsSeasonAndLanguage) {
    features::TestGame game;
    game.Get<composition::LocalizationSystem>();
    const auto read = engine::Template::Read(
        engine::ReadOutline(
            R"(object day +ChapterNumberSwitcher defaultChapterPivot=/plain asianChapterPivot=/wide laterSeasonsPivot=/gold laterSeasonsStartChapter=10
    object plain +ChapterNumberPivot label=./ +UILabel dontLocalize=true
    object wide +ChapterNumberPivotWithTitle label=./ +UILabel dontLocalize=true
    object gold +ChapterNumberPivot label=./ +UILabel dontLocalize=true)",
            "day"),
        "day");
    auto& day = *read->Create().Get<ChapterNumberSwitcher>();
    const auto shown = [&](LanguageCode language, int number) {
        L::Runtime()->Choose(language);
        day.SetChapterNumberAndTitle("title", number);
        std::string all;
        for (auto& one : day.GetObject().Children())
            if (one->IsActive()) all += one->name + " " + one->Get<ui::UILabel>()->text;
        return all;
    };
    EXPECT_EQ(shown(LanguageCode::DE, 9), "plain 9");
    EXPECT_EQ(shown(LanguageCode::JA, 9), "wide title");
    EXPECT_EQ(shown(LanguageCode::JA, 10), "gold 10");
    day.laterSeasonsStartChapter = 0;
    EXPECT_EQ(shown(LanguageCode::DE, 99), "plain 99");
    L::Runtime()->Choose(std::nullopt);
}
