#include "engine/base/Clock.h"
#include "engine/base/Durations.h"
#include "engine/device/Plugin.h"
#include "engine/scene/Colliders.h"
#include "game/analytics/Analytics.h"
#include "game/backend/BackendTestTypes.h"
#include "game/backend/LiveContent.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/games/wheel/WheelSystem.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/FullScreenManager.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/liveops/FeatureManager.h"
#include "game/persistence/UserSettings.h"
#include "game/rewards/RewardView.h"
#include "game/ui/Label.h"
#include "game/views/Buttons.h"
#include "game/views/TimerLabel.h"

namespace features::wheel {

class WheelTest : public testing::Test {
protected:
    WheelTest() { Begin(); }
    void Begin() { Begin(Json::Parse(meta)); }
    void Begin(Json with, std::string id = "wheel") {
        game.Configure(R"({"WheelOfFortuneConfig": {"enabled": true, "levelRequired": 3},
            "Placements": {"MapIdle": {"Skippable": [{"ID": "WheelOfFortune", "Enabled": true},
                                                    {"ID": "GiftsAtMap", "Enabled": true}]}}})");
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(11);
        system = &game.Get<WheelSystem>();
        game.Frames(1);
        game.backend.ServerTimeUpdated.Raise(static_cast<int>(game.Now()));
        game.Schedule({{.Id = std::move(id), .Type = "wheel-of-fortune", .Meta = std::move(with), .MetaVersion = 3}});
        system->event.EndOrBegin();
        game.Seconds(1);  // its pictures arrive
    }
    void Away(int seconds) {
        game.Away(seconds);
        Begin();
    }
    const Wheel& Rules() { return system->wheel; }
    Spin Turn() { return system->wheel.Turn(system->wheel.Draw()); }
    // Another wheel than that of the schedule.
    void Change(const char* part, const char* value) {
        Json other = Json::Parse(meta);
        (std::string_view(part) == "steps" ? other["stepsConfig"]["steps"] : other[part]) = Json::Parse(value);
        system->event.End();
        game.Away(oneDay);
        Begin(std::move(other), fmt::format("wheel-{}", game.Now()));
    }
    int Has(const char* item) { return game.Get<InventoryService>().GetAmount(item); }
    WheelOfFortuneMainView& Open() {
        visit.Start(system->Visit());
        auto& view = game.Await<WheelOfFortuneMainView>();
        game.Seconds(3);
        return view;
    }

    static constexpr auto meta = R"({
        "stepsConfig": {"firstSpinFree": true, "dailySpins": 4, "cooldownAfterReset": 600, "customSettings": {"cooldown": 60},
            "steps": [{"cost": {"paymentOptions": [{"type": "Coins", "amount": 10}]}},
                      {"cost": {"paymentOptions": [{"type": "Coins", "amount": 20}, {"type": "Ads"}]}},
                      {"cost": {"paymentOptions": [{"type": "Coins", "amount": 30}, {"type": "Ads"}]}}]},
        "rewards": [{"reward": [{"Type": "BoosterBomb", "Amount": 1}]}, {"reward": [{"Type": "BoosterBomb", "Amount": 1}]},
                    {"reward": [{"Type": "BoosterBomb", "Amount": 1}]}, {"reward": [{"Type": "BoosterBomb", "Amount": 1}]},
                    {"reward": [{"Type": "BoosterBomb", "Amount": 1}]}],
        "goalRewards": {"isChest": true, "reward": [{"Type": "BoosterMagic", "Amount": 1}]}})";
    TestGame game;
    WheelSystem* system = nullptr;
    Fiber visit;
};

TEST_F(WheelTest, EachDayBeginsWithAFreeTurnAndAnEmptyTower) {
    EXPECT_TRUE(Rules().Cost().IsFree());
    Turn();
    EXPECT_EQ(Rules().Cost().Coins(), 20);
    EXPECT_EQ(Rules().Progress(), 1);
    Turn();
    EXPECT_EQ(Has("BoosterMagic"), 0);
    EXPECT_EQ(Turn().progress, 3);
    EXPECT_EQ(Has("BoosterMagic"), 1) << "the tower was full";
    EXPECT_EQ(Rules().Progress(), 0);
    EXPECT_EQ(Rules().SecondsOfRest(), 600);
    Away(600);
    EXPECT_EQ(Rules().SecondsOfRest(), 0);
    EXPECT_EQ(Rules().Cost().Coins(), 10);
    Turn();
    EXPECT_EQ(Rules().SpinsLeft(), 0);
    EXPECT_NEAR(Rules().SecondsOfRest(), oneDay - 600, 10) << "until midnight";
    Away(Rules().SecondsOfRest());
    EXPECT_EQ(Rules().SecondsOfRest(), 0) << "not a second longer";
    EXPECT_TRUE(Rules().Cost().IsFree());
    EXPECT_EQ(Rules().Progress(), 0);
}

// Without a line. He has had some turns earlier, and not more of them.
TEST_F(WheelTest, EachDayHasOneFreeTurnHoweverOftenHisClockGoesAheadAndBack) {
    const auto setClock = [](int days) {
        engine::Clock::SetUtcMilliseconds(engine::Clock::UtcMilliseconds() + int64_t{days} * oneDay * 1000);
    };
    setClock(3);
    EXPECT_TRUE(Rules().Cost().IsFree());
    for (int turn = 0; turn < 2; ++turn) Turn();
    for (const int days : {-3, 2, 1, -3}) {
        setClock(days);
        EXPECT_FALSE(Rules().Cost().IsFree()) << days;
        EXPECT_EQ(Rules().SpinsLeft(), 2);
        EXPECT_EQ(Rules().Progress(), 2);
    }
    for (int turn = 0; turn < 2; ++turn) Turn();
    EXPECT_NEAR(Rules().SecondsOfRest(), 4 * oneDay, 60);
    setClock(4);
    EXPECT_TRUE(Rules().Cost().IsFree());
}

TEST_F(WheelTest, AllPrizesHaveTheSameChance) {
    constexpr int turns = 100'000, prizes = 5, usual = turns / prizes;
    std::array<int, prizes> won{};
    for (int i = 0; i < turns; ++i) ++won.at(static_cast<size_t>(Turn().prize));
    for (const int count : won) EXPECT_NEAR(count, usual, 4.5 * std::sqrt(usual)) << "one in ten thousand runs";
    EXPECT_EQ(Has("BoosterBomb"), turns);
}

TEST_F(WheelTest, TheWheelStopsAtItsPrizeHoweverSlowThePhone) {
    auto& view = Open();
    for (const float frameTime : {1 / 60.f, 1 / 24.f, 0.3f})
        for (const int prize : {3, 0, 0, 4, 1}) {
            game.frameTime = frameTime;
            view.Play(view.wheel->AnimateSpin(prize));
            while (view.IsPlaying()) game.Frames(1);
            EXPECT_EQ(view.wheel->SlotAtPointer(), prize) << frameTime;
        }
}

TEST_F(WheelTest, EachPrizeIsSeenWhereTheWheelStopsHoweverManyThereAre) {
    for (const int count : {1, 3, 8, 11}) {
        std::string prizes;
        for (int i = 1; i <= count; ++i)
            prizes += fmt::format(R"({}{{"reward": [{{"Type": "BoosterBomb", "Amount": {}}}], "isChest": {}}})",
                                  i > 1 ? ", " : "", i, i == 3);
        Change("rewards", ("[" + prizes + "]").c_str());
        auto& wheel = *Open().wheel;
        for (int prize = count - 1; prize >= 0; --prize) {
            Fiber turning(wheel.AnimateSpin(prize));
            while (!turning.IsTerminated()) game.Frames(1);
            const auto& seen = *wheel.rewards[static_cast<size_t>(wheel.SlotAtPointer())];
            EXPECT_EQ(seen.amount->GetObject().IsActive(), prize != 2) << count;
            if (prize == 2)
                EXPECT_EQ(seen.icon->SpriteName, "ChestGold");
            else
                EXPECT_EQ(seen.amount->text, fmt::format("x{}", prize + 1)) << count;
        }
        visit.Terminate();
    }
}

TEST_F(WheelTest, ItsRestCountsRealSecondsAlsoOnAFlightWest) {
    for (int i = 0; i < 3; ++i) Turn();
    engine::Clock::SetUtcOffsetSeconds(-6 * 3600);
    EXPECT_EQ(Rules().SecondsOfRest(), 600);
    game.Seconds(60);
    EXPECT_NEAR(Rules().SecondsOfRest(), 540, 1);
    engine::Clock::SetUtcOffsetSeconds(0);
    system->event.Data()->LastSpinUtc = {};  // as earlier versions have left it
    EXPECT_NEAR(Rules().SecondsOfRest(), 540, 1);
}

TEST_F(WheelTest, ATowerThatIsFullWithTheLastTurnOfTheDayRestsOnlyUntilMidnight) {
    Away(system->needs.day.SecondsLeft() - 60);
    for (int i = 0; i < 3; ++i) Turn();
    system->event.Data()->Progress = Rules().Steps() - 1;
    ASSERT_TRUE(Turn().chest);
    EXPECT_NEAR(Rules().SecondsOfRest(), 60, 10);
    EXPECT_EQ(system->event.Data()->Resets, 0);
    Away(Rules().SecondsOfRest());
    EXPECT_EQ(Rules().SecondsOfRest(), 0);
    for (int i = 0; i < 2; ++i) Turn();
    EXPECT_EQ(system->event.Data()->Resets, 1) << "reports tell the days apart";
}

TEST_F(WheelTest, WithoutATowerThereIsNoChest) {
    Change("steps", "[]");
    for (int i = 0; i < 3; ++i) EXPECT_FALSE(Turn().chest);
    EXPECT_EQ(Has("BoosterMagic"), 0);
    EXPECT_FALSE(Open().goalReward->GetObject().IsActiveInHierarchy());
}

TEST_F(WheelTest, WhoeverIsKilledInATurnHasPaidAndWonOnce) {
    game.Get<InventoryService>().Add(InventoryItem::Coin, 100, "test");
    Turn();
    Open();
    std::vector<std::map<std::string, std::string>> moments;
    game.Play("tap controls/coins");
    for (int frame = 0; frame < 900; ++frame) {
        if (moments.empty() || moments.back() != game.storage.texts) moments.push_back(game.storage.texts);
        if (frame == 500) game.Play("tap BasicRewardView(Clone)/touch");
        game.Frames(1);
    }
    EXPECT_EQ(Has("Coin"), 80);
    EXPECT_EQ(Has("BoosterBomb"), 2);
    visit.Terminate();
    for (auto& moment : moments) {
        game.Kill(moment);
        Begin();
        const bool hasPaid = Has("Coin") == 80;
        EXPECT_EQ(Has("Coin"), hasPaid ? 80 : 100);
        EXPECT_EQ(Has("BoosterBomb"), hasPaid ? 2 : 1);
        EXPECT_EQ(Rules().Progress(), hasPaid ? 2 : 1);
    }
    Open();
    game.Seconds(3);
    EXPECT_EQ(Has("BoosterBomb"), 2) << "the next visit gives nothing of it again";
}

TEST_F(WheelTest, WhoClosesTheGameWhileItTurnsSeesOnTheMapWhatHeHasWon) {
    Open();
    game.Play("tap free\nwait 1");
    for (const bool hasSeenIt : {false, true}) {
        visit.Terminate();
        game.Kill();
        Begin();
        EXPECT_EQ(system->notSeen.Load().Items.empty(), hasSeenIt);
        game.ShowMap();
        if (!hasSeenIt) game.Play("until BasicRewardView\ndismiss BasicRewardView(Clone)/touch\nwait 3");
        EXPECT_EQ(Has("BoosterBomb"), 1);
    }
}

TEST_F(WheelTest, WhatHasNotBeenSeenAsTheScreenChangesIsSeenOnceOnTheMap) {
    game.ShowMap();
    game.Play("tap WheelOfFortuneIntroView(Clone)/event/close\nwait 1");
    Turn();
    for (const char* moment : {"wait 1", "until BasicRewardView\nwait 1"}) {  // the chest is still to come
        auto& data = *system->event.Data();
        data.SpinsMade.clear();
        data.DidLastSpinTriggerProgressCooldown = false;
        data.Progress = Rules().Steps() - 1;
        Open();
        game.Play(std::string("tap free\n") + moment);
        Fiber away(game.Get<FullScreenManager>().ChangeToSameScreen());  // his phone speaks another language now
        game.Seconds(1);
        int seen = 0;
        for (; seen < 9 && game.View<rewards::BasicRewardView>(); ++seen)
            game.Play("tap BasicRewardView(Clone)/touch\nwait 3");
        EXPECT_EQ(seen, 1) << moment;
    }
    EXPECT_EQ(Has("BoosterMagic"), 2);
}

TEST_F(WheelTest, OneTapIsOneTurnAndAFilmPaysToo) {
    auto& view = Open();
    game.Play("tap free");
    game.Frames(5);
    view.FreeSpinButtonClicked();
    game.Play("tap BasicRewardView(Clone)/touch\nwait 3");
    EXPECT_EQ(Has("BoosterBomb"), 1);
    ASSERT_TRUE(view.film->IsActive());
    engine::Plugin::Find("AdMediation")->Script("show", {.answer = "closed"});
    game.Play("tap film\nwait 5");
    EXPECT_EQ(Has("BoosterBomb"), 1) << "he did not see it to its end";
    engine::Plugin::Find("AdMediation")->Script("show", {});
    game.Play("tap film\nuntil BasicRewardView\ntap BasicRewardView(Clone)/touch\nwait 3");
    EXPECT_EQ(Has("BoosterBomb"), 2);
    game.Seconds(5);
    auto& film = *view.film->Get<views::AnimatedButton>();
    EXPECT_TRUE(view.film->IsActive() && film.IsButtonDisabled()) << "there is a pause between two";
    game.Seconds(60);
    EXPECT_FALSE(film.IsButtonDisabled());
    game.Play("tap close\nwait 1");
    EXPECT_TRUE(visit.IsTerminated());
}

TEST_F(WheelTest, ThePauseBetweenTwoFilmsBeginsOnceHeHasSeenWhatTheFirstOneHasBrought) {
    Turn();
    auto& view = Open();
    game.Play("tap film\nuntil BasicRewardView\nwait 40\ntap BasicRewardView(Clone)/touch\nwait 30");
    auto& film = *view.film->Get<views::AnimatedButton>();
    EXPECT_TRUE(film.IsButtonDisabled());
    game.Seconds(35);
    EXPECT_FALSE(film.IsButtonDisabled());
}

TEST_F(WheelTest, AFilmCountsAsOfferedOnceItCanBeWatched) {
    Turn();
    Open();
    game.Play("tap film\nuntil BasicRewardView\ntap BasicRewardView(Clone)/touch\nwait 8\ntap close\nwait 1");
    int offered = 0;
    On told{game.Get<Films>().Offered, [&](auto&) { ++offered; }};
    EXPECT_TRUE(Open().film->IsActive());
    EXPECT_EQ(offered, 0) << "there is a pause between two";
    game.Seconds(60);
    EXPECT_EQ(offered, 1);
}

TEST_F(WheelTest, NobodyWaitsForTheFilmOfWhoPlayedHereBefore) {
    for (const char* player : {"ann", "bob"}) {
        game.Get<persistence::UserSettings>().ReplaceByCloud({.UserId = player});
        Away(1);
        Turn();
        const auto& film = *Open().film;
        EXPECT_TRUE(film.IsActive() && !film.Get<views::AnimatedButton>()->IsButtonDisabled()) << player;
        game.Play("tap film\nuntil BasicRewardView\ntap BasicRewardView(Clone)/touch\nwait 8");
    }
}

TEST_F(WheelTest, WhoPutsHisClockRightDoesNotWaitAnewForAFilm) {
    constexpr int64_t ahead = 600'000;
    Turn();
    auto& view = Open();
    engine::Clock::SetUtcMilliseconds(engine::Clock::UtcMilliseconds() + ahead);
    game.Play("tap film\nuntil BasicRewardView\ntap BasicRewardView(Clone)/touch\nwait 8");
    auto& film = *view.film->Get<views::AnimatedButton>();
    EXPECT_TRUE(film.IsButtonDisabled());
    engine::Clock::SetUtcMilliseconds(engine::Clock::UtcMilliseconds() - ahead);
    game.Seconds(5);
    EXPECT_TRUE(view.film->IsActive() && !film.IsButtonDisabled());
}

TEST_F(WheelTest, AFilmIsPaidAlsoIfTheWheelEndsOrLosesItsPrizesMeanwhile) {
    for (const bool ends : {true, false}) {
        Open();
        engine::Plugin::Find("AdMediation")->Script("show", {.delay = 4});
        game.Play("tap free\ntap BasicRewardView(Clone)/touch\nwait 3\ntap film\nwait 1");
        ASSERT_EQ(Has("BoosterBomb"), 1);
        Json other = Json::Parse(meta);
        other["rewards"] = Json::Array{};
        if (ends)
            system->event.End();
        else
            game.Schedule({{.Id = "wheel", .Type = "wheel-of-fortune", .Meta = other, .MetaVersion = 3}});
        game.Seconds(8);
        EXPECT_EQ(Has("BoosterBomb"), 2) << ends;
        EXPECT_TRUE(visit.IsTerminated());
        game.Kill({});
        Begin();
    }
}

TEST_F(WheelTest, AFilmThatEndsAfterMidnightLeavesTheFreeTurnOfTheNewDay) {
    Turn();
    Open();
    engine::Plugin::Find("AdMediation")->Script("show", {.delay = 4});
    game.Play("tap film\nwait 1");
    engine::Clock::SetUtcOffsetSeconds(static_cast<int>(oneDay - 1 - game.Now() % oneDay));
    game.Play("tap BasicRewardView(Clone)/touch\nwait 3");
    EXPECT_EQ(Has("BoosterBomb"), 2);
    EXPECT_TRUE(Rules().Cost().IsFree());
    EXPECT_EQ(Rules().Progress(), 0);
    engine::Clock::SetUtcOffsetSeconds(0);
}

TEST_F(WheelTest, AnOpenWheelShowsWhatTheServiceHasPutOnItMeanwhile) {
    const auto& view = Open();
    Json other = Json::Parse(meta);
    other["rewards"] = Json::Parse(R"([{"reward": [{"Type": "BoosterMagic", "Amount": 3}]}])");
    game.Schedule({{.Id = "wheel", .Type = "wheel-of-fortune", .Meta = other, .MetaVersion = 3}});
    game.Play("tap free\nuntil BasicRewardView");
    EXPECT_EQ(Has("BoosterMagic"), 3);
    EXPECT_EQ(view.wheel->rewards[static_cast<size_t>(view.wheel->SlotAtPointer())]->amount->text, "x3");
}

TEST_F(WheelTest, AGoalThatIsNoChestSaysHowMuchItIs) {
    EXPECT_FALSE(Open().goalReward->amount->GetObject().IsActive());
    visit.Terminate();
    Change("goalRewards", R"({"reward": [{"Type": "BoosterMagic", "Amount": 3}]})");
    const auto& goal = *Open().goalReward;
    EXPECT_TRUE(goal.amount->GetObject().IsActive());
    EXPECT_EQ(goal.amount->text, "x3");
}

TEST_F(WheelTest, TwoPhonesShareADay) {
    Turn();
    auto there = *system->event.Data();
    there.SpinsMade.begin()->second = 2;
    there.Progress = 2;
    system->event.Data()->MergeFromOther(there, nullptr);
    EXPECT_EQ(Rules().SpinsLeft(), 2);
    EXPECT_EQ(Rules().Progress(), 2);
    EXPECT_TRUE(Turn().chest);
    system->event.Data()->MergeFromOther(there, nullptr);
    EXPECT_EQ(Rules().Progress(), 0) << "the other one did not know that the tower was full";
    EXPECT_FALSE(Turn().chest);
}

TEST_F(WheelTest, ItsButtonOnTheMapFollowsWhatHisOtherPhoneHasTurned) {
    game.ShowMap();
    game.Seconds(1);
    const auto says = [&] {
        return system->button.Live()->GetObject().FindBelow<views::TimerWithLabel>()->timeLeftLabel->text;
    };
    EXPECT_EQ(says(), "Lucky Spin!");
    for (int turn = 0; turn < 4; ++turn) Turn();
    system->event.manager.OnFeaturesMerged.Raise();
    EXPECT_NE(says(), "Lucky Spin!") << "until tomorrow";
}

TEST_F(WheelTest, TheShopTellsWhatEachTurnBringsHoweverItIsPaid) {
    game.Get<InventoryService>().Add(InventoryItem::Coin, 100, "test");
    auto& view = Open();
    const auto& analytics = game.Get<analytics::Analytics>();
    int offered = 0;
    On told{game.Get<Films>().Offered, [&](const FilmOffer& film) {
                offered += film.Place == "WheelOfFortune";
                EXPECT_TRUE(film.Gifts.empty()) << "a turn is no item, and reports would name one";
            }};
    for (auto [button, tag] : {std::pair("free", "freeSpin"), {"film", "adsSpin"}, {"coins", "paidSpin"}}) {
        game.Seconds(2);
        ASSERT_TRUE(view.controls->FindChild(button)->IsActive()) << button;
        game.Play(
            fmt::format("tap controls/{}\nuntil BasicRewardView\ntap BasicRewardView(Clone)/touch\nwait 3", button));
        ASSERT_TRUE(analytics.Last("shopPurchaseCompleted")) << button;
        const Json& bought = *analytics.Last("shopPurchaseCompleted");
        EXPECT_EQ(bought["Tag"].Text(), fmt::format("{}|WheelOfFortune", tag));
        EXPECT_TRUE(bought["Reward"].Text().contains("BoosterBomb")) << bought["Reward"].Text();
    }
    EXPECT_EQ(Has("BoosterBomb"), 3);
    EXPECT_EQ(offered, 1);
}

TEST_F(WheelTest, WhoHasUsedUpHisTurnsIsNotInvited) {
    for (int i = 0; i < 4; ++i) Turn();
    game.ShowMap();
    game.Seconds(3);
    EXPECT_FALSE(game.View<WheelOfFortuneIntroView>());
    Away(oneDay);
    game.ShowMap();
    game.Await<WheelOfFortuneIntroView>();
}

TEST_F(WheelTest, WhoHasFoundItHimselfIsNotInvited) {
    Open().wish = Wish::Close;
    game.Seconds(2);
    game.ShowMap();
    game.Seconds(3);
    EXPECT_FALSE(game.View<WheelOfFortuneIntroView>());
}

TEST_F(WheelTest, ItShowsItselfOnceAndThenHasAMark) {
    game.ShowMap();
    game.Play("tap WheelOfFortuneIntroView(Clone)/event/close\nwait 1");
    const auto& badge = *system->button.Live()->GetObject().FindChild("badge");
    const auto mark = [&] {
        system->button.Badge().Remind();
        game.Seconds(1);
        return badge.IsActive() ? badge.FindBelow<ui::UILabel>()->text : "";
    };
    EXPECT_EQ(mark(), "1") << "a free turn";
    Turn();
    EXPECT_EQ(mark(), "2") << "steps to the chest";
    for (int i = 0; i < 2; ++i) Turn();
    EXPECT_EQ(mark(), "") << "it rests";
    Away(oneDay);
    game.ShowMap();
    game.Seconds(3);
    EXPECT_FALSE(game.View<WheelOfFortuneIntroView>());
}

TEST_F(WheelTest, ItMayInviteEachDayAndAgainAfterAFilledTower) {
    const auto isInvitedAfter = [&](int seconds) {
        Away(seconds);
        game.Configure(R"({"WheelOfFortuneConfig": {"enabled": true, "levelRequired": 3, "invitesDaily": true},
            "Placements": {"MapIdle": {"Skippable": [{"ID": "WheelOfFortune", "Enabled": true}]}}})");
        game.ShowMap();
        game.Seconds(5);
        const bool isInvited = bool(game.View<WheelOfFortuneIntroView>());
        if (isInvited) game.Play("tap WheelOfFortuneIntroView(Clone)/event/close\nwait 1");
        return isInvited;
    };
    EXPECT_TRUE(isInvitedAfter(0));
    EXPECT_FALSE(isInvitedAfter(60)) << "he has said no";
    Turn();
    EXPECT_FALSE(isInvitedAfter(60)) << "he knows it";
    EXPECT_TRUE(isInvitedAfter(oneDay));
    for (int i = 0; i < 3; ++i) Turn();
    EXPECT_FALSE(isInvitedAfter(60)) << "it rests";
    EXPECT_TRUE(isInvitedAfter(600)) << "the tower is empty again";
    EXPECT_FALSE(isInvitedAfter(60));
}

TEST_F(WheelTest, WhatGivesNothingIsNoPrizeAndWhatNeverTurnsNoWheel) {
    Change("rewards", R"([{"reward": [{"Type": "of a later version", "Amount": 1}]}, {"reward": []},
                          {"reward": [{"Type": "BoosterRocket", "Amount": 1}]}, {"reward": [{"Type": "Coin", "Amount": 0}]}])");
    for (int turn = 1; turn < 4; ++turn) {
        Turn();
        EXPECT_EQ(Has("BoosterRocket"), turn);
    }
    Change("rewards", R"([{"reward": [{"Type": "of a later version", "Amount": 1}]}])");
    EXPECT_FALSE(Rules().IsOn());
    game.ShowMap();
    game.Seconds(3);
    EXPECT_FALSE(game.View<WheelOfFortuneIntroView>()) << "it would lead nowhere";
    Change("stepsConfig", R"({"firstSpinFree": true})");
    EXPECT_FALSE(Rules().IsOn());
}

TEST_F(WheelTest, NobodyPaysForATurnThatHasGoneWhileHeWasGettingCoins) {
    Turn();
    game.Get<economy::PurchasingSystem>().coins.TryGetMore = [this](int) {
        game.Get<InventoryService>().Add("Coin", 1000, "test");
        system->event.Data()->SpinsMade.begin()->second = 4;  // on his other phone
        return FiberHelper::Wait(0);
    };
    Open();
    game.Play("tap controls/coins\nwait 3");
    EXPECT_EQ(Has("Coin"), 1000);
    EXPECT_EQ(Has("BoosterBomb"), 1);
}

TEST_F(WheelTest, ItsMarkComesBackWhileHeLooksAtTheMap) {
    game.ShowMap();
    game.Play("tap WheelOfFortuneIntroView(Clone)/event/close\nwait 1");
    for (int i = 0; i < 3; ++i) Turn();
    game.Seconds(2);
    const auto& badge = *system->button.Live()->GetObject().FindChild("badge");
    EXPECT_FALSE(badge.IsActive());
    game.frameTime = 0.5f;
    game.Seconds(610);
    EXPECT_TRUE(badge.IsActive());
}

TEST_F(WheelTest, ItsPriceIsSeenToGoBeforeWhatItBringsComes) {
    game.Get<InventoryService>().Add("Coin", 100, "test");
    Change("rewards", R"([{"reward": [{"Type": "Coin", "Amount": 7}]}])");
    Turn();
    const auto& counter = *Open().GetObject().FindChild("safe")->FindChild("coins")->FindBelow<ui::UILabel>();
    EXPECT_EQ(counter.text, "107");
    game.Play("tap controls/coins\nwait 3");
    EXPECT_EQ(counter.text, "87");
    game.Play("until BasicRewardView\ntap BasicRewardView(Clone)/touch\nwait 3");
    EXPECT_EQ(counter.text, "94");
}

TEST_F(WheelTest, ItsButtonForAFilmStaysWhereItIsAfterOneThatWasTurnedOff) {
    game.Get<InventoryService>().Add("Coin", 100, "test");
    Turn();
    auto& view = Open();
    ASSERT_TRUE(view.film->IsActive());
    engine::Plugin::Find("AdMediation")->Script("show", {.answer = "closed"});
    game.Play("tap film");
    int framesWithout = 0;
    for (int frame = 0; frame < 600; ++frame) {
        game.Frames(1);
        framesWithout += !view.film->IsActive();
    }
    EXPECT_EQ(framesWithout, 0);
}

}  // namespace features::wheel
