/*
 * Drives the system inside a whole test game: a tower is scheduled or begun locally, levels are
 * won, and rockets, progress and windows are checked. Where no window matters, ComeToMap() and
 * Win() just raise the events that the system listens to; where one does, a script plays the game.
 * Begin() has to follow a restart of the game, since it looks up the system that the tests hold by
 * pointer. Some tests build the views alone, without an event.
 */
#include "engine/base/Durations.h"
#include "engine/scene/Scene.h"
#include "game/analytics/Analytics.h"
#include "game/backend/LiveContent.h"
#include "game/economy/Inventory.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/contests/level-rush/LevelRushSystem.h"
#include "game/features/contests/level-rush/spare/SituationViews.h"
#include "game/levelplay/LevelFlows.h"
#include "game/persistence/UserSettings.h"
#include "game/platform/Notifications.h"
#include "game/ui/Label.h"
#include "game/views/Presentation.h"

namespace features::level_rush {
namespace {

// Amounts of 1, 10 and 100 let the sum tell which presents were given: 111 is all three, 110 all
// but the first. Two of them wait at the same level.
constexpr auto rewards = R"({"MinimumLevelsRemaining": 5, "Rewards": [
    {"LevelIndex": 1, "Items": [{"Type": "BoosterRocket", "Amount": 1}]},
    {"LevelIndex": 3, "Items": [{"Type": "BoosterRocket", "Amount": 10}]},
    {"LevelIndex": 3, "Items": [{"Type": "BoosterRocket", "Amount": 100}]}]})";

class LevelRushTest : public testing::Test {
protected:
    LevelRushTest() {
        // Level 19 just meets LevelRequired, and the next one, 20, is no trigger, so nothing
        // begins by itself. The configured present differs from the scheduled ones, so the rockets
        // show which track was paid.
        game.Configure(R"({"NewToday": {"Things": []}, "LevelRushConfig": {"Enabled": true, "LevelRequired": 19,
            "UseTriggerLevels": true, "TriggerLevels": [10], "MaxPlayTimeDuration": 3600,
            "Rewards": [{"LevelIndex": 2, "Items": [{"Type": "BoosterRocket", "Amount": 1}]}]}})");
        Begin(19);
    }
    void Begin(int level) {
        rush = &game.Get<LevelRushSystem>();
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(level);
    }
    void Schedule() {
        // A new id each time, so that a later call schedules another tower and not the one that
        // has ended.
        game.Schedule({{.Id = fmt::format("tower-{}", ++schedules),
                        .Type = "level-rush",
                        .EndAt = game.Now() + oneDay,
                        .Meta = Json::Parse(rewards),
                        .MetaVersion = 4}});
    }
    void ComeToMap() { game.Get<FeatureManager>().MomentCame.Raise(Moment::Map); }
    void Win() {
        game.Get<levelplay::LevelResults>().LevelDecided.Raise({.EndState = levelplay::LevelEndState::Completed});
    }
    int Rockets() { return game.Get<InventoryService>().GetAmount("BoosterRocket"); }

    TestGame game;
    LevelRushSystem* rush = nullptr;
    int schedules = 0;
};

TEST_F(LevelRushTest, EachPresentIsGivenOnceInTheFrameOfItsLevel) {
    Schedule();
    ComeToMap();
    ASSERT_TRUE(rush->event.IsOn());
    // The second win reaches nothing, the third reaches both presents at level 3, and the fourth
    // is not counted because all are taken.
    for (int rockets : {1, 1, 111, 111}) {
        Win();
        EXPECT_EQ(Rockets(), rockets);
    }
    EXPECT_EQ((*game.Get<analytics::Analytics>().Last("levelRushProgressed"))["TierReached"].Int(), 3);
    EXPECT_EQ(rush->event.Data()->Progress, 3) << "the tower is done";
    ComeToMap();
    EXPECT_FALSE(rush->event.IsOn());
}

TEST_F(LevelRushTest, ALevelThatHasBegunInTimeCountsHoweverLateItIsWon) {
    game.Schedule({});
    ASSERT_TRUE(rush->event.BeginLocal(30));
    rush->hasRead = true;
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    // The tower has 30 seconds and the level takes more than 40, so the win falls after the end.
    game.Play("until LevelStartView\ntap play\nuntil GameView\nwait 40\nwin\nuntil LevelRushProgressAndTimer");
    EXPECT_FALSE(rush->event.IsOn());
    EXPECT_EQ(rush->event.Data()->Progress, 1);
}

// Somebody may empty the list by mistake.
TEST_F(LevelRushTest, ATowerWithoutPresentsIsNotShownAndLevelsGoOn) {
    game.Schedule({});
    ASSERT_TRUE(rush->event.BeginLocal(3600));
    // An event begun locally takes its presents from the configuration, so emptying that makes
    // HasPresents() false in the middle of the event. Count() goes on, since a track without
    // presents does not pass for one with all taken.
    game.Configure(R"({"LevelRushConfig": {"Enabled": true, "Rewards": []}})");
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Play("until LevelStartView\ntap play\nuntil GameView\nwin\nuntil LevelCompletedView\nwait 1");
    EXPECT_EQ(rush->event.Data()->Progress, 1);
}

TEST_F(LevelRushTest, ItWaitsForItsLevelAndForEnoughOfThem) {
    const int all = game.Get<levelplay::MainLevelsManager>().NumberOfAvailableLevels();
    // With a minimum of 5 and the first present at 1, five levels left are too few and six are
    // enough. In the last pair none is left, and the tower begins too.
    for (auto [level, begins] : {std::pair(18, false), {all - 5, false}, {all - 6, true}, {all, true}}) {
        Begin(level);
        Schedule();
        ComeToMap();
        EXPECT_EQ(rush->event.IsOn(), begins) << level;
        rush->event.End();
    }
}

TEST_F(LevelRushTest, AReminderNamesNoFractionsOfMinutes) {
    // 4000 seconds are 11.1 tenths of an hour, rounded to 11 and told as 1.1; 43200 are exactly
    // 120 tenths.
    game.Configure(R"({"LevelRushConfig": {"Enabled": true, "FeatureNotificationSettings": {
        "NotificationsEnabled": true, "NotificationTimes": [4000, 43200]}}})");
    std::string told;
    const On planned{game.Get<platform::LocalNotifications>().NotificationScheduled,
                     [&](const platform::Notification& one) { told += one.Body; }};
    Schedule();
    ComeToMap();
    EXPECT_TRUE(told.contains("only 1.1 hours") && told.contains("only 12 hours")) << told;
}

TEST_F(LevelRushTest, ItBeginsByItselfOnceAtALevel) {
    game.Schedule({});
    Begin(8);
    ComeToMap();
    EXPECT_FALSE(rush->event.IsOn());
    // LevelRequired is 19, yet the trigger begins the tower at 9.
    Begin(9);  // the tenth is next
    ComeToMap();
    ASSERT_TRUE(rush->event.IsOn());
    Win(), Win();
    EXPECT_EQ(Rockets(), 1) << "by the configured track";
    // The first visit ends the finished tower and at once asks for a new one; StartLevel is still
    // 9, which forbids it. The second finds no event and is refused for the same reason.
    ComeToMap();
    ComeToMap();
    EXPECT_FALSE(rush->event.IsOn()) << "he is still at that level";
}

TEST_F(LevelRushTest, WhatHisOtherPhoneHasReachedIsPaidAtTheEnd) {
    Schedule();
    ComeToMap();
    Win();
    // One rocket is given already; with a progress of 3 merged in, the end gives the 10 and the
    // 100 that are still owed.
    rush->event.Data()->MergeFromOther({.Progress = 3}, nullptr);
    rush->event.End();
    EXPECT_EQ(Rockets(), 111);
}

// Both phones had no line.
TEST_F(LevelRushTest, APresentThatBothPhonesHaveGivenIsTakenBackOnce) {
    Schedule();
    ComeToMap();
    const auto before = *rush->event.Data();
    Win(), Win(), Win();
    // Since the state in before, both phones have given the first present, index 0. Its one rocket
    // is taken from the 111, and the second sync must not take another.
    rush->event.Data()->MergeFromOther({.Progress = 1, .LatestRewardClaimed = 0}, &before);
    for (int again = 0; again < 2; ++again) {
        game.Get<persistence::UserSettings>().SettingsSynced.Raise();
        EXPECT_EQ(Rockets(), 110);
    }
}

TEST_F(LevelRushTest, APresentThatBothPhonesHaveGivenIsTakenBackAlsoAfterItsEnd) {
    Schedule();
    ComeToMap();
    auto& settings = game.Get<persistence::UserSettings>();
    persistence::CloudUserSettings before, there;
    settings.UserSettingsToHashTable(before.Private, before.Public);
    Win();
    rush->event.End();
    settings.UserSettingsToHashTable(there.Private, there.Public);
    settings.MergeFromCloud(there, &before);  // the other phone did the same
    EXPECT_EQ(Rockets(), 1);
}

TEST_F(LevelRushTest, NoTowerStandsBeforeALevelUntilItWasExplained) {
    Schedule();
    // No pop-up comes on the map, so the window that explains the tower is not shown and IsKnown()
    // stays false.
    game.Get<Placements>().only = "none";
    game.ShowMap();
    ASSERT_TRUE(rush->event.IsOn());
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Play("until LevelStartView\nwait 1");
    EXPECT_FALSE(engine::Scene::FindFirst<LevelRushProgressDisplay>());
    game.Play("tap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 2\nwin\nuntil LevelCompletedView\nwait 2");
    EXPECT_FALSE(engine::Scene::FindFirst<LevelRushProgressDisplay>());
    EXPECT_EQ(rush->event.Data()->Progress, 1) << "what has grown is his all the same";
}

TEST_F(LevelRushTest, ATapOnThePresentBeforeALevelTellsWhatIsInIt) {
    Schedule();
    game.ShowMap();
    game.Play("tap LevelRushInfoView(Clone)/panel/ok\ngone LevelRushInfoView");
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Play("until LevelRushProgressTimerAndButton\ntap next\nwait 1");
    const Json* told = game.Get<analytics::Analytics>().Last("Tooltip");
    ASSERT_TRUE(told);
    // RewardID counts places from 1, and RewardQuantity is the number of presents on the track,
    // not of items in this one.
    EXPECT_EQ((*told)["RewardID"].Int(), 1);
    EXPECT_EQ((*told)["RewardQuantity"].Int(), 3);
}

TEST_F(LevelRushTest, TheLanternOfAPresentHasFlaredUpBeforeTheTowerGoes) {
    auto& made = engine::Template::At("LevelRush/LevelRushProgressAndTimer").Create();
    auto& display = *made.FindBelow<LevelRushProgressDisplay>();
    constexpr float flaredUp = 0.75f;  // seconds of its animation
    float lit = 0;
    // Level 4 reaches the first of two presents, so Grow() also waits for its hop. The flight
    // alone, half a second at normal speed, would be shorter than the flare.
    const Fiber growing(display.Grow({.levelsWon = 4, .presents = {4, 8}}));
    for (int i = 0; i < 120 && !growing.IsTerminated(); ++i) {
        // Read before each frame, because at its end Grow() freezes the meter in a new entry,
        // which would hide how far the flare had come.
        lit = display.meter->GetTracks().Current(0)->Time();
        game.Frames(1);
    }
    EXPECT_TRUE(growing.IsTerminated());
    EXPECT_GT(lit, flaredUp);
}

// An operator may promise more than there are rows for.
TEST_F(LevelRushTest, OfManyPresentsTheNextOnesAreShownAndTheGreatOne) {
    // Of 7 with 2 taken, the rows begin at the third present and the last row goes to the seventh,
    // so the sixth is left out. With all 7 taken the rows stop at the last four.
    for (auto& [count, taken, expected] :
         {std::tuple{2, 1, "1 2 "}, {4, 3, "1 2 3 4 "}, {7, 0, "1 2 3 7 "}, {7, 2, "3 4 5 7 "}, {7, 7, "4 5 6 7 "}}) {
        LevelRewards all;
        for (int level = 1; level <= count; ++level) all.push_back({.LevelIndex = level});
        auto& view = Create<LevelRushInfoView>("LevelRushVistel/LevelRushInfoView");
        view.Initialize(game.Get<InventoryService>(), all, taken);
        std::string shown;
        for (auto& row : view.rewardLayouts)
            if (row->GetObject().IsActive()) shown += row->level->text + " ";
        EXPECT_EQ(shown, expected);
        view.GetObject().Destroy();
    }
}

TEST_F(LevelRushTest, WhoHasAnAnimalSeesTheCoinsThatHeGetsInItsPlace) {
    auto& inventory = game.Get<InventoryService>();
    inventory.CoinsInstead = [](auto& item) { return item == "Fox" ? 500 : 0; };
    auto& view = Create<LevelRushInfoView>("LevelRushVistel/LevelRushInfoView");
    view.Initialize(inventory, {{.LevelIndex = 1, .Items = {{"Fox", 1}}}}, 0);
    EXPECT_EQ(view.rewardLayouts[0]->items->GetSlotItems().at(0).Item.ItemId, InventoryItem::Coin);
}

TEST_F(LevelRushTest, ItTellsWhatItIsOnceAndHowItHasEnded) {
    Schedule();
    game.ShowMap();
    auto& view = game.Await<LevelRushInfoView>();
    game.Seconds(3);
    EXPECT_TRUE(view.timer->timeLeftLabel->text.starts_with("23:59:")) << "of a day";
    game.Play("tap ok\ngone LevelRushInfoView");
    Win();
    game.Away(2 * oneDay);
    Begin(20);
    game.Seconds(1);
    ComeToMap();
    ASSERT_FALSE(rush->event.Data());
    // The first kill comes before the window, the second while it is open. Both times PotsAtEnd is
    // still set, since only closing the window clears it.
    for (int start = 0; start < 2; ++start) {
        game.Kill();  // before he was told, and before he has read it
        Begin(20);
        game.Seconds(1);
        game.ShowMap();
        game.Play("until LevelRushEndedView");
    }
    game.Play("tap ok\ngone LevelRushEndedView");
    EXPECT_FALSE(rush->event.Data());
}

TEST_F(LevelRushTest, WhoPlaysNextOnThisPhoneIsToldToo) {
    Schedule();
    for (const char* player : {"ann", "bob"}) {
        game.Get<persistence::UserSettings>().ReplaceByCloud({.UserId = player});
        game.Away(60);
        Begin(19);
        game.ShowMap();
        // The tap is itself the check: it needs the window to come up for the second player too,
        // although the first has closed it on this phone.
        game.Play("tap LevelRushInfoView(Clone)/panel/ok\ngone LevelRushInfoView");
    }
}

// Each situation has its words, and a present gives what is in it once it is open.
TEST_F(LevelRushTest, WindowsOfTheTowerTellWhereItStands) {
    using Type = LevelRushStartView::Type;
    engine::Object& object = engine::Object::Create("start");
    object.Add<ui::UIElement>();
    auto& start = object.Add<LevelRushStartView>();
    const auto label = [&] { return &engine::Object::Create("label", &object).Add<ui::UILabel>(); };
    start.description1Label = label();
    start.description2Label = label();
    start.buttonLabel = label();
    start.expiredLabel = label();
    start.textSetups = {{Type::Start, "A tower!", "Win levels", "Play"}, {Type::Expired, "Over", "", "Fine"}};
    for (auto& [type, words, isExpired] : {std::tuple{Type::Start, "A tower!", false},
                                           {Type::Reminder, "A tower!", false},  // has no words of its own
                                           {Type::Expired, "Over", true}}) {
        start.Initialize(type);
        EXPECT_EQ(start.description1Label->text, words);
        EXPECT_EQ(start.expiredLabel->GetObject().IsActive(), isExpired);
    }

    engine::Object& gift = engine::Object::Create("gift");
    gift.Add<ui::UIElement>();
    auto& reward = gift.Add<LevelRushRewardView>();
    reward.present = engine::Template::At("CustomRewardFlows/Present").Create(&gift).FindBelow<views::ChestVisual>();
    reward.Initialize({.LevelIndex = 3}, 2);
    int given = 0;
    On claimed{reward.ClaimClicked, [&] { ++given; }};
    game.Get<views::IViewPresentation>().ShowView(reward);
    game.Seconds(1);
    reward.Claim();
    // The claim is passed on only once the present has opened: not yet after 0.3 seconds, and
    // exactly once after 2.3.
    game.Seconds(0.3f);
    EXPECT_EQ(given, 0);
    game.Seconds(2);
    EXPECT_EQ(given, 1);
}

}  // namespace
}  // namespace features::level_rush
