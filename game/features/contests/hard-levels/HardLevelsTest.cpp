/*
 * Plays the hard-levels event in a TestGame: how it is offered, begun and declined, how many moves
 * it takes from levels, how its trail looks around a level, what it pays and how it ends. The
 * fixture schedules a trail that gives 1 rocket after the first win and 10 more after the second.
 * A test then changes the schedule, lets time pass, taps through pop-ups or raises level results,
 * and looks at the event, the inventory or the scene. Until event.Begin() has succeeded, or the
 * invitation was accepted, levels keep their usual moves.
 */
#include "engine/assets/Resources.h"
#include "engine/base/Durations.h"
#include "engine/particles/ParticleSystem.h"
#include "game/app/OnScreen.h"
#include "game/backend/LiveContent.h"
#include "game/economy/Inventory.h"
#include "game/feature/testing/Heard.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/contests/hard-levels/HardLevelsSystem.h"
#include "game/features/contests/level-rush/LevelRushSystem.h"
#include "game/home/HomeScreen.h"
#include "game/levelplay/LevelFlows.h"
#include "game/levelplay/MovesAdjustment.h"
#include "game/levelplay/StartView.h"
#include "game/persistence/UserSettings.h"
#include "game/ui/Label.h"
#include "game/ui/UICamera.h"

namespace features::hard_levels {
namespace {

using levelplay::LevelEndState;
using levelplay::LevelProxy;

class HardLevelsTest : public testing::Test {
protected:
    // The current level and the RequiredLevel of Trail() belong together: at 20 he may just join.
    // A trail that requires more, such as 50, is not offered to him, so changing one number alone
    // breaks the tests that begin it.
    HardLevelsTest() {
        game.Configure(R"({"NewToday": {"Things": []}})");
        Build();
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(20);
        Schedule("trail-1");
    }
    static LevelProxy Level(const std::string& file) { return {"Main", TestGame::IndexOfLevel(file)}; }
    // Away and Kill are followed by another call of this before the pointer is used again, as the
    // system has to be fetched from the game that runs then.
    void Build() { feature = &game.Get<HardLevelsSystem>(); }
    // The thresholds come from level files and not from fixed numbers, so they stay at the same
    // levels when the order changes. A threshold level already belongs to the next stage: 029
    // loses 1 move, 030 loses 2.
    backend::FeatureDTO Trail(const std::string& id, int seconds = oneDay) {
        Json meta = Json::Parse(R"({"LevelDatabaseContext": "Main", "RequiredLevel": 20,
            "MovesReduction": {"EarlyGameMovesReduction": {"DefaultNormalLevelDecrease": 1},
                "MidGameMovesReduction": {"DefaultNormalLevelDecrease": 2, "DefaultHardLevelDecrease": 3},
                "LateGameMovesReduction": {"DefaultNormalLevelDecrease": 4}},
            "HardLevelRushRewards": [{"LevelIndex": 1, "Items": [{"Type": "BoosterRocket", "Amount": 1}]},
                {"LevelIndex": 2, "Items": [{"Type": "BoosterRocket", "Amount": 10}]}]})");
        meta["MovesReduction"]["EarlyGameLevelThreshold"] = Level("030").HumanNumber();
        meta["MovesReduction"]["MidGameLevelThreshold"] = Level("060").HumanNumber();
        // HardMoves is the number of moves itself and no decrease. It goes before the stage of the
        // level: 033 starts with 7 moves, not with 2 or 3 fewer than usual.
        meta["HardLevelsDefinitions"] =
            Json::Array{Json::Object{{"HumanNumber", Level("033").HumanNumber()}, {"HardMoves", 7}}};
        return {.Id = id,
                .Type = "hard-levels-vistel",
                .EndAt = game.Now() + seconds,
                .Meta = std::move(meta),
                .MetaVersion = 3};
    }
    // The trail goes behind those in `all`, and the whole list takes the place of the former
    // schedule. So Schedule("trail-2") also removes trail-1, while Schedule("trail-2",
    // {Trail("trail-1")}) keeps both.
    void Schedule(const std::string& id, std::vector<backend::FeatureDTO> all = {}, int seconds = oneDay) {
        all.push_back(Trail(id, seconds));
        game.Schedule(std::move(all));
    }
    // The id stays trail-1, so that a trail which has begun finds its own data changed, and not
    // another trail beside it. The list of rewards is there but empty.
    void TakePresentsAway(int seconds = oneDay) {
        game.Schedule({{.Id = "trail-1",
                        .Type = "hard-levels-vistel",
                        .EndAt = game.Now() + seconds,
                        .Meta = Json::Parse(R"({"RequiredLevel": 20, "HardLevelRushRewards": []})"),
                        .MetaVersion = 3}});
    }
    // Stands for a whole level: only the result is raised, so progress and presents must follow
    // from LevelDecided alone, without a scene.
    void Decide(LevelEndState end) { game.Get<levelplay::LevelResults>().LevelDecided.Raise({.EndState = end}); }
    int Rockets() { return game.Get<InventoryService>().GetAmount("BoosterRocket"); }
    // What he sees of it before a level.
    HardLevelsProgressDisplay& Trail() {
        // Waits for a start view, so a flow that opens one has to be under way, as after
        // BeginTrail or a lost level.
        return *game.Await<levelplay::LevelStartView>().GetObject().FindBelow<HardLevelsProgressDisplay>();
    }
    // Goes round the invitation by beginning the event directly, then opens the start view of the
    // next level, where Trail() finds the display.
    void BeginTrail() {
        EXPECT_TRUE(feature->event.Begin());
        game.ShowMap();
        game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    }

    TestGame game;
    HardLevelsSystem* feature = nullptr;
};

TEST_F(HardLevelsTest, LevelsHaveFewerMovesWhileItIsOn) {
    const auto less = [&](const std::string& file) {
        const LevelProxy level = Level(file);
        const auto moves = game.Get<levelplay::PlayLevelFactory>().StartingMoves.HardLevel(level);
        // No answer means that the level keeps its usual moves, which counts as 0 fewer here.
        return moves ? level.LevelAsset().Moves - *moves : 0;
    };
    EXPECT_EQ(less("029"), 0) << "it has not begun";
    ASSERT_TRUE(feature->event.Begin());
    EXPECT_EQ(less("018"), 0) << "before its first level";
    EXPECT_EQ(less("029"), 1);
    EXPECT_EQ(less("030"), 2);
    EXPECT_EQ(less("031"), 3) << "a hard one";
    // The difference depends on the level file, as 7 is what remains: with 20 usual moves it would
    // be 13.
    EXPECT_EQ(less("033"), Level("033").LevelAsset().Moves - 7);
    EXPECT_EQ(less("060"), 4) << "a very hard one counts like most";
    // The same id with a nearer end shortens the trail that is on. After 3 seconds its 2 are over,
    // and the level that had 4 moves fewer has all of them again.
    Schedule("trail-1", {}, 2);
    game.Seconds(3);
    EXPECT_EQ(less("060"), 0);
}

TEST_F(HardLevelsTest, ThePlayButtonLooksHardUntilItsTimeIsUp) {
    Schedule("trail-1", {}, 12);
    ASSERT_TRUE(feature->event.Begin());
    auto& map = game.ShowMap();
    game.Seconds(3);
    // The object is looked up once and kept over the end of the trail, so the button has to change
    // by itself while the map stays open: it is hard after 3 seconds and no longer after 15, with
    // an end at 12.
    const auto& look = *map.UI.ButtonsView()->GetObject().FindBelow<home::PlayLevelButtonAnimations>()->hlcVisuals;
    EXPECT_TRUE(look.IsActive());
    game.Seconds(12);
    EXPECT_FALSE(look.IsActive());
}

TEST_F(HardLevelsTest, ALevelWearsThornsAndNotItsOwnFrameWhileItIsOn) {
    game.ReachLevel("031");  // a hard one
    // Gives the hard frame first and the thorns second. It awaits the view on each call, as the
    // second start view is another one than the first.
    const auto frames = [&] {
        const auto& panel = *game.Await<levelplay::LevelStartView>().GetObject().FindChild("panel");
        return std::pair(panel.FindChild("hard")->IsActive(), panel.FindChild("thorns")->IsActive());
    };
    game.ShowMap();
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    EXPECT_EQ(frames(), std::pair(true, false));
    // The first start view must be gone before the next flow starts, else frames() could still
    // find the old one.
    game.Play("tap LevelStartView(Clone)/panel/close\ngone LevelStartView");
    ASSERT_TRUE(feature->event.Begin());
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    EXPECT_EQ(frames(), std::pair(false, true));
}

// The operator says who comes first below a start.
TEST_F(HardLevelsTest, ALevelWearsThornsAlsoWhereAnotherStandsBelowIt) {
    // The other entry is there before the trail begins and uses the same look below the start. The
    // trail's own pivot must be active all the same.
    levelplay::AroundLevel other{
        game.Get<levelplay::LevelPlaces>(),
        {.id = "LevelRush", .start = {.look = "HardLevels/Progress/HardLevelsLevelStartProgressDisplay"}}};
    BeginTrail();
    EXPECT_TRUE(game.Await<levelplay::LevelStartView>().hardLevelsPivot->IsActive());
}

TEST_F(HardLevelsTest, ATrailWhosePresentsAreTakenAwayRestsAndLevelsGoOn) {
    ASSERT_TRUE(feature->event.Begin());
    TakePresentsAway();
    // HardLevelsProgressDisplay::Show reads the last reward without asking whether there is one,
    // so an empty list has to be stopped before it. The level is played from its start to its
    // completed view, as the trail is shown before and after a level.
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Play("until LevelStartView\ntap play\nuntil GameView\nwin\nuntil LevelCompletedView\nwait 1");
    EXPECT_TRUE(feature->event.IsOn());
}

TEST_F(HardLevelsTest, ATrailWhosePresentsAreTakenAwayEndsWithoutAWord) {
    ASSERT_TRUE(feature->event.Begin());
    TakePresentsAway(2);
    // The trail ends 2 seconds after its presents went. No tap follows on the map: its data must
    // disappear without a pop-up that waits for an answer.
    game.Seconds(3);
    game.ShowMap();
    game.Seconds(5);
    EXPECT_FALSE(feature->event.Data());
}

TEST_F(HardLevelsTest, WhoDeclinesIsNotAskedAgain) {
    game.ShowMap();
    game.Await<HardLevelsStartView>();
    // The click is sent as soon as the view is found, while it has only just come. Such an early
    // one must not count as declining, so the view is still there a second later.
    app::FindActive("HardLevelsStartPopup(Clone)/panel/close")->Send("OnClick");
    game.Seconds(1);
    ASSERT_TRUE(game.View<HardLevelsStartView>()) << "this tap was meant for the map";
    // Closing the second question only leads back to the first. The trail is declined when the
    // first one is closed too.
    game.Play(
        "tap HardLevelsStartPopup(Clone)/panel/ok\n"
        "tap HardLevelsConfirmStartPopup(Clone)/dialog/close\ngone HardLevelsConfirmStartPopup\nwait 1\n"
        "tap HardLevelsStartPopup(Clone)/panel/close\ngone HardLevelsStartPopup");
    EXPECT_FALSE(feature->event.IsOn());
    EXPECT_FALSE(feature->event.Begin());
    // The refusal is kept by id. As long as trail-1 is on the schedule, trail-2 beside it can't
    // begin either; once trail-2 stands alone, it can.
    Schedule("trail-2", {Trail("trail-1")});
    EXPECT_FALSE(feature->event.Begin()) << "nor by another one beside it";
    Schedule("trail-2");
    EXPECT_TRUE(feature->event.Begin());
}

// Each group of players has its own.
TEST_F(HardLevelsTest, OfTwoTrailsHeIsInvitedToTheOneThatIsHis) {
    auto other = Trail("trail-1", 2);
    // He is at level 20 and this one requires 50, so only trail-2 is his. Its last present comes
    // at level 2, hence the "2 hard levels" in the invitation.
    other.Meta = Json::Parse(R"({"RequiredLevel": 50, "HardLevelRushRewards": []})");
    Schedule("trail-2", {other});
    game.ShowMap();
    EXPECT_NE(game.Await<HardLevelsStartView>().mainLabel->text.find("2 hard levels"), std::string::npos);
    game.Seconds(3);  // that the other one is over is nothing to him
    game.Play(
        "tap HardLevelsStartPopup(Clone)/panel/ok\ntap HardLevelsConfirmStartPopup(Clone)/dialog/ok\n"
        "gone HardLevelsStartPopup");
    EXPECT_EQ(feature->event.Id(), "trail-2");
}

// It is on there, and this version can't read what the service says of it.
TEST_F(HardLevelsTest, WhoseNewerPhoneHasATrailIsInvitedToNoOther) {
    Schedule("trail-2");
    ActivatedFeatureInstanceData newer;
    newer.Feature() = {.Id = "trail-1", .Type = "hard-levels-vistel", .EndUnixTime = game.Now() + oneDay};
    // The data is put in directly, as if it had been merged from his other phone. The schedule
    // lists only trail-2, so the activated trail-1 alone must keep the invitation away.
    game.Get<FeatureManager>().GetFeatureTypeData(feature->event).ActivatedFeatureInstanceDatas = {newer};
    game.ShowMap();
    game.Seconds(1);
    EXPECT_FALSE(game.View<HardLevelsStartView>());
}

TEST_F(HardLevelsTest, ATrailWithoutAnEndIsNotOverWhenItInvites) {
    // The seconds are added to the time of now, so EndAt becomes 0: at time 1000 it is 1000 -
    // 1000. Zero stands for no end and must not be read as an end long past.
    Schedule("trail-2", {}, static_cast<int>(-game.Now()));
    game.ShowMap();
    EXPECT_NE(game.Await<HardLevelsStartView>().timer->timeLeftLabel->text, "Ended");
}

TEST(HardLevelsMergeTest, ATrailThatWasDeclinedOnOnePhoneStaysSo) {
    // This is the state that both phones last had in common. The side that differs from it has the
    // newer refusal, so trail-2 wins whether it is here or there.
    const HardLevelsPersistableState last{"trail-1"};
    for (auto [here, there] : {std::pair("trail-2", "trail-1"), {"trail-1", "trail-2"}}) {
        HardLevelsPersistableState both{here};
        both.MergeFromOther({there}, &last);
        EXPECT_EQ(both.LastRejectedFeatureID, "trail-2");
    }
}

// Whoever runs the game can change the moves of levels too.
TEST_F(HardLevelsTest, TheQuestionNamesTheMovesThatHeWillHave) {
    game.Get<levelplay::MovesAdjustmentSystem>();
    const auto level = game.Get<levelplay::MainLevelsManager>().GetNextLevelProxyToPlay();
    // The doubled braces are how fmt writes single ones. The config gives 5 more moves to the very
    // level that the question is about.
    game.Configure(fmt::format(R"({{"MovesAdjustmentForMainLevels": {{"e": true, "l": [{{"ln": {}, "ma": 5}}]}}}})",
                               level.HumanNumber()));
    game.ShowMap();
    game.Play("tap HardLevelsStartPopup(Clone)/panel/ok\nuntil HardLevelsConfirmStartPopup");
    const auto& question = game.Await<HardLevelsConfirmView>();
    EXPECT_EQ(question.moves->text, std::to_string(level.LevelAsset().Moves + 5));
    // Both changes count: 5 more from the config and 1 fewer from the early stage of the trail
    // make 4. A level with 25 moves shows 30 as usual and 29 as hard.
    EXPECT_EQ(question.hardMoves->text, std::to_string(level.LevelAsset().Moves + 4));
}

TEST_F(HardLevelsTest, WhoTriesAgainSeesTheBrakes) {
    game.ReachLevel("022");  // without a lesson
    BeginTrail();
    // Read soon after the view opens, because Play puts the idle animation behind the lights:
    // later the name would be another one.
    EXPECT_EQ(Trail().road->AnimationName(), "Lights");
    game.Play(
        "wait 5\ntap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 3\nmove\nwait 3\nlose\nuntil "
        "OutOfMovesView\nwait 1\nkey escape");
    EXPECT_EQ(Trail().road->AnimationName(), "Brakes");
}

// Somebody else has something to say before the same level.
TEST_F(HardLevelsTest, WhatIsWhatOnTheTrailIsSaidWhenHeCanSeeIt) {
    game.ReachLevel("022");  // without a lesson
    BeginTrail();
    const auto bubble = Trail().scoreTutorialTooltip;
    // Any view on top will do for this, and the info pop-up is at hand. The bubble has to wait as
    // long as the start view is not the top one.
    auto& other = Create<HardLevelsView>("HardLevels/HardLevelsInfoPopup");
    game.Get<views::IViewPresentation>().ShowView(other);
    game.Seconds(5);
    EXPECT_FALSE(bubble->tooltipPivot->IsActive());
    other.Close();
    game.Play("gone HardLevelsInfoPopup");
    // After the window has gone the delay runs anew, 1 second by default, and the bubble then
    // stays for 1.25. So 1.5 seconds fall into the time in which it is seen.
    game.Seconds(1.5f);
    EXPECT_TRUE(bubble->tooltipPivot->IsActive());
    game.Play("tap LevelStartView(Clone)/panel/play\nuntil GameView");
}

TEST_F(HardLevelsTest, AWindowOverTheFirstBubbleKeepsTheSecondOneWaiting) {
    game.ReachLevel("022");  // without a lesson
    BeginTrail();
    const auto first = Trail().scoreTutorialTooltip;
    const auto second = Trail().rewardPivots.front()->rewardTooltip;
    while (!first->tooltipPivot->IsActive()) game.Frames(1);
    // The first bubble is up by now, so the routine is past its first wait. The window has to hold
    // back the second one as well, and to release the input lock that was taken for the first.
    auto& other = Create<HardLevelsView>("HardLevels/HardLevelsInfoPopup");
    game.Get<views::IViewPresentation>().ShowView(other);
    game.Seconds(5);
    EXPECT_FALSE(second->tooltipPivot->IsActive());
    EXPECT_FALSE(ui::UICamera::InputDisabled()) << "he can close it";
    other.Close();
    game.Play("gone HardLevelsInfoPopup");
    game.Seconds(1.5f);
    EXPECT_TRUE(second->tooltipPivot->IsActive());
}

TEST_F(HardLevelsTest, ATrailWithOnlyTheChestHasOneThingToSay) {
    game.ReachLevel("022");  // without a lesson
    // With the chest as the only reward no present stands at the road, so there is no second
    // bubble and the routine ends after the first.
    game.Schedule({{.Id = "trail-2",
                    .Type = "hard-levels-vistel",
                    .EndAt = game.Now() + oneDay,
                    .Meta = Json::Parse(R"({"RequiredLevel": 20, "HardLevelRushRewards": [
                        {"LevelIndex": 2, "Items": [{"Type": "BoosterRocket", "Amount": 1}]}]})"),
                    .MetaVersion = 3}});
    BeginTrail();
    const auto bubble = Trail().scoreTutorialTooltip;
    // Waits until the bubble has come, then until it has gone. The short time after that lets the
    // routine end and give the input back; a second bubble would still hold it.
    for (const bool isThere : {true, false})
        while (bubble->tooltipPivot->IsActive() != isThere) game.Frames(1);
    game.Seconds(0.2f);
    EXPECT_FALSE(ui::UICamera::InputDisabled());
}

TEST_F(HardLevelsTest, WhoHasWonAllLevelsIsNotAsked) {
    auto& levels = game.Get<levelplay::MainLevelsManager>();
    // No next level is left whose moves a question could name. The info pop-up takes the place of
    // the invitation, and the trail is on after its ok.
    levels.SetCurrentLevel(levels.NumberOfAvailableLevels());
    game.ShowMap();
    game.Play("tap HardLevelsInfoPopup(Clone)/panel/ok\ngone HardLevelsInfoPopup");
    EXPECT_TRUE(feature->event.IsOn());
}

TEST_F(HardLevelsTest, OnlyWhoHasPlayedIsPraisedAtItsEnd) {
    for (const bool hasPlayed : {false, true}) {
        Schedule(hasPlayed ? "trail-3" : "trail-2");
        ASSERT_TRUE(feature->event.Begin());
        // One win and one loss make a progress of 1: the loss takes nothing away, and he counts as
        // someone who has played.
        if (hasPlayed) Decide(LevelEndState::Completed);
        if (hasPlayed) Decide(LevelEndState::Failed);
        // The trail lasts one day and he is away as long, so it runs out while the game isn't
        // open. Each round needs a new id, as the former trail is over.
        game.Away(oneDay);
        Build();
        game.ShowMap();
        game.Play("until HardLevelsExpiredPopup");
        const auto& view = game.Await<HardLevelsView>();
        EXPECT_EQ(view.words->text.contains("Bravely done!"), hasPlayed);
        EXPECT_EQ(view.trail->currentProgressLabel->text, hasPlayed ? "1" : "0");
        game.Play("tap HardLevelsExpiredPopup(Clone)/panel/ok\ngone HardLevelsExpiredPopup");
    }
}

TEST_F(HardLevelsTest, PresentsAreGivenOnceAndTheLastOneEndsIt) {
    ASSERT_TRUE(feature->event.Begin());
    // The rockets are the sum after each result: 0, then 1, still 1, then 1 + 10 = 11. The win
    // after the last present adds nothing. An abandoned level counts as failed, just like a lost
    // one.
    for (auto [end, rockets] : {std::pair(LevelEndState::Failed, 0),
                                {LevelEndState::Completed, 1},
                                {LevelEndState::Abandoned, 1},
                                {LevelEndState::Completed, 11},
                                {LevelEndState::Completed, 11}}) {
        Decide(end);
        EXPECT_EQ(Rockets(), rockets);
        EXPECT_EQ(feature->event.Data()->LastLevelFailed, end != LevelEndState::Completed);
    }
    // The trail keeps its data until the pop-up is answered, so the pop-up returns after each
    // start with both presents. Rewards were paid with the wins: neither a restart nor the ok may
    // add to the 11.
    for (int start = 0; start < 2; ++start) {  // he closes the game before he has read it
        game.Frames(1);
        game.Kill();
        Build();
        game.ShowMap();
        game.Play("until HardLevelsCompletedPopup");
        EXPECT_EQ(game.Await<HardLevelsView>().presents->Children().size(), 2u);
    }
    game.Play("tap HardLevelsCompletedPopup(Clone)/panel/ok\ngone HardLevelsCompletedPopup\nwait 1");
    EXPECT_FALSE(feature->event.Data());
    EXPECT_EQ(Rockets(), 11);
}

TEST_F(HardLevelsTest, TheChestAtTheEndIsHeardAsItOpens) {
    auto& chest = Create<HardLevelsVisualGift>("HardLevels/Rewards/HardLevelsVisualGift");
    chest.Init(0);
    const Heard fanfare("Chest");
    Fiber show(chest.Appear());
    game.Seconds(1);
    EXPECT_FALSE(fanfare.Was());
    show.Start(chest.AnimateOpen());
    game.Seconds(0.3f);
    EXPECT_TRUE(fanfare.Was());
    EXPECT_GT(chest.sparklesChestOpened->Count(), 0);
    // A tenth of a second is less than the chest takes to shrink, so a count of 0 shows that the
    // sparkles are removed at once and don't fade out with it.
    show.Start(chest.Disappear());
    game.Seconds(0.1f);
    EXPECT_EQ(chest.sparklesChestOpened->Count(), 0);
}

TEST_F(HardLevelsTest, ATrailThatWasWonOnTwoPhonesIsPaidOnce) {
    ASSERT_TRUE(feature->event.Begin());
    auto& settings = game.Get<persistence::UserSettings>();
    persistence::CloudUserSettings before, there;
    // The state before the wins is what both phones had in common. `there` is then taken after the
    // same wins, so each side has 11 rockets more than `before`; adding up both gains would make
    // 22.
    settings.UserSettingsToHashTable(before.Private, before.Public);
    for (int level = 0; level < 2; ++level) Decide(LevelEndState::Completed);
    feature->event.End();
    settings.UserSettingsToHashTable(there.Private, there.Public);
    settings.MergeFromCloud(there, &before);
    EXPECT_EQ(Rockets(), 11);
}

TEST_F(HardLevelsTest, OnlyOneOfThisAndTheLevelRushIsOn) {
    auto& rush = game.Get<level_rush::LevelRushSystem>();
    ASSERT_TRUE(rush.event.BeginLocal(3600));
    EXPECT_FALSE(feature->event.Begin());
    rush.event.End();
    ASSERT_TRUE(feature->event.Begin());
    Schedule("trail-1", {{.Id = "tower", .Type = "level-rush", .EndAt = game.Now() + oneDay, .MetaVersion = 4}});
    // The scheduled rush names the condition that it lacks: it has to wait while the trail is on.
    EXPECT_EQ(rush.event.missing(), "NoHardLevels");
    Decide(LevelEndState::Completed);
    EXPECT_EQ(feature->event.Data()->Progress, 1);
    // A local begin goes past that condition, so both are on at once. The rush then goes first: a
    // win no longer moves the trail, and levels have no hard moves.
    rush.event.BeginLocal(3600);  // as if it had come from his other phone
    Decide(LevelEndState::Completed);
    EXPECT_EQ(feature->event.Data()->Progress, 1);
    EXPECT_FALSE(game.Get<levelplay::PlayLevelFactory>().StartingMoves.HardLevel(LevelProxy("Main", 29)));
}

// The schedule names the moves of very hard levels: whoever changes such a level finds out here.
TEST(HardLevelsScheduleTest, LevelsAreHarderAndCanStillBeWon) {
    const Json files = Json::Parse(*engine::Resources::ReadFile("Schedule/schedule", ".json"));
    const auto meta = JsonSerializer::FromJson<HardLevelsMetaData>(files["HardLevels"]["meta"]);
    for (int number = meta.RequiredLevel; number <= 100; ++number) {
        // Players count levels from 1 and LevelProxy from 0, so number 20 is index 19.
        const LevelProxy level("Main", number - 1);
        const auto usual = static_cast<float>(level.LevelAsset().Moves);
        const auto hard = static_cast<float>(meta.StartingMoves(level).value());
        // Both bounds are exclusive. A level with 30 moves must have between 20 and 29 on the
        // trail, as 0.66 of 30 is 19.8.
        EXPECT_TRUE(hard < usual && hard > 0.66f * usual)
            << number << ": " << hard << " of " << usual << " moves; see HardLevelsDefinitions in HardLevels.json";
    }
}

}  // namespace
}  // namespace features::hard_levels
