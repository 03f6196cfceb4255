#include "game/app/BootPresentation.h"

#include "engine/graphics/Device.h"
#include "game/analytics/Analytics.h"
#include "game/feature/testing/TestGame.h"

using namespace app;
using features::TestGame;

TEST(BootPresentationTest, AnIntroFilmTakesThePlaceOfTheStartScreen) {
    engine::Device::IsScreenSeen = false;
    TestGame game;
    auto& told = game.Get<analytics::Analytics>();
    auto seconds = [&](const char* event) { return (*told.Last(event))["SecondsWatched"].Number(); };
    Fiber start(game.Get<BootPresentation>().Run("OldDays"));
    auto& film = game.Await<video::PlayVideoView>();
    game.Seconds(4);
    EXPECT_FALSE(game.View<BootPresentationView>());
    film.ScreenClicked.Raise();
    const double tapped = seconds("introTapped");
    film.ScreenClicked.Raise();
    EXPECT_TRUE(film.skipButton->IsActive()) << "who taps twice can skip it too";
    EXPECT_GT(tapped, 1);
    game.Seconds(2);
    film.SkipClicked.Raise();
    EXPECT_GT(seconds("introSkipped"), tapped + 1);
    game.Frames(3);
    EXPECT_TRUE(start.IsTerminated());
    engine::Device::IsScreenSeen = true;
}
