#include "engine/base/Durations.h"
#include "game/feature/newtoday/NewToday.h"

#include "engine/base/Clock.h"
#include "game/analytics/Analytics.h"
#include "game/backend/BackendTestTypes.h"
#include "game/backend/LiveContent.h"
#include "game/feature/newtoday/NewTodaySystem.h"
#include "game/feature/testing/TestGame.h"
#include "game/home/MapIdle.h"
#include "game/liveops/FeatureManager.h"
#include "game/liveops/LiveFeature.h"
#include "game/liveops/Placements.h"

namespace features {

class NewTodayTest : public testing::Test {
protected:
    using Event = liveops::LiveFeature<>;
    NewTodayTest() { Begin(); }
    void Begin() {
        game.Configure(R"({"NewToday": {"Things": [{"Feature": "race", "Day": 2, "Level": 5}, {"Feature": "teams"},
            {"Feature": "bank", "IsQuiet": true}, {"Feature": "winter", "ByDate": true}]}})");
        auto& manager = game.Get<liveops::FeatureManager>();
        race.emplace(manager, Event::Options{.type = "race", .moment = liveops::Moment::Own});
        winter.emplace(manager, Event::Options{.type = "winter", .moment = liveops::Moment::Own});
        news = &game.Get<NewToday>();
        game.Frames(1);
        game.backend.ServerTimeUpdated.Raise(static_cast<int>(game.Now()));
    }
    void NextDay() {
        race.reset();
        winter.reset();
        game.Away(oneDay);
        Begin();
    }
    void ReachLevel(int number) { game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(number - 1); }
    void Schedule(const std::string& type) {
        game.Schedule({{.Id = type + "-1", .Type = type, .EndAt = game.Now() + 9 * oneDay}});
    }
    bool CanBegin(const Event& event) { return game.Get<liveops::FeatureManager>().CanActivateFeature(event); }

    TestGame game;
    std::optional<Event> race, winter;
    NewToday* news = nullptr;
};

TEST_F(NewTodayTest, OneNewThingComesADay) {
    EXPECT_TRUE(news->Begins("teams"));
    EXPECT_TRUE(news->Begins("bank")) << "it is quiet";
    ReachLevel(4);
    NextDay();
    Schedule("race");
    EXPECT_FALSE(CanBegin(*race));
    EXPECT_EQ(news->WhyNot("race"), "it waits for level 5");
    ReachLevel(5);
    EXPECT_TRUE(CanBegin(*race));
    EXPECT_TRUE(news->Begins("teams")) << "he knows them";
    EXPECT_TRUE(CanBegin(*race));
    race->Begin();
    EXPECT_EQ(news->WhyNot("winter"), "something else is new today");
    EXPECT_EQ(news->WhyNot("race"), "");
}

TEST_F(NewTodayTest, WhatHeHasMetWithHisClockAheadHoldsNothingBackOnceThatIsRight) {
    const int64_t now = engine::Clock::UtcMilliseconds();
    engine::Clock::SetUtcMilliseconds(now + 5000LL * oneDay);
    EXPECT_TRUE(news->Begins("teams"));
    engine::Clock::SetUtcMilliseconds(now);
    EXPECT_EQ(news->WhyNot("winter"), "");
}

TEST_F(NewTodayTest, WhatStandsEarlierInTheTableIsNotCrowdedOut) {
    bool isReady = false;
    news->Announce("teams", [&] { return isReady; });
    ReachLevel(5);
    NextDay();
    news->Announce("teams", [&] { return isReady; });
    Schedule("race");
    EXPECT_TRUE(CanBegin(*race)) << "nobody waits for what can't come";
    isReady = true;
    EXPECT_EQ(news->WhyNot("race"), "teams comes first");
    EXPECT_TRUE(news->Begins("teams"));
    EXPECT_EQ(news->WhyNot("race"), "something else is new today");
}

TEST_F(NewTodayTest, WhoDevelopsItDoesNotWait) {
    Schedule("race");
    EXPECT_FALSE(race->Begin());
    auto& manager = game.Get<liveops::FeatureManager>();
    BeginFeature(manager, "race");
    EXPECT_TRUE(race->IsOn());
    EXPECT_THROW(BeginFeature(manager, "winter"), std::invalid_argument) << "it is on another day";
}

TEST_F(NewTodayTest, WhatComesByDateHasItsDayForItself) {
    Schedule("winter");
    EXPECT_FALSE(news->Begins("teams"));
    EXPECT_TRUE(news->Begins("bank"));
    winter->Begin();
    EXPECT_FALSE(news->Begins("teams"));
    NextDay();
    EXPECT_TRUE(news->Begins("teams"));
    EXPECT_EQ(news->WhyNot("winter"), "something else is new today") << "each winter is new";
}

TEST_F(NewTodayTest, ReportsCallWhatRunsAvailable) {
    std::string told;
    On heard{game.Get<analytics::Analytics>().EventLogged, [&](const analytics::LoggedEvent& event) {
                 if (event.Name.starts_with("feature")) told += event.Name + " ";
             }};
    Schedule("winter");
    winter->Begin();
    game.ShowMap();  // at each change of the screen they say what has changed
    EXPECT_EQ(told, "featureReceived featureAvailable featureStarted ");
}

TEST_F(NewTodayTest, WhoStaysOnTheMapPastMidnightMeetsTheNewDayThere) {
    TestGame late;
    int turns = 0;
    liveops::NoBreakPopUp popUp(late.Get<liveops::Placements>(), "News", [&turns](this auto, auto&) -> Routine<> {
        ++turns;
        co_return;
    });
    late.Get<home::MapIdleHandler>();
    late.Get<NewTodaySystem>();
    late.ShowMap();
    late.Seconds(5);
    EXPECT_EQ(turns, 1);
    engine::Clock::SetUtcMilliseconds(engine::Clock::UtcMilliseconds() + int64_t{oneDay} * 1000);
    late.Seconds(5);
    EXPECT_EQ(turns, 2);
}

TEST_F(NewTodayTest, WhoHasPlayedForLongWaitsForNoDay) {
    TestGame known;
    known.Configure(R"({"NewToday": {"Things": [{"Feature": "league", "Day": 31}]}})");
    known.Get<levelplay::MainLevelsManager>().SetCurrentLevel(20);
    EXPECT_TRUE(known.Get<NewToday>().Begins("league"));
}

}  // namespace features
