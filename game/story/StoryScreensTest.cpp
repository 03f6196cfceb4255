#include "game/story/StoryScreens.h"

#include "game/feature/testing/TestGame.h"
#include "game/home/HomeScreen.h"
#include "game/map/Map.h"
#include "game/story/Story.h"
#include "game/video/Video.h"

using namespace story;

namespace {

struct StoryScreensTest : testing::Test {
    StoryScreensTest() {
        game.Get<StorySystem>();
        run.emplace(task, info, game.ShowMap());
    }

    template <class T> T& Action() { return task.GetObject().Add<T>(); }
    Routine<> Play(MapAction& action) { return game.Get<MapActionLogicRegistry>().Run(action, *run); }
    float Black() { return game.Get<views::UIViewManager>().FrontFill(); }
    void EndTask() { game.Get<StoryEvents>().TaskEnded.Raise(info); }

    features::TestGame game;
    MapTask& task = engine::Object::Create("Task").Add<MapTask>();
    ITaskInfo info;
    std::optional<TaskRunContext> run;
};

}  // namespace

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
    EndTask();
    game.Frames(2);
    EXPECT_FALSE(game.View<BarsView>());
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

TEST_F(StoryScreensTest, WhoeverSkipsAPictureIsNotLeftInTheDark) {
    game.Get<views::UIViewManager>().SetFrontFill(1);  // it would have come out of the dark
    run->IsSkipping = true;
    Fiber shown(Play(Action<MapActionShowImage>()));
    EXPECT_EQ(Black(), 0);
    EXPECT_FALSE(game.View<StoryImageView>());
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

TEST_F(StoryScreensTest, APictureMayLieOnAnotherSurface) {
    auto& view = Create<StoryImageView>("Story/StoryImageView");
    auto& water = engine::Object::Create("Water", &view.GetObject()).Add<StoryPicture>();
    view.shadedMeshes = {&water};
    EXPECT_EQ(&view.Select("Water"), &water);
    EXPECT_FALSE(view.image->GetObject().IsActive());
    EXPECT_EQ(&view.Select("Fire"), view.image.Get()) << "there is none of that name";
    EXPECT_FALSE(water.GetObject().IsActive());
}
