#include "engine/base/Durations.h"
#include "game/features/progress/level-calendar/LevelCalendar.h"

#include "engine/base/Clock.h"
#include "engine/scene/Scene.h"
#include "game/analytics/Analytics.h"
#include "game/backend/LiveContent.h"
#include "game/content/BundleDatabases.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/progress/level-calendar/LevelCalendarSystem.h"
#include "game/levelplay/LevelPlacements.h"
#include "game/persistence/UserSettings.h"
#include "game/ui/Label.h"

namespace features::level_calendar {
namespace {

// The game's first day is 1 January 2026.
class LevelCalendarTest : public testing::Test {
protected:
    LevelCalendarTest() {
        game.Configure(R"({"LevelCalendar": {"Enabled": true}, "NewToday": {"Things": []}})");
        Build();
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(4);
        month = {.Id = "month-1",
                 .Type = "level-calendar",
                 .EndAt = game.Now() + 30 * oneDay,
                 .Meta = Json::Parse(R"({"Id": "Winter", "LevelRequired": 5, "Days": [
                {"Date": "2026-01-01", "requiredCompletedLevels": 1, "dayRewards": {"Rewards": [{"Type": "Coin", "Amount": 1}]}},
                {"Date": "2026-01-02", "requiredCompletedLevels": 2, "dayRewards": {"Rewards": [{"Type": "Coin", "Amount": 10}]}},
                {"Date": "2026-01-03", "requiredCompletedLevels": 1, "dayRewards": {"Rewards": []}},
                {"Date": "2026-01-04", "requiredCompletedLevels": 1, "dayRewards": {"Rewards": [{"Type": "Coin", "Amount": 100}]}}]})"),
                 .MetaVersion = 3};
        game.Schedule({month});
    }
    void Build() { feature = &game.Get<LevelCalendarSystem>(); }
    void Begin() {
        game.ShowMap();
        game.Seconds(1);
        SkipIntroduction();
    }
    template <class F> void ChangeDays(F change) {
        auto days = month.Meta["Days"].TakeItems();
        change(days);
        month.Meta["Days"] = std::move(days);
        game.Schedule({month});
    }
    template <class F> void BeginWith(F change) {
        ChangeDays(change);
        Begin();
    }
    void SkipIntroduction() { feature->event.Data()->PeriodInfoShownOnce = feature->event.Data()->HasSeenRules = true; }
    void Win(int levels = 1) {
        while (levels--)
            game.Get<levelplay::LevelResults>().LevelDecided.Raise({.EndState = levelplay::LevelEndState::Completed});
    }
    // What is done, and how many levels count for the next day.
    std::string Standing() {
        auto& data = *feature->event.Data();
        std::string text = fmt::format("{}+{}", feature->calendar.NextToComplete(), data.CompletedLevels);
        for (int day : data.RewardsToGiveIndexes) text += fmt::format(" !{}", day);
        return text;
    }
    void Travel(double days) {
        game.Away(static_cast<int64_t>(days * oneDay));
        Build();
        game.ShowMap();
        game.Seconds(1);
    }

    TestGame game;
    backend::FeatureDTO month;
    LevelCalendarSystem* feature = nullptr;
};

TEST_F(LevelCalendarTest, DaysAreDoneInTheirOrderAndNotAhead) {
    Begin();
    Win(3);
    EXPECT_EQ(Standing(), "1+0 !0") << "further levels of a day wait for tomorrow";
    Travel(1);
    Win();
    EXPECT_EQ(Standing(), "1+1 !0");
    Travel(2);  // the third day is missed
    Win();
    EXPECT_EQ(Standing(), "2+0 !0 !1");
    Win(2);
    EXPECT_EQ(Standing(), "-1+0 !0 !1 !3") << "and caught up; it had no present";
}

TEST_F(LevelCalendarTest, NoDayComesTwiceWhateverThePhoneSays) {
    Begin();
    Win();
    EXPECT_EQ(Standing(), "1+0 !0");
    engine::Clock::SetUtcOffsetSeconds(-10 * 3600);
    Win(2);
    EXPECT_EQ(Standing(), "1+0 !0") << "yesterday, in the west";
    engine::Clock::SetUtcOffsetSeconds(13 * 3600);
    Win(2);
    EXPECT_EQ(Standing(), "1+0 !0");
}

TEST_F(LevelCalendarTest, ALevelOverMidnightCountsOnceAndAFlightToTheWestLosesNoDay) {
    const auto pass = [](double hours) {
        engine::Clock::SetUtcMilliseconds(engine::Clock::UtcMilliseconds() + static_cast<int64_t>(hours * 3'600'000));
    };
    Begin();
    pass(23.9);
    Win();
    EXPECT_EQ(Standing(), "1+0 !0");
    pass(0.2);  // he was playing
    Win();
    EXPECT_EQ(Standing(), "1+1 !0") << "it counts for the day on which it is decided";
    Win();
    EXPECT_EQ(Standing(), "2+0 !0 !1");
    engine::Clock::SetUtcOffsetSeconds(-10 * 3600);
    Win();
    EXPECT_EQ(Standing(), "2+0 !0 !1") << "the evening before, again";
    pass(24);
    Win();
    EXPECT_EQ(Standing(), "2+0 !0 !1") << "the second day, which is done";
    pass(10);
    Win();
    EXPECT_EQ(Standing(), "3+0 !0 !1") << "and the third is there at its midnight";
}

TEST_F(LevelCalendarTest, APresentIsGivenOnceAndAtTheEndWithoutAVisit) {
    BeginWith([](auto& days) {
        days[1]["dayRewards"] = Json::Parse(R"({"specialItemId": "Owl", "Rewards": [{"Type": "Coin", "Amount": 10}]})");
    });
    Win();
    const auto coins = [&] { return game.Get<InventoryService>().Coins(); };
    for (auto& item : feature->calendar.TakePresent(0)) game.Get<InventoryService>().Add(item.ItemId, item.Amount, {});
    EXPECT_TRUE(feature->calendar.TakePresent(0).empty());
    EXPECT_EQ(coins(), 1);
    Travel(1);
    Win(2);
    EXPECT_EQ(Standing(), "2+0 !1");
    feature->event.End();
    EXPECT_EQ(coins(), 11);
    const Json* sale = game.Get<analytics::Analytics>().Last("shopPurchaseCompleted");
    ASSERT_TRUE(sale) << "a great one is told of, as one that he opens";
    EXPECT_EQ((*sale)["Tag"].Text() + " " + (*sale)["Reward"].Text(), "Winter_2 Owlx1");
    game.Get<levelplay::LevelPlacements>();
    game.WinLevel();
    game.Play("until BasicRewardView");  // he sees what it was
}

TEST_F(LevelCalendarTest, WhatTwoPhonesHaveWonCounts) {
    using Data = LevelCalendarInstanceCustomData;
    const DateTime first(2026, 1, 1), second(2026, 1, 2);
    struct Case {
        Data here, there, last;
        std::string merged;
    };
    for (auto& [here, there, last, merged] :
         {Case{{.RewardsToGiveIndexes = {0}, .CompletedLevels = 1}, {.CompletedLevels = 2}, {}, "+3 !0"},
          Case{{.LastCompletedDate = second, .RewardsToGiveIndexes = {1}},
               {.LastCompletedDate = first, .CompletedLevels = 1},
               {.LastCompletedDate = first, .RewardsToGiveIndexes = {0}},
               "+0 !1"},
          Case{{.LastCompletedDate = first, .RewardsToGiveIndexes = {0}},
               {.LastCompletedDate = first, .RewardsToGiveIndexes = {0}},
               {.LastCompletedDate = first, .RewardsToGiveIndexes = {0}},
               "+0 !0"}}) {
        Data both = here;
        both.MergeFromOther(there, &last);
        std::string text = fmt::format("+{}", both.CompletedLevels);
        for (int day : both.RewardsToGiveIndexes) text += fmt::format(" !{}", day);
        EXPECT_EQ(text, merged);
        EXPECT_EQ(both.LastCompletedDate, std::max(here.LastCompletedDate, there.LastCompletedDate));
    }
}

TEST_F(LevelCalendarTest, APresentOpenedOnBothPhonesIsTakenBackOnce) {
    Begin();
    Win();
    auto& data = *feature->event.Data();
    const LevelCalendarInstanceCustomData before = data;
    auto& inventory = game.Get<InventoryService>();
    inventory.Set("Coin", 5, std::nullopt);
    feature->calendar.TakePresent(0);
    const LevelCalendarInstanceCustomData there = data;
    data.MergeFromOther(there, &before);
    for (int times = 0; times < 2; ++times) {
        game.Get<persistence::UserSettings>().SettingsSynced.Raise();
        EXPECT_EQ(inventory.Coins(), 4);
    }
    data.MergeFromOther({.RewardsToGiveIndexes = {0}}, nullptr);
    EXPECT_EQ(feature->calendar.Waiting(), -1) << "opened here, and done there without a line";
}

TEST_F(LevelCalendarTest, TheFirstWinOfADayOpensItsWindow) {
    game.ShowMap();
    game.Play(
        "until LevelCalendarInfoView\ntap ok\ntap LevelCalendarView(Clone)/safe/play\n"
        "tap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 2\nwin\nuntil LevelCalendarGain\nwait 2\n"
        "tap LevelCompletedView(Clone)/touch\nuntil LevelCalendarView\nuntil BasicRewardView");
    const auto* parcel = engine::Scene::FindFirst<LevelCalendarVisualGift>();
    for (int frame = 0; frame < 300 && !engine::Scene::FindFirst<economy::RewardItem>(); ++frame) game.Frames(1);
    ASSERT_TRUE(parcel && engine::Scene::FindFirst<economy::RewardItem>());
    EXPECT_EQ(parcel->lid->color.a, 0) << "nothing comes through its lid";
    const int coins = game.Get<InventoryService>().Coins();
    EXPECT_EQ(Standing(), "1+0");
    game.Kill();
    Build();
    EXPECT_EQ(Standing(), "1+0") << "given, and noted as given, together";
    EXPECT_EQ(game.Get<InventoryService>().Coins(), coins);
}

TEST_F(LevelCalendarTest, TheWindowOfANewDayOpensBeforeHisEyes) {
    game.ShowMap();
    game.Play("until LevelCalendarInfoView\ntap ok");
    const auto isShut = [&] { return game.Await<LevelCalendarView>().VisualDays()[0]->shut->IsActive(); };
    EXPECT_TRUE(isShut());
    game.Seconds(2);
    EXPECT_FALSE(isShut());
    game.Play("tap LevelCalendarView(Clone)/safe/close\ngone LevelCalendarView\ntap LevelCalendarSideButton");
    EXPECT_FALSE(isShut()) << "it is open since then";
}

TEST_F(LevelCalendarTest, WhoCatchesUpOpensTheNextPresentOnTheMap) {
    Travel(3);
    game.Get<levelplay::LevelPlacements>();
    SkipIntroduction();
    game.WinLevel();
    const auto today = [&] {
        std::string marked;
        for (auto& window : game.Await<LevelCalendarView>().VisualDays())
            if (window->date->IsActive()) marked += window->day->text;
        return marked;
    };
    EXPECT_EQ(today(), "4") << "it is marked, though an earlier one comes first";
    for (const size_t missed : {1, 2})
        EXPECT_TRUE(game.View<LevelCalendarView>()->VisualDays()[missed]->missed->IsActive())
            << "their parcels are seen, also that of the next one";
    game.Play("tap BasicRewardView(Clone)/touch\nwait 4\ntap LevelCalendarView(Clone)/safe/close");
    Win();  // the second day asks for two
    game.WinLevel();
    game.Play("until BasicRewardView");
    game.Play("tap BasicRewardView(Clone)/touch\ngone BasicRewardView\nwait 3");
    EXPECT_FALSE(game.View<LevelCalendarView>());
    EXPECT_EQ(Standing(), "2+0");
    Win();
    game.WinLevel();
    game.Play("until BasicRewardView");
    EXPECT_TRUE(game.View<LevelCalendarView>()) << "the last one shows him what he has done";
    game.Play("tap BasicRewardView(Clone)/touch\ngone BasicRewardView\nwait 2");
    EXPECT_EQ(today(), "4") << "it is still marked, though its present is taken";
}

TEST_F(LevelCalendarTest, SaysWhenTheNextWindowComesAlsoIfThatIsNotTomorrow) {
    BeginWith([](auto& days) { days.erase(days.begin() + 1, days.begin() + 3); });
    game.Play("until LevelCalendarInfoView\ntap ok\nuntil LevelCalendarView\nwait 2");
    EXPECT_EQ(game.View<LevelCalendarView>()->timeText->text, "2 days");
    auto& next = *game.View<LevelCalendarView>()->VisualDays().back();
    next.unlocksInXDaysMessage = "Sleep {0} more nights";  // words of its theme
    next.Clicked.Raise();
    EXPECT_EQ(next.toolTipLabel->text, "Sleep 2 more nights");
}

TEST_F(LevelCalendarTest, OnceItHasEndedBeforeHisEyesItPromisesNothing) {
    month.EndAt = game.Now() + 4 * oneDay + 60;
    game.Schedule({month});
    Travel(4);
    game.Play("until LevelCalendarInfoView\ntap ok\nuntil LevelCalendarView\nwait 70\ntap VisualDay(Clone)\nwait 0.5");
    const auto view = game.View<LevelCalendarView>();
    ASSERT_TRUE(view);
    EXPECT_EQ(view->timeInfoText->text + view->timeText->text, "Ended");
    EXPECT_EQ(view->VisualDays().front()->toolTipLabel->text, "Ended");
    const Object& bubble = *view->VisualDays().front()->toolTipBox;
    const Vec3 left = bubble.transform.PointToWorld({-ui::GetElementSize(bubble).x / 2, 0, 0});
    EXPECT_GT(view->GetTransform().PointFromWorld(left).x, -ui::GetElementSize(view->GetObject()).x / 2);
    game.Play("hold VisualDay(Clone)\nwait 0.5");
    EXPECT_FALSE(view->VisualDays().front()->toolTip->IsOpen()) << "a slow tap closes its bubble";
}

TEST_F(LevelCalendarTest, LevelsForADayThatIsToComeAreTickedOffOnce) {
    BeginWith([](auto& days) { days.erase(days.begin()); });
    std::string shown;
    for (int level = 0; level < 4; ++level) {
        Win();
        shown += fmt::format("{}/{} ", feature->latest.completed, feature->latest.required);
    }
    EXPECT_EQ(shown, "1/2 2/2 0/2 0/2 ");
    game.Play("until LevelCalendarInfoView\ntap ok\nuntil LevelCalendarView\nwait 2");
    engine::Clock::SetUtcMilliseconds(engine::Clock::UtcMilliseconds() + 1000LL * oneDay);
    game.Play("until BasicRewardView");  // at midnight, while he looks
    EXPECT_EQ(Standing(), "1+0");
}

TEST_F(LevelCalendarTest, AtMidnightTheNextWindowOpensBeforeHisEyes) {
    Begin();
    feature->event.Data()->LastCompletedDate = DateTime(2026, 1, 1);
    game.Play("until LevelCalendarInfoView\ntap ok\nuntil LevelCalendarView\nwait 2");
    const auto& next = *game.View<LevelCalendarView>()->VisualDays().at(1);
    EXPECT_TRUE(next.shut->IsActive());
    engine::Clock::SetUtcMilliseconds(engine::Clock::UtcMilliseconds() + 1000LL * oneDay);
    game.Seconds(2);
    EXPECT_FALSE(next.shut->IsActive());
    EXPECT_LE(next.day->ShownSize(), next.day->textHeight) << "its number is small enough for the corner";
}

TEST_F(LevelCalendarTest, ADayThatTheServiceAddsWhileHeLooksHasItsWindowTheNextTime) {
    Begin();
    game.Play("until LevelCalendarInfoView\ntap ok\nuntil LevelCalendarView\nwait 2");
    ChangeDays([](auto& days) {
        for (int i = 0; i < 20; ++i) days.push_back(days.back());
    });
    feature->event.Changed.Raise();
    game.Seconds(1);
    EXPECT_EQ(game.View<LevelCalendarView>()->VisualDays().size(), 4u);
}

TEST_F(LevelCalendarTest, APresentOfADayThatIsGoneHoldsNothingUp) {
    Begin();
    feature->event.Data()->RewardsToGiveIndexes = {6, 1};  // the service has made the month shorter
    EXPECT_EQ(feature->calendar.Waiting(), 1);
    feature->calendar.TakePresent(1);
    EXPECT_EQ(feature->calendar.Waiting(), -1);
}

TEST_F(LevelCalendarTest, WithoutDaysThereIsNoCalendar) {
    month.Meta["Days"] = Json::Array{};
    game.Schedule({month});
    game.ShowMap();
    EXPECT_FALSE(feature->event.IsOn());
}

TEST_F(LevelCalendarTest, APresentThatOnlyALaterVersionKnowsLeavesNoParcelBehind) {
    BeginWith([](auto& days) { days[0]["dayRewards"] = Json::Parse(R"({"specialItemId": "Unicorn"})"); });
    Win();
    game.Play("until LevelCalendarInfoView\ntap ok\nuntil LevelCalendarView\nwait 4");
    EXPECT_EQ(Standing(), "1+0");
    EXPECT_FALSE(engine::Scene::Find("VisualGift(Clone)"));
}

TEST_F(LevelCalendarTest, AnAnimalThatIsNewerThanTheGameIsFetchedAheadAndPromisedAsSoonAsItIsThere) {
    month.Meta["ShowInfoPopupFirst"] = true;
    ChangeDays([](auto& days) { days[3]["dayRewards"] = Json::Parse(R"({"specialItemId": "Unicorn"})"); });
    game.Kill();
    Build();
    bool isWanted = false, isThere = false;
    game.Get<Prizes>().Register([&](auto& id) {
        isWanted |= id == "Unicorn";
        return isThere ? std::optional(Prize{.id = id, .model = feature->assets.GetTemplate("Views/VisualGift")})
                       : std::nullopt;
    });
    game.Seconds(5);
    EXPECT_TRUE(isWanted);
    game.ShowMap();
    auto& stage = *game.Await<LevelCalendarPopupInfoView>().modelPresenter;
    EXPECT_TRUE(stage.Children().empty());
    isThere = true;
    for (int prize = 0; prize < 2; ++prize) game.Get<Prizes>().Came.Raise();
    EXPECT_EQ(stage.Children().size(), 1u);
    EXPECT_FALSE(game.View<LevelCalendarPopupInfoView>()->parcel->GetObject().IsActive())
        << "it is no longer hidden in it";
}

TEST_F(LevelCalendarTest, WhereAThemeHasNoParcelOfItsOwnForADayTheUsualOneStandsThere) {
    month.Meta["Id"] = "Valentine";
    game.Schedule({month});
    Begin();
    auto& day = feature->assets.Create<VisualDay>("Views/VisualDay");
    for (const int number : {1, 15}) {
        day.Show(number, VisualDay::Look::Missed, false);
        for (auto& parcel : day.parcels) EXPECT_EQ(parcel->SpriteName, "Gift1") << number;
    }
}

TEST_F(LevelCalendarTest, AThemeMaySayWhereItsFirstDaysStandAndHowLarge) {
    Begin();
    auto& view = feature->assets.Create<LevelCalendarView>("Views/LevelCalendarView");
    Object& attic = Object::Create("Attic");
    attic.transform.SetLocalPosition({40, 300, 0});
    attic.transform.SetLocalScale(1.2f);
    view.dayPivots = {attic};
    std::vector<Handle<VisualDay>> days;
    for (int i = 0; i < 2; ++i) days.push_back(feature->assets.Create<VisualDay>("Views/VisualDay"));
    view.Place(days);
    EXPECT_EQ(days[0]->GetTransform().Position(), Vec3(40, 300, 0));
    EXPECT_FLOAT_EQ(days[0]->GetTransform().Scale().x, 1.2f);
    EXPECT_GT(days[1]->GetTransform().Scale().x, 1.2f) << "one of two";
}

TEST_F(LevelCalendarTest, ItEndsByItselfOnceItsLastWindowIsOpen) {
    Travel(3);
    game.Get<levelplay::LevelPlacements>();
    SkipIntroduction();
    feature->event.Data()->LastCompletedDate = DateTime(2026, 1, 3);
    game.WinLevel();
    game.Play("until LevelCalendarView\ntap BasicRewardView(Clone)/touch\ngone LevelCalendarView\nstep 2");
    EXPECT_FALSE(feature->event.IsOn());
}

TEST_F(LevelCalendarTest, ItsPicturesComeWithTheLevelBeforeIt) {
    game.Kill();
    Build();
    game.Get<content::AssetIdentifierUrlGetter>().PlayersDay = [] { return -1; };  // no bundle is due
    for (const int level : {3, 4}) {
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(level - 1);
        game.Seconds(5);
        EXPECT_EQ(feature->assets.AreAssetsReady(), level == 4);
    }
}

TEST_F(LevelCalendarTest, OfTwoDaysOfOneDateTheFirstIsDoneWithItsOwnLevels) {
    BeginWith([](auto& days) { days[1]["Date"] = "2026-01-01"; });
    EXPECT_EQ(feature->calendar.LevelsToGo(0), 1);
    Win();
    EXPECT_EQ(Standing(), "2+0 !0");
}

TEST_F(LevelCalendarTest, AScheduleOfAnEarlierFormKeepsItsRewards) {
    month.Meta = Json::Parse(R"({"Id": "Winter", "Days": [{"Date": "2026-01-01", "requiredCompletedLevels": 1,
        "PrimaryRewards": {"Rewards": [{"Type": "Coin", "Amount": 7}]}, "SecondaryRewards": {}}]})");
    month.MetaVersion = 2;
    game.Schedule({month});
    const auto all = feature->event.AllMetaData();
    ASSERT_EQ(all.size(), 1u);
    const auto rewards = all[0]->Days.at(0).DayRewards.All();
    ASSERT_EQ(rewards.size(), 1u);
    EXPECT_EQ(rewards[0].Amount, 7);

    month.MetaVersion = -1;
    game.Schedule({month});
    EXPECT_TRUE(feature->event.AllMetaData().empty()) << "there was no such form";
}

}  // namespace
}  // namespace features::level_calendar
