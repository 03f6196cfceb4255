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
    auto& boot = game.Get<BootPresentation>();
    std::string order;
    On began{boot.OnIntroViewStart, [&] { order += "began "; }},
        ended{boot.OnIntroViewEnded, [&] { order += "ended"; }};
    Fiber start(boot.Run("OldDays"));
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
    game.Seconds(0.5f);
    EXPECT_TRUE(start.IsTerminated());
    EXPECT_EQ(order, "began ended");
    engine::Device::IsScreenSeen = true;
}

TEST(BootPresentationTest, TheStartButtonTakesThePlaceOfALoginThatIsNotOffered) {
    TestGame game;
    Fiber start(game.Get<BootPresentation>().Run());
    auto& view = game.Await<BootPresentationView>();
    game.Frames(2);
    Object& logins = *view.GetObject().FindChild("SignIn");
    auto aboveLogins = [&] { return view.startButton->transform.Position().y - logins.transform.Position().y; };
    const float alone = aboveLogins();
    Object& login = Object::Create("login", &logins);
    game.Frames(1);
    const float together = aboveLogins();
    EXPECT_GT(together, alone + 50);
    engine::Device::SetScreenSize({900, 900});
    game.Frames(3);
    EXPECT_NEAR(aboveLogins(), together, 0.1f);
    login.DestroyNow();
    game.Frames(1);
    EXPECT_NEAR(aboveLogins(), alone, 0.1f);
}

TEST(BootPresentationTest, WhoStartsIsNotAskedWhetherHeLeaves) {
    TestGame game;
    auto& backKey = game.Get<views::ViewBackButtonListener>();
    Fiber start(game.Get<BootPresentation>().Run());
    auto& view = game.Await<BootPresentationView>();
    backKey.OnBackButtonDown.Raise();
    game.Await<QuitGameFromBootView>().Dismissed.Raise();
    game.Seconds(1);
    view.StartClicked.Raise();
    game.Frames(2);
    EXPECT_TRUE(start.IsTerminated());
    EXPECT_TRUE(game.View<BootPresentationView>()) << "it is there until the map covers it";
    backKey.OnBackButtonDown.Raise();
    game.Frames(2);
    EXPECT_FALSE(game.View<QuitGameFromBootView>());
}

TEST(BootPresentationTest, HeCanStartAlsoAfterTheScreenHasChangedToItself) {
    TestGame game;
    Fiber start(game.Get<BootPresentation>().Run());
    const Handle<BootPresentationView> first = &game.Await<BootPresentationView>();
    Fiber change(game.Get<foundation::FullScreenManager>().ChangeToSameScreen());
    game.Seconds(3);
    ASSERT_FALSE(first);
    game.Await<BootPresentationView>().StartClicked.Raise();
    game.Frames(2);
    EXPECT_TRUE(start.IsTerminated());
}
