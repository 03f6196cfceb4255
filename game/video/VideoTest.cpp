#include "game/video/Video.h"

#include "engine/graphics/Graphics.h"
#include "engine/scene/Scene.h"
#include "game/feature/testing/TestGame.h"
#include "game/map/Lighting.h"
#include "game/ui/Label.h"

using namespace video;
using features::TestGame;

namespace {

struct VideoTest : testing::Test {
    VideoTest() {
        game.Get<views::UIViewManager>().ShowViewInstance(*view);
        game.Frames(1);
    }

    TestGame game;
    Handle<PlayVideoView> view = &engine::Create<PlayVideoView>("VideoForVistel/PlayVideoView");
    VideoPlayer& videos = game.Get<VideoPlayer>();
};

}  // namespace

TEST_F(VideoTest, EachLineIsReadInItsTimeAndNothingInBetween) {
    Subtitles lines;
    lines.name = "Tale";
    lines.subtitles = {{"Once", 1, 2}, {"upon[L]a time", 3, 4}, {"there was", 4, 5}};
    for (auto [time, text] : std::vector<std::pair<float, std::string>>{{0, ""},
                                                                        {1, "Once"},
                                                                        {1.9f, "Once"},
                                                                        {2, ""},
                                                                        {3.5f, "upon\na time"},
                                                                        {4, "there was"},
                                                                        {5, ""},
                                                                        {99, ""}})
        EXPECT_EQ(lines.TextAt(time), text) << time;
    EXPECT_EQ(Subtitles().TextAt(0), "");
}

TEST_F(VideoTest, AFilmTellsItsStoryAndLeavesTheGardenAsItWas) {
    map::MapLighting::SetDarkness(0.3f);
    Fiber film(videos.Play("OldDays", view));
    std::set<std::string> read;
    float darkest = 0;
    bool seemsToLoad = view->spinner->IsActive();
    for (int i = 0; i < 60 * 60 && !film.IsTerminated(); ++i) {
        game.Frames(1);
        if (!view->subtitlesLabel->text.empty()) read.insert(view->subtitlesLabel->text);
        darkest = std::max(darkest, map::MapLighting::Darkness());
        seemsToLoad |= view->spinner->IsActive();
    }
    EXPECT_TRUE(film.IsTerminated());
    EXPECT_GT(videos.Time(), 30);
    EXPECT_EQ(read.size(), 6u);
    EXPECT_GT(darkest, 0.9f);
    EXPECT_FALSE(seemsToLoad) << "it is there";
    EXPECT_FLOAT_EQ(map::MapLighting::Darkness(), 0.3f);
    EXPECT_EQ(view->curtain->Alpha(), 1) << "whoever opened it decides what comes next";
}

TEST_F(VideoTest, ATapShowsTheButtonThatEndsIt) {
    Fiber film(videos.Play("OldDays", view));
    game.Seconds(3);
    EXPECT_GT(videos.Time(), 1);
    EXPECT_FALSE(view->skipButton->IsActive());
    view->ScreenClicked.Raise();
    EXPECT_TRUE(view->skipButton->IsActive());
    view->ScreenClicked.Raise();
    EXPECT_FALSE(view->skipButton->IsActive());
    view->SkipClicked.Raise();
    game.Frames(5);
    const float dark = view->curtain->Alpha();
    EXPECT_TRUE(dark > 0 && dark < 1) << "it does not vanish at once";
    game.Seconds(0.4f);
    EXPECT_TRUE(film.IsTerminated());
    EXPECT_EQ(engine::Scene::FindAll<Film>().size(), 0u);
}

TEST_F(VideoTest, NobodyWaitsForAFilmThatIsNotThere) {
    Fiber film(videos.Play("NeverMade", view));
    game.Frames(2);
    EXPECT_TRUE(film.IsTerminated());
}

TEST_F(VideoTest, TheViewMayGoAtAnyMoment) {
    for (int frames = 0; frames < 120; frames += frames < 40 ? 1 : 40) {  // also just as the film has come
        SCOPED_TRACE(frames);
        view = &engine::Create<PlayVideoView>("VideoForVistel/PlayVideoView");
        game.Get<views::UIViewManager>().ShowViewInstance(*view);
        Fiber film(videos.Play("OldDays", view));
        game.Frames(frames);
        view->Close();
        game.Seconds(1);
        EXPECT_TRUE(film.IsTerminated());
    }
}
