#include "engine/base/Durations.h"
#include "engine/scene/Application.h"
#include "game/features/contests/battle-royale/BattleRoyaleSystem.h"

#include "game/analytics/Analytics.h"
#include "game/backend/BackendTestTypes.h"
#include "game/backend/LiveContent.h"
#include "game/economy/Inventory.h"
#include "game/economy/VisualInventory.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/contests/battle-royale/Elimination.h"
#include "game/features/contests/battle-royale/Opponents.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/liveops/FeatureManager.h"
#include "game/persistence/UserSettings.h"
#include "game/ui/Label.h"
#include "game/ui/UICamera.h"

namespace features::battle_royale {
namespace {

using Counts = std::vector<int>;

TEST(EliminationTest, EachLevelPutsOutItsShareAndTheLastOneLeavesTheFinalists) {
    EXPECT_EQ(DistributePlayers(100, 10, {2, 1, 1}), (Counts{55, 33, 10}));
    EXPECT_EQ(DistributePlayers(100, 6, {1, 2, 2, 3, 3, 4, 5}), (Counts{95, 86, 77, 63, 49, 30, 6}));
    EXPECT_EQ(DistributePlayers(100, 10, {1, 1, 1, 1}), (Counts{78, 56, 34, 10})) << "halves go to the even number";
    EXPECT_EQ(DistributePlayers(100, 10, {0, 0, 0}), (Counts{100, 100, 10}));
    EXPECT_EQ(DistributePlayers(100, 10, {}), Counts{});
}

TEST(EliminationTest, HardAndLateLevelsCountForMoreAndWithoutFinalistsAllArrive) {
    BattleRoyaleMetaData meta{.StartingNumberOfPlayers = 100};
    auto& settings = meta.EliminationAlgorithmPrecalculatedSettings;
    foundation::SeededRandom random(1);
    EXPECT_EQ(DrawPlayersLeft(meta, {"normal", "hard"}, random), (Counts{100, 100}));
    settings.FinalPlayersAmounts = {{0, 1}};
    EXPECT_EQ(DrawPlayersLeft(meta, {"normal"}, random), Counts{1}) << "himself";
    settings.FinalPlayersAmounts = {{600, 1}};
    EXPECT_EQ(DrawPlayersLeft(meta, {"normal"}, random), Counts{100}) << "nobody joins on the way";
    settings.FinalPlayersAmounts = {{50, 0}, {10, 1}};
    settings.LevelTypeEliminationWeights = {{"normal", {1, 2}}, {"hard", {4, 5}}};
    settings.ProgressEliminationWeightMultipliers.WeightMultipliers = {1, 1, 4};
    EXPECT_EQ(DrawPlayersLeft(meta, {"normal", "hard", "normal", "unknown"}, random), (Counts{91, 55, 19, 10}));
}

class BattleRoyaleTest : public testing::Test {
protected:
    BattleRoyaleTest() {
        game.Configure(R"({"BattleRoyale": {"UnlocksAtLevel": 3}})");
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(2);
        Begin();
        Schedule(Json::Parse(meta));
        system->event.EndOrBegin();
        game.Frames(2);  // its pictures come
    }
    void Begin() {
        system = &game.Get<BattleRoyaleSystem>();
        race = &system->race;
        game.Frames(1);
        game.backend.ServerTimeUpdated.Raise(static_cast<int>(game.Now()));
    }
    void Schedule(Json rules, std::string id = "r1") {
        game.Schedule({{.Id = std::move(id),
                        .Type = "battle-royale",
                        .EndAt = end,
                        .Meta = std::move(rules),
                        .MetaVersion = 11}});
    }
    void Away(int64_t seconds) {
        game.Away(seconds);
        Begin();
    }
    void Decide(levelplay::LevelEndState end, std::string type = "Default", std::string context = "Main") {
        game.Get<levelplay::LevelResults>().LevelDecided.Raise(
            {.EndState = end, .PlayFlowContextIdentifier = std::move(context), .LevelType = std::move(type)});
    }
    void Win(int times = 1) {
        for (int i = 0; i < times; ++i) Decide(levelplay::LevelEndState::Completed);
    }
    void Lose() {
        Decide(levelplay::LevelEndState::Failed);
        system->screens.ForgetNews();  // he has seen himself fall in
    }
    void WinSprint() {
        ASSERT_TRUE(race->StartSprint());
        Win(3);
        ASSERT_TRUE(race->Data().IsPrizeWaiting());
    }
    // Where the sprint is under way, or the map's button leads.
    void Visit() { visit.Start(system->screens.Visit(game.Get<views::IViewPresentation>())); }
    // He has coins, has lost a sprint, and sees how long he rests.
    BattleRoyaleCooldownView& LoseSprint() {
        game.Get<InventoryService>().Set("Coin", 1000, "test");
        EXPECT_TRUE(race->StartSprint());
        Lose();
        Visit();
        return game.Await<BattleRoyaleCooldownView>();
    }
    int Has(const char* item) { return game.Get<InventoryService>().GetAmount(item); }

    const std::string meta = R"({
        "progressRequiredForCompletion": 3, "startingNumberOfPlayers": 100,
        "cooldownTimerEnabled": true, "cooldownTimeDuration": 600,
        "rewards": {"items": [{"id": "Inventory|Coin", "amount": 700}, {"id": "Inventory|BoosterBomb", "amount": 2}]},
        "precalculatedSettings": {"finalPlayersAmount": [{"amountOfPlayers": 6, "weight": 1}]},
        "customSettings": {
            "stagesRewards": [{"stage": 2, "rewards": {"items": [{"id": "Inventory|BoosterRocket", "amount": 1}]}},
                              {"stage": 2, "rewards": {"items": [{"id": "Inventory|BoosterRocket", "amount": 50}]}},
                              {"stage": 1}],
            "continuePurchaseTypesSettings": {
                "cancelCooldown": {"enabled": true, "coinPrice": 150},
                "replaySprint": {"enabled": true, "coinPrice": 150, "purchaseCount": 1}}}})";
    TestGame game;
    int64_t end = game.Now() + 2 * oneDay;
    BattleRoyaleSystem* system = nullptr;
    BattleRoyale* race = nullptr;
    Fiber visit;
};

TEST_F(BattleRoyaleTest, ThreeWinsInARowBringAShareOfTheChestAndAGiftOnTheWay) {
    Win();
    EXPECT_EQ(race->Data().Progress, 0) << "no sprint is under way";
    ASSERT_TRUE(race->StartSprint());
    EXPECT_FALSE(race->StartSprint()) << "one at a time";
    Decide(levelplay::LevelEndState::Completed, "Bonus");
    Decide(levelplay::LevelEndState::Failed, "Default", "Event");
    EXPECT_EQ(race->Data().Progress, 0) << "these do not count";
    Win(2);
    EXPECT_EQ(race->Data().NumberOfPlayersInCurrentRun, 38);
    EXPECT_EQ(Has("BoosterRocket"), 1);
    EXPECT_FALSE(race->TryToClaimRewards());
    Win();
    EXPECT_EQ(race->GetState(), State::Completed);
    EXPECT_EQ(race->Data().NumberOfPlayersInCurrentRun, 6);
    EXPECT_TRUE(race->TryToClaimRewards());
    EXPECT_FALSE(race->TryToClaimRewards());
    EXPECT_EQ(Has("Coin"), 116);
    EXPECT_EQ(Has("BoosterBomb"), 2);
    EXPECT_EQ(Has("BoosterRocket"), 1);
}

TEST_F(BattleRoyaleTest, WithoutAWayOrAPrizeThereIsNoRace) {
    for (const char* left : {"progressRequiredForCompletion", "rewards"}) {
        system->event.End();
        Json other = Json::Parse(meta);
        other.Erase(left);
        Schedule(other, left);
        system->event.EndOrBegin();
        EXPECT_FALSE(race->IsOn()) << left;
    }
}

TEST_F(BattleRoyaleTest, ReportsSayWhereARaceHasNoSettingsOfThisGame) {
    const auto told = [this] {
        EXPECT_TRUE(race->StartSprint());
        return (*game.Get<analytics::Analytics>().Last("skerrowRushProgressed"))["EventType"].Text();
    };
    EXPECT_EQ(told(), "") << "it has them, but no skin";
    Json other = Json::Parse(meta);
    for (const Json& settings : {Json(), Json(Json::Object{{"_type_", "BattleRoyaleDefaultCustomSettings"}})}) {
        system->event.End();
        other["customSettings"] = settings;
        Schedule(other, settings.IsNull() ? "none" : "others");
        system->event.EndOrBegin();
        EXPECT_EQ(told(), "N/A");
    }
    game.Configure(R"({"BattleRoyale": {"FeatureEnabled": false}})");
    game.Get<FeatureManager>().MomentCame.Raise(Moment::Map);
    EXPECT_EQ((*game.Get<analytics::Analytics>().Last("skerrowRushEnded"))["EventType"].Text(), "N/A");
}

TEST_F(BattleRoyaleTest, ASprintOutlivesTheRecordOfWhatWasShown) {
    const auto data = foundation::JsonSerializer::FromJson<BattleRoyaleInstanceCustomData>(
        Json::Parse(R"({"ps": 2, "rtcr": true, "gcd": {"rspc": "many"}})"));
    EXPECT_TRUE(data.IsPrizeWaiting());
    EXPECT_EQ(data.GameCustomData.ReplaySprintPurchaseCount, 0);
}

TEST_F(BattleRoyaleTest, WhoLosesRestsByTheClockOfTheService) {
    ASSERT_TRUE(race->StartSprint());
    Win();
    Lose();
    EXPECT_EQ(race->GetState(), State::Failed);
    EXPECT_EQ(race->GetCooldownSecondsLeft(), 600);
    Win();
    EXPECT_EQ(race->Data().Progress, 1) << "he is out";
    Away(400);
    EXPECT_NEAR(race->GetCooldownSecondsLeft(), 200, 2);
    Away(200);
    EXPECT_EQ(race->GetState(), State::Ready);
    EXPECT_TRUE(race->StartSprint());
    EXPECT_EQ(race->Data().Progress, 0);
}

TEST_F(BattleRoyaleTest, TheChestWaitsOverAKillAndTheEndOfTheEvent) {
    WinSprint();
    game.Frames(1);
    game.Kill();
    Begin();
    EXPECT_TRUE(race->Data().IsPrizeWaiting());
    EXPECT_EQ(Has("Coin"), 0);
    Away(3 * oneDay);
    system->event.EndOrBegin();
    EXPECT_FALSE(race->IsOn());
    EXPECT_EQ(Has("Coin"), 116);
    EXPECT_EQ(Has("BoosterBomb"), 2);
}

TEST_F(BattleRoyaleTest, WhoReachesTheChestAsTimeRunsOutStillSeesIt) {
    system->needs.placements.only = "BattleRoyaleReward";
    WinSprint();
    end = game.Now() + 2;
    Schedule(Json::Parse(meta));
    game.Seconds(5);
    ASSERT_FALSE(race->IsOn());
    game.ShowMap();
    game.Play(
        "tap BasicRewardView(Clone)/touch\ntap tapToContinue\nuntil BattleRoyaleRewardView\nwait 1\ntap claim\n"
        "gone BattleRoyaleRewardView");
    EXPECT_EQ(Has("Coin"), 116);
    game.Get<FeatureManager>().MomentCame.Raise(Moment::Map);
    EXPECT_FALSE(system->event.Data());
    EXPECT_EQ(Has("Coin"), 116);
}

TEST_F(BattleRoyaleTest, WhoComesBackAfterTheRaceOpensHisChestAllTheSame) {
    WinSprint();
    Away(3 * oneDay);
    system->needs.placements.only = "BattleRoyaleReward";
    game.ShowMap();
    game.Play("until BattleRoyaleRewardView\nwait 1\ntap claim\ngone BattleRoyaleRewardView");
    EXPECT_EQ(Has("Coin"), 116);
}

TEST_F(BattleRoyaleTest, AChestThatTheServicesListsLeaveOutIsAGiftAfterTheRace) {
    game.Configure(R"({"BattleRoyale": {"UnlocksAtLevel": 3},
        "Placements": {"MapIdle": {"Unskippable": [{"ID": "GiftsAtMap", "Enabled": true}]}}})");
    WinSprint();
    Away(3 * oneDay);
    game.ShowMap();
    game.Seconds(1);
    EXPECT_FALSE(system->event.Data()) << "the next race can begin";
    EXPECT_EQ(Has("Coin"), 116);
}

// His last jump comes first: these are two windows, and whoever has seen one already wants to play.
TEST_F(BattleRoyaleTest, TheChestComesByItselfWhenThereIsRoomForBoth) {
    game.Configure(R"({"BattleRoyale": {"UnlocksAtLevel": 3}, "Placements": {"MapIdle": {"ViewLimit": 2,
        "Unskippable": [{"ID": "First", "Enabled": true}, {"ID": "BattleRoyaleReward", "Enabled": true}]}}})");
    WinSprint();
    auto& placements = game.Get<Placements>();
    bool isFirst = true;
    liveops::NoBreakPopUp other{placements, "First", Turn::Gift,
                                [&isFirst](this auto, PlacementViewMediator& views) -> Routine<> {
                                    if (std::exchange(isFirst, false)) views.IncrementViewShownCount();
                                    co_return;
                                }};
    for (const bool comes : {false, true}) {
        placements.PlayerHasPlayed();
        visit.Start([](this auto, Placements& placements) -> Routine<> {
            co_await placements.Run(liveops::PlacementIdentifier::MapIdle);
        }(placements));
        game.Seconds(1);
        EXPECT_EQ(bool(game.View<BattleRoyaleProgressView>()), comes);
    }
}

TEST_F(BattleRoyaleTest, WhatLiesInTheChestBesidesCoinsIsShownToo) {
    WinSprint();
    system->screens.ForgetNews();
    Visit();
    int flights = 0;
    const On flies{game.Get<VisualInventory>().AnimationStarted,
                   [&](const std::string& item, int, int) { flights += item == "BoosterBomb"; }};
    game.Await<BattleRoyaleRewardView>().GoPressed.Raise();
    game.Play("until BasicRewardView\nwait 2\ntap BasicRewardView(Clone)/touch\nwait 4");
    EXPECT_EQ(flights, 1);
}

TEST_F(BattleRoyaleTest, WhoeverIsKilledBetweenTheLastWinAndTheChestGetsItOnce) {
    ASSERT_TRUE(race->StartSprint());
    Win(2);
    system->screens.ForgetNews();  // he has seen these
    game.Frames(1);
    std::vector<std::map<std::string, std::string>> moments;
    Win();
    Visit();
    game.Await<BattleRoyaleProgressView>();
    for (int frame = 0; frame < 900; ++frame) {
        if (moments.empty() || moments.back() != game.storage.texts) moments.push_back(game.storage.texts);
        if (frame == 100) game.View<BattleRoyaleProgressView>()->CloseClicked();
        if (frame == 400) game.View<BattleRoyaleRewardView>()->GoPressed.Raise();
        game.Frames(1);
    }
    EXPECT_EQ(Has("Coin"), 116);
    visit.Terminate();
    ASSERT_GE(moments.size(), 2u);
    for (auto& moment : moments) {
        game.Kill(moment);
        Begin();
        if (race->GetState() == State::InProgress) Win();
        race->TryToClaimRewards();
        EXPECT_EQ(Has("Coin"), 116);
        EXPECT_EQ(Has("BoosterBomb"), 2);
        EXPECT_EQ(Has("BoosterRocket"), 1);
    }
}

TEST_F(BattleRoyaleTest, AJumpThatHadToWaitComesWithItsGiftWhenHeLooks) {
    for (bool isOut : {false, true}) {
        ASSERT_TRUE(race->StartSprint());
        Win();
        Visit();
        game.Await<BattleRoyaleProgressView>().CloseClicked();
        game.Await<BattleRoyaleMainView>().CloseClicked();
        game.Seconds(1);
        const int rockets = Has("BoosterRocket");
        Win();  // it brought a gift, but other pop-ups had their turn
        EXPECT_EQ(Has("BoosterRocket"), rockets + 1);
        EXPECT_EQ(game.Get<VisualInventory>().GetVisualAmount("BoosterRocket"), rockets) << "he has not seen it yet";
        Decide(isOut ? levelplay::LevelEndState::Failed : levelplay::LevelEndState::Completed);
        Visit();
        auto& view = game.Await<BattleRoyaleProgressView>();
        auto& gift = *view.progressWidget->platforms.at(2)->stageReward;
        EXPECT_TRUE(gift.IsActive());
        EXPECT_FALSE(view.tapToContinue->IsActive()) << "it is opened first";
        game.Seconds(10);
        EXPECT_FALSE(gift.IsActive()) << "he has it, although he has gone on since";
        view.CloseClicked();
        if (!isOut) race->TryToClaimRewards();
        game.Seconds(2);
    }
}

TEST_F(BattleRoyaleTest, WhatNoJumpWillShowHimIsCounted) {
    auto& counters = game.Get<VisualInventory>();
    for (const bool hasGoneOn : {false, true}) {
        const int before = Has("BoosterRocket");
        WinSprint();
        EXPECT_EQ(counters.GetVisualAmount("BoosterRocket"), before);
        int told = 0;
        On changed{counters.VisualInventoryChanged, [&](const std::string&) { ++told; }};
        auto& data = *system->event.Data();
        data.NoteOpenedChest();  // on his other phone
        if (hasGoneOn) {
            data.ReadyToClaimReward = data.RewardClaimed = false;
            data.ProgressionState = State::InProgress;
            data.Progress = 0;
        }
        game.Get<FeatureManager>().OnFeaturesMerged.Raise();
        EXPECT_EQ(counters.GetVisualAmount("BoosterRocket"), before + 1);
        EXPECT_GT(told, 0);
    }
}

// A schedule is for all versions of the game.
TEST_F(BattleRoyaleTest, AGiftThatOnlyANewerGameKnowsIsNotShown) {
    std::string newer = meta;
    for (size_t at; (at = newer.find("BoosterRocket")) != std::string::npos;) newer.replace(at, 13, "Jetpack");
    Schedule(Json::Parse(newer));
    ASSERT_TRUE(race->StartSprint());
    Win(2);
    Visit();
    EXPECT_TRUE(game.Await<BattleRoyaleProgressView>().tapToContinue->IsActive());
    game.Play("wait 5\ntap tapToContinue\nuntil BattleRoyaleMainView");
}

TEST_F(BattleRoyaleTest, AllFacesComeAlsoOnASlowPhone) {
    for (const int players : {100, 10}) {
        auto& view = system->assets.Create<BattleRoyaleFindingPlayersView>("Views/BattleRoyaleFindingPlayersView");
        view.Refresh(players, {}, GetAvatars(1, view.CountOthers()));
        for (int frame = 0; frame < 20; ++frame) engine::Application::Step(0.3f);
        EXPECT_EQ(std::ssize(view.portraits->FindAllBelow<UserImageWidget>()),
                  std::min(players, view.CountOthers() + 1));
    }
}

TEST_F(BattleRoyaleTest, ASprintIsSoldOnceAndOnlyWhileItCanBegin) {
    auto& rest = LoseSprint();
    game.Seconds(1);
    rest.GoPressed.Raise();
    rest.GoPressed.Raise();
    game.Frames(10);
    EXPECT_TRUE(ui::UICamera::InputDisabled()) << "while his coins fly he can't close it";
    const auto told = game.Get<analytics::Analytics>().Last("skerrowRushContinuePurchaseResult");
    EXPECT_TRUE(told && (*told)["DidBuy"].Bool()) << "whatever becomes of the game in these seconds";
    game.Await<BattleRoyaleFindingPlayersView>();
    EXPECT_EQ(Has("Coin"), 850);
    EXPECT_EQ(race->GetState(), State::InProgress);
    EXPECT_EQ(race->Data().CurrentAttempt, 2);
    visit.Terminate();

    Win(3);
    race->TryToClaimRewards();
    EXPECT_TRUE(race->CanReplaySprint());
    EXPECT_TRUE(race->Continue("ReplaySprint"));
    Win(3);
    race->TryToClaimRewards();
    EXPECT_FALSE(race->CanReplaySprint()) << "one in each event";
    EXPECT_FALSE(race->Continue("ReplaySprint"));
    EXPECT_FALSE(race->Continue("CancelCooldown"));
}

TEST_F(BattleRoyaleTest, WhatIsOfferedGoesWhenTheRestIsOver) {
    auto& rest = LoseSprint();
    EXPECT_TRUE(race->Shown()->CancelCooldownPlacementShown) << "no pop-up need show it again";
    game.frameTime = 1;
    game.Seconds(602);
    rest.GoPressed.Raise();
    game.Seconds(3);
    EXPECT_FALSE(game.View<BattleRoyaleCooldownView>());
    EXPECT_EQ(race->GetState(), State::Ready);
    EXPECT_EQ(Has("Coin"), 1000);
}

// The service may change its mind while he looks at the price.
TEST_F(BattleRoyaleTest, WhatIsNoLongerSoldCostsNothing) {
    auto& rest = LoseSprint();
    Json other = Json::Parse(meta);
    other["customSettings"]["continuePurchaseTypesSettings"]["cancelCooldown"]["enabled"] = false;
    Schedule(other);
    rest.GoPressed.Raise();
    game.Seconds(3);
    EXPECT_EQ(Has("Coin"), 1000);
    EXPECT_EQ(race->GetState(), State::Failed);
    EXPECT_FALSE(game.Get<analytics::Analytics>().Last("skerrowRushContinuePurchaseResult"))
        << "he has not turned it down";
}

TEST_F(BattleRoyaleTest, APriceThatChangesWhileHeLooksIsShownAndPaid) {
    auto& rest = LoseSprint();
    Json other = Json::Parse(meta);
    other["customSettings"]["continuePurchaseTypesSettings"]["cancelCooldown"]["coinPrice"] = 200;
    Schedule(other);
    game.Frames(2);
    EXPECT_TRUE(rest.go->FindBelow<ui::UILabel>()->text.contains("200"));
    rest.GoPressed.Raise();
    game.Await<BattleRoyaleFindingPlayersView>();
    EXPECT_EQ(Has("Coin"), 800);
}

TEST_F(BattleRoyaleTest, NoRaceIsPromisedAfterTheLast) {
    for (auto [secondsLeft, isPromised] : {std::pair(900, true), {500, false}}) {  // the rest takes 600
        Away(end - secondsLeft - game.Now());
        EXPECT_EQ(LoseSprint().words->text.contains("next race"), isPromised) << secondsLeft;
        visit.Terminate();
    }
}

// He was about to begin here, and has meanwhile lost or won there.
TEST_F(BattleRoyaleTest, WhoRestsOnOnePhoneDoesNotBeginOnTheOther) {
    for (State there : {State::Failed, State::Completed}) {
        Visit();
        auto& intro = game.Await<BattleRoyaleIntroView>();
        auto& data = *system->event.Data();
        data.ProgressionState = there;
        data.ReadyToClaimReward = data.RewardClaimed = there == State::Completed;
        data.CooldownUntil = game.Now() + 600;
        intro.GoPressed.Raise();
        if (there == State::Failed)
            game.Await<BattleRoyaleCooldownView>().CloseClicked();
        else
            game.Await<BattleRoyaleReplaySprintView>().CloseClicked();
        game.Seconds(1);
        EXPECT_EQ(race->GetState(), there);
        data.ProgressionState = State::Ready;
    }
}

// He has won a level here, and there the others.
TEST_F(BattleRoyaleTest, NoJumpComesUpForAChestThatTheOtherPhoneHasOpened) {
    auto& placements = game.Get<Placements>();
    placements.only = "BattleRoyaleProgressionUpdated";
    game.ShowMap();
    game.Seconds(3);
    for (bool isOpened : {true, false}) {
        ASSERT_TRUE(race->StartSprint());
        Win();
        auto& data = *system->event.Data();
        if (isOpened) data.ProgressionState = State::Completed;
        data.ReadyToClaimReward = data.RewardClaimed = isOpened;
        placements.PlayerHasPlayed();
        game.Get<FeatureManager>().NewsCame.Raise();
        game.Seconds(3);
        EXPECT_EQ(game.View<BattleRoyaleProgressView>() == nullptr, isOpened);
    }
}

TEST_F(BattleRoyaleTest, ANewRaceDoesNotInviteBecauseOfARestInTheOldOne) {
    const auto comeToMap = [this] { game.Get<FeatureManager>().MomentCame.Raise(Moment::Map); };
    ASSERT_TRUE(race->StartSprint());
    Lose();
    comeToMap();
    game.Schedule(
        {{.Id = "r2", .Type = "battle-royale", .EndAt = end + oneDay, .Meta = Json::Parse(meta), .MetaVersion = 11}});
    system->event.End();
    system->event.EndOrBegin();
    ASSERT_EQ(race->Id(), "r2");
    comeToMap();
    EXPECT_FALSE(race->Shown()->ShouldShowCooldownPlacement);
}

// He has found the button himself: after his first rest there are two reasons to ask him.
TEST_F(BattleRoyaleTest, NobodyIsAskedTwiceInARow) {
    ASSERT_TRUE(race->StartSprint());
    Lose();
    const auto comeToMap = [this] {
        auto& placements = game.Get<Placements>();
        placements.PlayerHasPlayed();
        game.Get<FeatureManager>().MomentCame.Raise(Moment::Map);
        visit.Start([](this auto, Placements& placements) -> Routine<> {
            co_await placements.Run(PlacementIdentifier::MapIdle);
        }(placements));
        game.Seconds(3);
    };
    race->Remember(&Seen::CancelCooldownPlacementShown, true);
    comeToMap();
    game.frameTime = 1;
    game.Seconds(700);
    game.frameTime = 1 / 60.f;
    system->hasPlayed = true;
    for (const bool isAsked : {true, false}) {
        comeToMap();
        const auto intro = game.View<BattleRoyaleIntroView>();
        EXPECT_EQ(bool(intro), isAsked);
        if (intro) intro->CloseClicked();
        game.Seconds(2);
    }
}

// A longer race has more steps than platforms.
TEST_F(BattleRoyaleTest, APlatformWithSeveralGiftsTellsOfTheOneToCome) {
    auto& pond = *system->assets.Create<BattleRoyaleMainView>("Views/BattleRoyaleMainView").progressWidget;
    pond.Refresh({.CurrentProgress = 3,
                  .HighestAnimatedProgress = 3,
                  .MaxProgress = 5,
                  .gifts = {{2, {{"BoosterBomb", "x2"}}}, {4, {{"BoosterRocket", "x4"}}}}});
    pond.platforms.at(2)->Clicked.Raise();
    EXPECT_EQ(pond.rewardsTooltip->rewardLayout->GetObject().FindBelow<ui::UILabel>()->text, "x4");
}

TEST_F(BattleRoyaleTest, OnlyGiftsThatHeWillGetStandOnTheirPlatforms) {
    ASSERT_TRUE(race->StartSprint());
    Visit();
    const auto& pond = *game.Await<BattleRoyaleMainView>().progressWidget;
    EXPECT_FALSE(pond.platforms.at(1)->stageReward->IsActive()) << "an empty one";
    pond.platforms.at(2)->Clicked.Raise();
    const std::string amount = pond.rewardsTooltip->rewardLayout->GetObject().FindBelow<ui::UILabel>()->text;
    EXPECT_FALSE(amount.contains("50")) << "the first of two counts";
    for (const size_t stone : {0, 1, 0}) {
        const auto& tapped = *pond.platforms[stone];
        tapped.Clicked.Raise();
        game.Seconds(0.5f);
        EXPECT_TRUE(pond.tooltip->IsOpen()) << stone;
        EXPECT_NEAR(pond.tooltip->arrow->transform.Position().x, tapped.GetTransform().Position().x, 1);
    }
}

// The one that he plays as it begins doesn't, though he leaves that without a move.
TEST_F(BattleRoyaleTest, LevelsCountThatBeginDuringASprint) {
    game.ReachLevel("039");  // without a lesson
    game.ShowMap();
    auto& flows = game.Get<levelplay::LevelFlows>();
    flows.StartNextLevelFlow();
    game.Play("tap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 3");
    ASSERT_TRUE(race->StartSprint());
    game.Play("tap pause\ntap LevelPauseView(Clone)/panel/leave\ngone GameView\nwait 1");
    const std::string session = race->Shown()->LastLevelSessionId;
    EXPECT_FALSE(session.empty());
    flows.StartNextLevelFlow();
    EXPECT_NE(race->Shown()->LastLevelSessionId, session);
    Win();
    EXPECT_EQ(race->Data().Progress, 1);
    game.Play("until LevelStartView\nwait 1\ntap LevelStartView(Clone)/panel/close\ngone LevelStartView");
}

// The next start tells of it. He has lost his place, unless he has raced on with his other phone since.
TEST_F(BattleRoyaleTest, WhoClosesTheGameInALevelHasLostIt) {
    game.ReachLevel("039");
    game.ShowMap();
    ASSERT_TRUE(race->StartSprint());
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Play("tap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 4\nmove\nwait 2");
    const auto closed = game.storage.texts;
    race->Shown()->LastLevelSessionId = "on his other phone";
    race->Save();
    game.Frames(1);
    const auto racedOn = game.storage.texts;
    for (auto& [saved, state] : {std::pair(closed, State::Failed), {racedOn, State::InProgress}}) {
        game.Kill(saved);
        Begin();
        EXPECT_EQ(race->GetState(), state);
    }
}

TEST_F(BattleRoyaleTest, WhoLeavesALevelIsWarnedOnlyIfItCosts) {
    int warnings = 0;
    const On told{game.Get<analytics::Analytics>().EventLogged,
                  [&](const analytics::LoggedEvent& event) { warnings += event.Name == "reactOnConsequenceView"; }};
    game.ShowMap();
    ASSERT_TRUE(race->StartSprint());
    for (const bool isAtStake : {true, false}) {
        game.ReachLevel(isAtStake ? "039" : "041");  // a bonus
        system->event.Data()->ProgressionState = State::InProgress;
        game.LeaveLevel();
        EXPECT_EQ(race->GetState() == State::Failed, isAtStake);
        EXPECT_EQ(warnings, 1);
        game.Seconds(2);
    }
}

TEST_F(BattleRoyaleTest, SwitchedOffItEndsAndSaysThatASprintWasCutShort) {
    race->StartSprint();
    game.Configure(R"({"BattleRoyale": {"FeatureEnabled": false}})");
    game.Get<FeatureManager>().MomentCame.Raise(Moment::Map);
    EXPECT_FALSE(system->event.Data());
    EXPECT_EQ((*game.Get<analytics::Analytics>().Last("skerrowRushEnded"))["ReasonEnded"].Text(), "TimeOut");
}

TEST_F(BattleRoyaleTest, WhatIsToldOfTheLastWinComesInItsOrder) {
    ASSERT_TRUE(race->StartSprint());
    race->Shown()->LastLevelSessionId = "session";
    Win(2);
    std::string told;
    On logged{game.Get<analytics::Analytics>().EventLogged, [&](const analytics::LoggedEvent& event) {
                  const Json& facts = event.Parameters;
                  if (event.Name == "skerrowRushProgressed")
                      told += fmt::format("progressed {} {}, ", facts["TierReached"].Int(),
                                          facts["PlayersRemaining"].Int());
                  if (event.Name == "skerrowRushRewardClaimed")
                      told += fmt::format("{} {}, ", facts["ItemType"].Text(), facts["ItemAmount"].Int());
                  if (event.Name == "skerrowRushEnded")
                      told += fmt::format("{} {} {}, ", facts["ReasonEnded"].Text(), facts["CoinsReceived"].Int(),
                                          facts["LevelSessionId"].Text());
              }};
    Win();
    EXPECT_EQ(told, "progressed 3 6, Inventory.Coin 116, Inventory.BoosterBomb 2, Completed 116 session, ");
    told.clear();
    race->TryToClaimRewards();
    ASSERT_TRUE(race->Continue("ReplaySprint"));
    Win();
    told.clear();
    Away(3 * oneDay);
    On again{game.Get<analytics::Analytics>().EventLogged, [&](const analytics::LoggedEvent& event) {
                 if (event.Name == "skerrowRushEnded") told += event.Parameters["ReasonEnded"].Text();
             }};
    system->event.EndOrBegin();
    EXPECT_EQ(told, "TimeOut");
}

TEST(BattleRoyaleMergeTest, TwoPhonesAgreeOnTheSprintThatHasComeFurther) {
    struct Case {
        const char* what;
        State here;
        int progressHere;
        State there;
        int progressThere, progress;
        State state;
    };
    using enum BattleRoyaleProgressionState;
    for (auto& one : {Case{"further here", InProgress, 2, InProgress, 1, 2, InProgress},
                      {"further there", InProgress, 1, InProgress, 2, 2, InProgress},
                      {"won here", Completed, 3, InProgress, 1, 3, Completed},
                      {"won there", InProgress, 2, Completed, 3, 3, Completed},
                      {"lost here, not begun there", Failed, 1, Ready, 0, 0, Ready},
                      {"lost there", InProgress, 0, Failed, 2, 0, InProgress}}) {
        BattleRoyaleInstanceCustomData here{
            .ProgressionState = one.here, .CurrentAttempt = 1, .Progress = one.progressHere};
        const BattleRoyaleInstanceCustomData there{
            .ProgressionState = one.there, .CurrentAttempt = 1, .Progress = one.progressThere};
        here.MergeFromOther(there, nullptr);
        EXPECT_EQ(here.Progress, one.progress) << one.what;
        EXPECT_EQ(here.ProgressionState, one.state) << one.what;
    }
    const BattleRoyaleInstanceCustomData won{
        .ProgressionState = Completed, .CurrentAttempt = 1, .ReadyToClaimReward = true};
    auto opened = won, closed = won;
    opened.RewardClaimed = true;
    closed.MergeFromOther(opened, nullptr);
    EXPECT_FALSE(closed.IsPrizeWaiting()) << "one chest for one sprint";
    auto next = opened;
    next.CurrentAttempt = 2;
    next.ProgressionState = InProgress;
    opened.MergeFromOther(next, &won);
    EXPECT_EQ(opened.CurrentAttempt, 1) << "he has opened it here, and played there";
    auto untouched = won;
    untouched.MergeFromOther(next, &won);
    EXPECT_EQ(untouched.CurrentAttempt, 2) << "a sprint that he has paid for there goes on";
}

// One phone had no line while the chest was opened on the other, and the next sprint bought there.
TEST(BattleRoyaleMergeTest, ASprintThatWasPaidForGoesOnWhateverTheOtherPhoneHasMadeOfTheOneBefore) {
    using enum BattleRoyaleProgressionState;
    const BattleRoyaleInstanceCustomData last{.ProgressionState = InProgress, .CurrentAttempt = 1, .Progress = 1};
    auto bought = last;
    bought.NoteOpenedChest();
    bought.RewardClaimed = false;
    bought.CurrentAttempt = 2;
    bought.Progress = 0;
    for (const State state : {InProgress, Completed, Failed}) {
        auto there = last;
        there.ProgressionState = state;
        there.Progress = 2;
        there.ReadyToClaimReward = state == Completed;
        auto here = bought;
        here.MergeFromOther(there, &last);
        there.MergeFromOther(bought, &last);
        for (auto& merged : {here, there}) {
            EXPECT_EQ(merged.CurrentAttempt, 2) << static_cast<int>(state);
            EXPECT_FALSE(merged.IsPrizeWaiting()) << "it was opened";
        }
    }
}

TEST(BattleRoyaleMergeTest, WhatHasComeUpOnOnePhoneIsDoneWithOnBoth) {
    const BattleRoyaleInstanceCustomData last{.ProgressionState = State::Failed, .CurrentAttempt = 1};
    for (const bool isSeenHere : {true, false}) {
        auto here = last, there = last;
        Seen& seen = (isSeenHere ? here : there).GameCustomData;
        seen.InvitationPlacementShown = seen.CancelCooldownPlacementShown = true;
        seen.ShouldShowCooldownPlacement = true;  // his rest is over
        seen.LastLevelSessionId = "latest";
        here.MergeFromOther(there, &last);
        EXPECT_EQ(here.GameCustomData.LastLevelSessionId, "latest");
        EXPECT_TRUE(here.GameCustomData.InvitationPlacementShown);
        EXPECT_TRUE(here.GameCustomData.CancelCooldownPlacementShown);
        EXPECT_TRUE(here.GameCustomData.ShouldShowCooldownPlacement);
        there = here;
        there.GameCustomData.ShouldShowCooldownPlacement = false;  // he has said no
        const auto common = here;
        here.MergeFromOther(there, &common);
        EXPECT_FALSE(here.GameCustomData.ShouldShowCooldownPlacement);
    }
}

TEST_F(BattleRoyaleTest, AChestThatWasOpenedOnTwoPhonesIsPaidOnce) {
    const auto copy = [this] {
        persistence::CloudUserSettings now;
        game.Get<persistence::UserSettings>().UserSettingsToHashTable(now.Private, now.Public);
        return now;
    };
    for (int chests : {1, 2, 3}) {
        auto before = copy();  // neither phone has had a line since
        WinSprint();
        if (chests > 1) before = copy();
        if (chests < 3) {
            race->TryToClaimRewards();
        } else {  // he has left it closed until the end
            Away(3 * oneDay);
            system->event.EndOrBegin();
        }
        game.Get<persistence::UserSettings>().MergeFromCloud(copy(), &before);  // the other phone did the same
        EXPECT_EQ(Has("Coin"), chests * 116);
        EXPECT_EQ(Has("BoosterBomb"), chests * 2);
    }
}

TEST_F(BattleRoyaleTest, WhoHasPaidForARaceOnEachOfHisPhonesKeepsBothChests) {
    const auto copy = [this] {
        persistence::CloudUserSettings now;
        game.Get<persistence::UserSettings>().UserSettingsToHashTable(now.Private, now.Public);
        return now;
    };
    for (const bool hasPaid : {true, false}) {
        race->StartSprint();
        Lose();
        const auto before = copy();
        const int coins = Has("Coin");
        if (hasPaid) {
            ASSERT_TRUE(race->Continue("CancelCooldown"));
        } else {  // he has rested on both
            Away(601);
            ASSERT_TRUE(race->StartSprint());
        }
        Win(3);
        race->TryToClaimRewards();
        game.Get<persistence::UserSettings>().MergeFromCloud(copy(), &before);  // the other phone did the same
        EXPECT_EQ(Has("Coin") - coins, hasPaid ? 2 * 116 : 116);
    }
}

TEST_F(BattleRoyaleTest, EveryPortraitHasASmallOneForTheCrowd) {
    race->StartSprint();
    Visit();
    const auto& atlas = *game.Await<BattleRoyaleMainView>().progressWidget->playerImages->atlas;
    for (auto& face : accounts::AllAvatarSprites()) EXPECT_TRUE(atlas.GetSprite(face)) << face;
    for (auto& frame : accounts::AllAvatarFrames()) EXPECT_TRUE(atlas.GetSprite("Frame" + frame)) << frame;
}

TEST_F(BattleRoyaleTest, TheOthersStayWhoTheyAreUntilTheNextSprint) {
    const auto faces = [&] {
        std::string all;
        for (auto& one : GetAvatars(SeedOf(*race), 20)) all += one.Id + one.GetAvatarFeatures().Frame + " ";
        return all;
    };
    race->StartSprint();
    const std::string first = faces();
    Win();
    Away(60);
    EXPECT_EQ(faces(), first);
    Lose();
    Away(600);
    race->StartSprint();
    EXPECT_NE(faces(), first);
}

TEST(CrowdTest, ManyAreShownByFewAndWhoeverLeapsLandsWhereHeShall) {
    EXPECT_EQ(GetPlayerImagesCount(100, 100, 10, 20), 20);
    EXPECT_EQ(GetPlayerImagesCount(60, 100, 10, 20), 16) << "15.6";
    EXPECT_EQ(GetPlayerImagesCount(10, 100, 10, 20), 10);
    EXPECT_EQ(GetPlayerImagesCount(5000, 10000, 100, 100), 100);
    const Leap leap{
        .from = {10, 20}, .to = {110, 70}, .begins = 1, .takeOffDelay = 0.1f, .height = 80, .duration = 0.5f};
    EXPECT_EQ(leap.At(-1).place, leap.from);
    EXPECT_EQ(leap.At(1).place, leap.from);
    EXPECT_GT(leap.At(1.35f).height, 70);
    EXPECT_EQ(leap.At(leap.Ends()).place, leap.to);
    EXPECT_NEAR(leap.At(leap.Ends()).height, 0, 0.01f);
    Leap miss = leap;
    miss.sinks = true;
    EXPECT_EQ(miss.At(miss.Ends()).depth, 1);
}

TEST_F(BattleRoyaleTest, WhoWasKilledAtTheFirstLookMayStillPlayFromThere) {
    ASSERT_TRUE(race->StartSprint());
    Visit();
    EXPECT_TRUE(game.Await<BattleRoyaleMainView>().go->IsActive());
    visit.Terminate();
    Away(60);
    for (const bool isFirstLook : {true, false}) {
        Visit();
        auto& view = game.Await<BattleRoyaleMainView>();
        EXPECT_EQ(view.go->IsActive(), isFirstLook);
        view.CloseClicked();
        game.Seconds(1);
    }
}

TEST_F(BattleRoyaleTest, TheButtonOnTheMapFollowsTheSprint) {
    system->needs.placements.only = "none";
    game.ShowMap();
    game.Seconds(2);
    const auto shown = [&] {
        game.Frames(1);
        const auto& look = *system->button.Live()->GetObject().FindBelow<BattleRoyaleMapButton>();
        return fmt::format("{} {}", look.progressIndicator->IsActive() ? look.progressLabel->text : "-",
                           look.timer->timeLeftLabel->text.substr(0, 4));
    };
    race->StartSprint();
    EXPECT_EQ(shown(), "0/3 1d 2");
    Win();
    EXPECT_EQ(shown(), "1/3 1d 2");
    Lose();
    EXPECT_EQ(shown(), "- 10:0") << "the rest";
}

// He missed, has rested, and did not begin anew: nothing was cut short.
TEST_F(BattleRoyaleTest, WhoHasRestedIsNotToldThatTimeWasUp) {
    race->StartSprint();
    Lose();
    Away(3 * oneDay);
    system->event.EndOrBegin();
    ASSERT_FALSE(race->IsOn());
    EXPECT_FALSE(game.Get<analytics::Analytics>().Last("skerrowRushEnded"));
}

// A first tap shows all of them, and they stay.
TEST_F(BattleRoyaleTest, WhatIsExplainedStaysUntilHeHasReadIt) {
    auto& view = system->assets.Create<BattleRoyaleInfoView>("Views/BattleRoyaleInfoView");
    view.Refresh({});
    game.Get<views::IViewPresentation>().ShowView(view);
    game.Seconds(1.5f);
    game.Play("tap 0.5 0.5");
    game.Seconds(1);
    for (auto& tooltip : view.tooltips) EXPECT_TRUE(tooltip->tooltipPivot->IsActive());
}

}  // namespace
}  // namespace features::battle_royale
