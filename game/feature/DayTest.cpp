#include "game/feature/Day.h"

#include "engine/base/Clock.h"
#include "engine/scene/Application.h"
#include "game/backend/BackendTestTypes.h"
#include "game/backend/LiveContent.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/Dates.h"
#include "game/liveops/FeatureManager.h"
#include "game/liveops/LiveFeature.h"
#include "game/persistence/UserSettings.h"

namespace features {

using engine::Clock;

constexpr int hour = 3600, day = 24 * hour;

class DayTest : public testing::Test {
protected:
    void TheServiceAnswers() {
        game.Get<liveops::FeatureManager>();
        game.backend.ServerTimeUpdated.Raise(static_cast<int>(game.Now()));
    }
    int Today() { return game.Get<Day>().Today() - GetDayIDFromDate(DateTime(2026, 1, 1)); }

    TestGame game;
};

TEST_F(DayTest, BeginsAtMidnightWhereThePhoneIs) {
    Clock::SetUtcOffsetSeconds(-5 * hour);
    TheServiceAnswers();
    EXPECT_EQ(Today(), -1);
    EXPECT_EQ(game.Get<Day>().SecondsLeft(), 5 * hour);
    game.Away(5 * hour - 1);
    EXPECT_EQ(Today(), -1);
    game.Away(1);
    EXPECT_EQ(Today(), 0);
    EXPECT_EQ(game.Get<Day>().SecondsLeft(), day);
}

TEST_F(DayTest, NeverComesTwice) {
    TheServiceAnswers();
    EXPECT_EQ(Today(), 0);
    Clock::SetUtcOffsetSeconds(-5 * hour);
    EXPECT_EQ(Today(), 0) << "who has flown west";
    EXPECT_EQ(game.Get<Day>().SecondsLeft(), day + 5 * hour);
    EXPECT_EQ(game.Get<Day>().Now(), DateTime(2026, 1, 1));
}

TEST_F(DayTest, PausesCountRealSecondsWhereverThePhoneIs) {
    auto& day = game.Get<Day>();
    const DateTime began = day.Utc(), here = day.Now();
    for (const int hours : {-6, 0, 9}) {
        engine::Clock::SetUtcOffsetSeconds(hours * 3600);
        EXPECT_NEAR(day.SecondsSince(began), 0, 2);
    }
    engine::Clock::SetUtcOffsetSeconds(0);
    game.Seconds(30);
    EXPECT_NEAR(day.SecondsSince(began), 30, 2);
    EXPECT_NEAR(day.SecondsSince({}, here), 30, 2) << "from an older record";
    EXPECT_GT(day.SecondsSince({}, {}), 1e9) << "never";
    EXPECT_GT(day.SecondsSince(began.AddSeconds(7200)), 1e9) << "the clock was wrong then";
}

TEST_F(DayTest, AClockSetBackAndPutRightSkipsNone) {
    TheServiceAnswers();
    for (const int days : {2, 30, 366}) {
        game.Away(-days * day);
        game.Away(days * day);
        EXPECT_EQ(Today(), 0) << "without a network";
        game.Away(-days * day);
        game.Get<liveops::FeatureManager>();
        constexpr int aBit = 660;  // by which it is also wrong when it is right
        game.backend.ServerTimeUpdated.Raise(static_cast<int>(game.Now() + days * day + aBit));
        game.Away(hour);
        EXPECT_NEAR(game.Get<liveops::FeatureManager>().ServerTime(), game.Now() + days * day + aBit, 2) << "wrong";
        game.Away(days * day - hour);
        EXPECT_EQ(Today(), 0);
    }
    game.Away(day);
    EXPECT_EQ(Today(), 1);
}

TEST_F(DayTest, WithoutALineThePhonesClockLeadsByAMonthAtMost) {
    game.Away(400 * day);
    EXPECT_EQ(Today(), 400) << "there is nothing better to go by";
    game.Away(-400 * day);
    TheServiceAnswers();
    EXPECT_EQ(Today(), 0) << "what the phone alone has said is forgotten";
    game.Away(400 * day);
    EXPECT_EQ(Today(), 31);
    game.Away(-400 * day);
    EXPECT_EQ(Today(), 0) << "and that again";
    game.Away(day);
    EXPECT_EQ(Today(), 1);
}

TEST_F(DayTest, OneThatThePhoneAloneHadSaidIsTakenBackAlsoInOlderSaves) {
    const persistence::Saved<DayState> state{game.Get<persistence::UserSettings>()};
    TheServiceAnswers();
    const int today = game.Get<Day>().Today();
    for (const int ahead : {5, 1}) {
        state->Latest = today + ahead;
        TheServiceAnswers();
        EXPECT_EQ(Today(), 0) << ahead;
    }
    game.Away(10 * hour);
    TheServiceAnswers();
    const persistence::Saved<DayState> later{game.Get<persistence::UserSettings>()};
    later->Latest = today + 1;
    EXPECT_EQ(Today(), 1) << "it has begun further east, from where he may come";
}

// By then he would have been offered the gift of a far day.
TEST_F(DayTest, StaysWhatItWasUntilTheServiceHasAnsweredOrFailedTo) {
    TheServiceAnswers();
    for (const bool answers : {true, false}) {
        game.backend.answers[backend::FeaturesGet.path] = [answers, now = game.Now()](auto&) -> engine::Json {
            return answers ? engine::Json::Object{{"time", now}} : engine::Json::Object{{"returnCode", "TimedOut"}};
        };
        game.Away(5 * day);
        std::optional<liveops::LiveFeature<>> race(std::in_place, game.Get<liveops::FeatureManager>(),
                                                   liveops::LiveFeature<>::Options{.type = "race"});
        const auto expectToStay = [&](int before) {
            game.backend.secondsToAnswer = 3;
            game.Seconds(2);
            EXPECT_EQ(Today(), before);
            EXPECT_GT(game.Get<Day>().SecondsLeft(), 0);
            game.Seconds(2);
        };
        expectToStay(0);
        EXPECT_EQ(Today(), answers ? 0 : 5) << "after a start";
        engine::Application::SetHidden(true);
        Clock::SetUtcMilliseconds(Clock::UtcMilliseconds() + 3000LL * day);
        engine::Application::SetHidden(false);
        expectToStay(answers ? 0 : 5);
        EXPECT_EQ(Today(), answers ? 0 : 8) << "after a return";
        race.reset();
        game.Away(-8 * day);
    }
}

}  // namespace features
