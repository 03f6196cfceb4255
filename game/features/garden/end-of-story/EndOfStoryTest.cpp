#include "game/features/garden/end-of-story/EndOfStory.h"

#include "engine/base/Clock.h"
#include "engine/device/Phone.h"
#include "game/backend/BackendTestTypes.h"
#include "game/backend/LiveContent.h"
#include "game/feature/testing/TestGame.h"
#include "game/home/HomeStory.h"
#include "game/story/TaskPanel.h"
#include "game/ui/Label.h"

namespace features::end_of_story {

class EndOfStoryTest : public testing::Test {
protected:
    EndOfStoryTest() {
        game.Get<EndOfStory>();
        game.Get<home::HomeStory>();
        game.Get<story::TaskPanel>();
        game.ShowMap();
    }
    void FinishStory() {
        auto& main = game.Get<story::StorylineProgressionCollection>().GetMainStorylineProgression();
        while (!main.AllTasks().empty())
            for (auto* task : std::vector(main.AllTasks())) main.CompleteTask(*task);
        main.GotoChapter(99);  // also behind the days that are not open yet
        game.Seconds(1);
    }
    void Configure(int newestVersion, double daysToNext) {
        const auto next = DateTime::UtcNow().AddDays(daysToNext).Format("yyyy-MM-dd HH:mm:ss");
        game.Configure(fmt::format(R"({{"LiveVersionConfig": {{"VersionNumber": {}, "ExpectedUtcDate": "{}"}}}})",
                                   newestVersion, next));
    }
    TestGame game;
};

TEST_F(EndOfStoryTest, TellsAfterTheLastTaskAndAtEachLookForAnother) {
    Configure(0, 3.2);
    game.Seconds(2);
    EXPECT_FALSE(game.View<EndOfStoryContentView>()) << "there is a lot to do";
    FinishStory();
    EXPECT_EQ(game.Await<EndOfStoryContentView>().nextUpdateLabel->text, "3 days");
    EXPECT_FALSE(game.View<EndOfStoryContentView>()->crossPromoButton->IsActive()) << "we have no other game yet";
    game.Await<EndOfStoryContentView>().OnCloseClicked.Raise();
    game.Seconds(3);
    EXPECT_FALSE(game.View<EndOfStoryContentView>());
    game.Play("tap TasksButton");
    game.Await<EndOfStoryContentView>();
}

TEST_F(EndOfStoryTest, WhoWantsToHearOfItIsToldOnTheDayAndNotAskedAgain) {
    Configure(0, 1.5);
    FinishStory();
    auto& view = game.Await<EndOfStoryContentView>();
    EXPECT_TRUE(view.notificationButton->IsActive());
    EXPECT_FALSE(view.facebookButton->IsActive());
    view.OnAcceptNotificationClicked.Raise();
    EXPECT_FALSE(view.notificationButton->IsActive());
    EXPECT_TRUE(view.facebookButton->IsActive());
    EXPECT_TRUE(game.Get<platform::LocalNotifications>().Contains("next_update"));

    engine::Phone::Get().permissions.clear();  // he has refused it there
    view.OnCloseClicked.Raise();
    game.Seconds(2);
    game.Play("tap TasksButton");
    EXPECT_TRUE(game.Await<EndOfStoryContentView>().facebookButton->IsActive());
}

TEST_F(EndOfStoryTest, WhoTapsTwiceToHearOfItStaysInTheGame) {
    Configure(0, 1.5);
    FinishStory();
    game.Await<EndOfStoryContentView>();
    game.Play("tap tell\nstep 6\ntap 0.5 0.18\nwait 1");
    ASSERT_TRUE(game.View<EndOfStoryContentView>());
    game.Play("tap visit\nwait 1");
    EXPECT_FALSE(game.View<EndOfStoryContentView>());
}

TEST_F(EndOfStoryTest, NobodyIsWokenForANewDay) {
    Configure(0, 2);
    FinishStory();
    auto& view = game.Await<EndOfStoryContentView>();
    OnExit home{[] { engine::Clock::SetUtcOffsetSeconds(0); }};
    int told = -1;
    const On planned{game.Get<platform::LocalNotifications>().NotificationScheduled,
                     [&](const platform::Notification& one) {
                         const DateTime there = one.UtcWhen.AddSeconds(engine::Clock::UtcOffsetSeconds());
                         told = std::stoi(there.Format("HH"));
                     }};
    for (auto [hours, at] : {std::pair(0, 9), {-8, 16}, {-2, 9}, {5, 9}, {10, 10}}) {
        engine::Clock::SetUtcOffsetSeconds(hours * 3600);
        view.OnAcceptNotificationClicked.Raise();
        EXPECT_EQ(told, at) << hours;
    }
}

TEST_F(EndOfStoryTest, NoButtonLeadsToAPageThatIsNotThere) {
    Configure(0, 1.5);
    game.Configure(R"({"SocialConfig": {"Platforms": [{"Platform": "Facebook"}]}})");
    FinishStory();
    auto& view = game.Await<EndOfStoryContentView>();
    view.OnAcceptNotificationClicked.Raise();
    EXPECT_FALSE(view.facebookButton->IsActive());
}

TEST_F(EndOfStoryTest, WhereTheNextVersionIsOutItIsOffered) {
    Configure(1'000'000'000, -1);
    FinishStory();
    auto& offer = game.Await<live_version::LiveVersionUpdateView>();
    offer.Update.Raise();
    game.Seconds(2);
    ASSERT_TRUE(game.View<live_version::LiveVersionUpdateView>()) << "he may come back without it";
    offer.NotNow.Raise();
    game.Seconds(2);
    EXPECT_FALSE(game.View<EndOfStoryContentView>());
}

TEST_F(EndOfStoryTest, ADayThatOpensLaterIsNotTheEnd) {
    const int64_t now = game.Now();
    game.Schedule({{.Id = "day-4", .Type = "vistel-release", .StartAt = now + 2 * 86400 + 3600}});
    engine::Clock::SetUtcMilliseconds((now + 5 * 86400) * 1000);  // his phone's clock is wrong
    game.backend.ServerTimeUpdated.Raise(static_cast<int>(now));
    auto& main = game.Get<story::StorylineProgressionCollection>().GetMainStorylineProgression();
    for (bool isDone = false; !isDone && !main.IsOutOfContent();) {
        auto tasks = main.GetActiveTasks();
        if (auto* intro = main.GetFirstPendingIntroTask()) tasks.push_back(intro);
        for (auto* task : tasks) main.CompleteTask(*task);
        isDone = tasks.empty();
    }
    EXPECT_LE(main.CurrentChapter(), 4);
    auto& view = game.Await<EndOfStoryContentView>();
    EXPECT_TRUE(view.teasers->FindChild("4")->IsActive());
    EXPECT_FALSE(view.teasers->FindChild("7")->IsActive());
    EXPECT_EQ(view.updateDescriptionLabel->text, "Day 4");
    EXPECT_EQ(view.nextUpdateLabel->text, "2 days");
}

TEST(NextUpdate, IsCountedInWholeDays) {
    const auto now = DateTime::UtcNow();
    for (auto [days, text] : {std::pair(3.01, "3 days"), {1.5, "1 day"}, {0.5, "Soon"}, {-4, "Soon"}})
        EXPECT_EQ(TimeUntil(now.AddDays(days)), text);
    EXPECT_EQ(TimeUntil({}), "Soon");
}

}  // namespace features::end_of_story
