#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/base/Durations.h"
#include "engine/device/Plugin.h"
#include "engine/device/Simulators.h"
#include "engine/device/WebRequest.h"
#include "engine/device/WebTrouble.h"
#include "engine/scene/ApplicationTestTypes.h"
#include "game/accounts/Account.h"
#include "game/accounts/AccountTestTypes.h"
#include "game/analytics/Analytics.h"
#include "game/audio/InterfaceSounds.h"
#include "game/backend/LiveContent.h"
#include "game/economy/ItemDefinitions.h"
#include "game/feature/BoughtItems.h"
#include "game/feature/testing/ClockAhead.h"
#include "game/feature/testing/Heard.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/account/profile/Profile.h"
#include "game/features/season/pass/SeasonAtFair.h"
#include "game/features/season/pass/SeasonInShop.h"
#include "game/features/season/pass/SeasonPassSystem.h"
#include "game/features/shop/store/Store.h"
#include "game/features/shop/store/TestPrices.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/levelplay/EndOfContent.h"
#include "game/levelplay/LevelAttempts.h"
#include "game/levelplay/LevelFlows.h"
#include "game/liveops/FeatureManager.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "game/views/SharedViews.h"
#include "game/views/UIController.h"

namespace features::season {

TEST(SeasonGiftTest, AGiftComesAlsoIfTheScheduleNamesNoAmount) {
    const SeasonPassRewardsGroupConfig group{.RewardItems = {{.SpecialItemId = "Owl"}, {.ItemId = "BoosterBomb"}}};
    for (auto& item : group.Items()) EXPECT_EQ(item.Amount, 1) << item.ItemId;
}

TEST(SeasonUpgradeTest, AnOlderSeasonComesStepByStep) {
    const auto upgraded = [](const char* text, int from, int to) {
        Json meta = Json::Parse(text);
        for (int version = from; version < to; ++version) meta = UpgradedSeason(std::move(meta), version).value();
        return meta;
    };
    const Json season = upgraded(R"({"skin": "Old", "rewards": [
        {"points": 100, "freeReward": [{"itemId": "Coin", "amount": 5}], "freeRewardChest": 2}, {"points": 250}, {"points": 450}]})",
                                 5, 17);
    const auto meta = foundation::JsonSerializer::FromJson<SeasonPassMetadata>(season);
    EXPECT_EQ(meta.Rewards.at(0).FreeRewards.Items().at(0).Amount, 5);
    EXPECT_EQ(meta.Rewards[0].FreeRewards.ChestTier, 2);
    EXPECT_EQ(meta.Rewards[2].Points, 200);
    EXPECT_EQ(meta.AboutToEnd.DaysBeforeEndToStartShowingView, 10);
    EXPECT_EQ(meta.Skin, "");
    EXPECT_EQ(
        upgraded(R"({"aboutToEndView": {"minimumHoursGap": 16}})", 5, 6)["aboutToEndReminder"]["minimumHoursGap"].Int(),
        16);
    EXPECT_EQ(UpgradedSeason(Json::Object{}, 16), Json(Json::Object{})) << "nothing is new there";
    EXPECT_FALSE(UpgradedSeason(Json::Object{}, 17));
    for (int version : {7, 8}) EXPECT_THROW(UpgradedSeason(Json::Object{}, version), std::invalid_argument);
}

class SeasonPassTest : public testing::Test {
protected:
    SeasonPassTest() {
        game.Configure(R"({"SeasonPassConfig": {"Enabled": true, "LevelRequiredToUnlock": 15,
            "NumberOfLivesAfterSeasonPassPurchase": 8, "SeasonPassAvatarFrameId": "Night",
            "PointsPerLevelAttempt": [{"LevelAttempt": 1, "Points": 10}, {"LevelAttempt": 2, "Points": 7}]},
            "IAPConfig": {"InAppProducts": [{"Identifier": "ticket", "Price": 9.99}, {"Identifier": "more", "Price": 14.99}]},
            "SeasonPassClientConfig": {"NormalDifficultyPointsMultiplier": 1, "HardDifficultyPointsMultiplier": 2},
            "SeasonPassDoubleTokensConfig": {"Enabled": true}})");
        Begin();
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(14);
        game.Schedule({Listed("s1")});
        feature->feature.EndOrBegin();
    }
    void Begin() {
        game.Get<content::RequiredDownloadsSystem>();
        game.Get<store::StoreSystem>();
        feature = &game.Get<SeasonPassSystemComposer>();
        season = &feature->season;
        inventory = &game.Get<InventoryService>();
        game.Frames(1);
    }
    // Stage 1 is there at once, each other one needs ten points more. A free one gives its number in coins, a golden one a
    // hundred times that.
    backend::FeatureDTO Listed(std::string id, int stages = 10, const Json::Object& ofSecondGift = {}) const {
        Json::Array rewards;
        const auto coins = [](int amount) {
            return Json::Object{{"rewardItems", Json::Array{Json::Object{{"itemId", "Coin"}, {"amount", amount}}}}};
        };
        for (int stage = 1; stage <= stages; ++stage) {
            Json free = coins(stage);
            if (stage == 2)
                for (auto& [key, value] : ofSecondGift) free[key] = value;
            rewards.push_back(Json::Object{{"stage", stage},
                                           {"points", stage == 1 ? 0 : 10},
                                           {"freeRewards", free},
                                           {"premiumRewards", coins(100 * stage)}});
        }
        return {.Id = std::move(id),
                .Type = "season-pass",
                .EndAt = game.Now() + 28 * oneDay,
                .Meta = Json::Object{{"seasonName", "Firefly Nights"},
                                     {"iap", Json::Object{{"iapIdentifier", "ticket"}}},
                                     {"extraStagesPurchase", Json::Object{{"extraStagesIAPIdentifier", "more"},
                                                                          {"offerUntilStage", 5},
                                                                          {"extraStagesAmount", 4}}},
                                     {"rewards", rewards}},
                .MetaVersion = 17};
    }
    // A picture of what the ticket brings lies there.
    static backend::FeatureDTO WithoutFirstGoldenGift(backend::FeatureDTO listed) {
        Json::Array stages = listed.Meta["rewards"].Items();
        const Json picture = Json::Object{{"specialItemId", "seasonPassRewardsPreview"}};
        stages[0]["premiumRewards"] = Json::Object{{"rewardItems", Json::Array{picture}}};
        listed.Meta["rewards"] = std::move(stages);
        return listed;
    }
    void GiveTicket() {
        season->GiveItems({{InventoryItem::SeasonPassTicket, InventoryItem::SeasonPassTicket, 1}}, {});
    }
    // Where the ticket is sold. Its pictures come with a start.
    SeasonPassForShopSystemComposer& AddShop() {
        game.Get<SeasonPassForShopSystemComposer>();
        game.Away(1);
        Begin();
        return game.Get<SeasonPassForShopSystemComposer>();
    }
    void KnowFox() {
        feature->needs.prizes.Register([this](const std::string& id) {
            const Prize fox{.id = id,
                            .name = "Fox",
                            .model = feature->assets.GetTemplate("Cards/SeasonPassItemCard"),
                            .isOwned = hasFox};
            return id == "Fox" ? std::optional(fox) : std::nullopt;
        });
    }
    int Coins() const { return inventory->Coins(); }
    static auto Payments() {
        return std::ranges::count_if(engine::Plugin::Record(), [](auto& call) { return call.contains("purchase("); });
    }

    TestGame game;
    SeasonPassSystemComposer* feature;
    SeasonPass* season;
    InventoryService* inventory;
    bool hasFox = false;
    const Json::Object aFox{{"rewardItems", Json::Array{Json::Object{{"specialItemId", "Fox"}, {"amount", 1}}}}};
};

TEST_F(SeasonPassTest, WonLevelsLeadFromGiftToGiftOnASideForAllAndOneForOwnersOfTheTicket) {
    ASSERT_TRUE(season->IsOn());
    EXPECT_EQ(season->CountReached(), 1);
    auto& levels = game.Get<levelplay::LevelResults>().LevelDecided;
    using enum levelplay::LevelEndState;
    levels.Raise({.EndState = Completed, .LevelDifficulty = "Normal", .LevelAttemptCount = 1});
    levels.Raise({.EndState = Failed, .LevelDifficulty = "Normal", .LevelAttemptCount = 1});
    levels.Raise({.EndState = Completed, .LevelDifficulty = "Hard", .LevelAttemptCount = 5});
    EXPECT_EQ(season->Points(), 10 + 2 * 7);
    EXPECT_EQ(season->CountReached(), 3);

    EXPECT_FALSE(season->Claim(Side::Free, 4)) << "not reached";
    EXPECT_FALSE(season->Claim(Side::Premium, 3)) << "no ticket";
    EXPECT_TRUE(season->Claim(Side::Free, 3));
    EXPECT_FALSE(season->Claim(Side::Free, 3)) << "twice";
    EXPECT_EQ(Coins(), 3) << "though it is told as a sale, too:";
    const Json* sale = game.Get<analytics::Analytics>().Last("shopPurchaseCompleted");
    ASSERT_TRUE(sale);
    EXPECT_EQ((*sale)["Tag"].Text() + " " + (*sale)["Reward"].Text(), "ClaimSeasonPassReward Coinx3");
    GiveTicket();
    EXPECT_TRUE(season->Claim(Side::Premium, 3));
    EXPECT_EQ(Coins(), 303);

    season->AddPoints(1000);
    EXPECT_EQ(season->CountReached(), 10);
    levels.Raise({.EndState = Completed, .LevelDifficulty = "Normal"});
    EXPECT_EQ(season->Points(), 1024) << "there is nothing more to reach";
}

TEST_F(SeasonPassTest, ReportsTellWhatHeLostByLeaving) {
    game.ReachLevel("018");  // without a lesson
    game.ShowMap();
    game.Play("calm");
    EXPECT_EQ(game.LeaveLevel(), "Points to be gained currently: 10 | Points to be gained from next attempt: 7");
    game.WinLevel();
    EXPECT_EQ(season->Points(), 7);
}

TEST_F(SeasonPassTest, WhatAnotherPlayerHasSeenOnThisPhoneIsNewsToThisOne) {
    persistence::DeviceRecord<SeasonPassMainViewProgressData>(feature->needs.storage, "SeasonPass",
                                                              "SeasonPassMainViewProgress")
        .Save({.LastSeenPoints = 35, .HasSeenPremiumAnimation = true, .SeasonId = "s1"});
    EXPECT_EQ(feature->screens.SeenPoints(), 0);
    season->AddPoints(40);
    GiveTicket();
    EXPECT_EQ(feature->screens.SeenPoints(), 0);
    EXPECT_TRUE(feature->screens.HasLocksToOpen());
}

TEST_F(SeasonPassTest, TheFirstSeasonHasALessonAndTheNextAShorterOne) {
    auto& lessons = game.Get<tutorials::Tutorials>();
    for (const char* lesson : {"SeasonPass", "SeasonPassAgain"}) {
        EXPECT_FALSE(lessons.HasCompletedTutorial(lesson));
        lessons.SetCompletedTutorial(lesson, true);
        EXPECT_TRUE(lessons.HasCompletedTutorial(lesson));
    }
    feature->feature.End();
    auto next = Listed("s2");
    next.Meta["seasonId"] = "Harvest";
    game.Schedule({next});
    feature->feature.EndOrBegin();
    EXPECT_TRUE(lessons.HasCompletedTutorial("SeasonPass"));
    EXPECT_FALSE(lessons.HasCompletedTutorial("SeasonPassAgain"));
}

// As for who has that animal already.
TEST_F(SeasonPassTest, ItsLessonGoesOnWhereNoGreatPrizeIsShown) {
    game.Configure(R"({"SeasonPassConfig": {"Enabled": true, "TutorialEnabled": true}})");
    game.Get<Placements>().only = "none";
    game.ShowMap();
    game.Play("tap SeasonPassMapButton\nuntil StepView\nwait 1\ntap 0.5 0.5\nwait 2\ntap claim\nwait 2");
    EXPECT_TRUE(game.Get<tutorials::Tutorials>().HasCompletedTutorial("SeasonPass"));
}

TEST_F(SeasonPassTest, ASeasonMayEndInTheMiddleOfItsLesson) {
    game.Configure(R"({"SeasonPassConfig": {"Enabled": true, "TutorialEnabled": true}})");
    game.Get<Placements>().only = "none";
    game.ShowMap();
    game.Play("tap SeasonPassMapButton\nuntil SeasonPassMainView\nuntil StepView");
    feature->feature.End();  // on his other phone
    game.Play("gone SeasonPassMainView\nwait 1");
    EXPECT_FALSE(game.Get<tutorials::Tutorials>().RunningTutorial());
}

TEST_F(SeasonPassTest, WhatIsLeftOfASeasonWaitsBehindItsButton) {
    season->AddPoints(20);
    game.Get<Placements>().only = "none";
    game.Schedule({});
    feature->feature.End();
    ASSERT_FALSE(season->IsOn());
    game.ShowMap();
    game.Play("tap SeasonPassMapButton");
    game.Await<SeasonPassPopUp>().OnContinue.Raise();
    game.Seconds(2);
    EXPECT_EQ(Coins(), 1 + 2 + 3);
    game.Play("dismiss BasicRewardView(Clone)/touch\ngone SeasonPassMapButton");
}

TEST_F(SeasonPassTest, DoublePointsComeWhenOneHasReadTheUsualOnes) {
    auto& widget = feature->assets.Create<SeasonPassGameBoardWidget>("Widgets/SeasonPassGameBoardWidget");
    widget.Show("", 30, 2);
    widget.Multiply();
    const auto is = [&](float seconds, const char* points, bool hasTag, float size) {
        game.Seconds(seconds);
        EXPECT_EQ(widget.points->text, points);
        EXPECT_EQ(widget.doubleTokensTag->IsActive(), hasTag);
        EXPECT_NEAR(widget.icon->transform.LocalScale().x, size, 0.05f);
    };
    is(0.9f, "30", false, 1);
    is(0.9f, "30", true, 1.25f);
    is(0.8f, "60", true, 1);
    is(1.2f, "60", false, 1);
}

TEST_F(SeasonPassTest, TheMapTellsOncePerVisitOfPointsHoweverTheyCame) {
    game.ReachLevel("018");
    game.ShowMap();
    game.Play("calm\nuntil SeasonPassMapButton");
    const auto jumps = [&] {
        std::vector<ButtonAreaRegistration::News> news;
        game.Get<ButtonAreaRegistration>().NewsRequested.Raise(news);
        return std::ranges::count(news, feature->button.Live(), [](auto& one) { return one.button.Get(); });
    };
    EXPECT_EQ(jumps(), 0);
    season->Data()->AccumulatedPoints += 5;  // from his other phone
    EXPECT_EQ(jumps(), 1);
    EXPECT_EQ(jumps(), 0);
}

TEST_F(SeasonPassTest, AGiftThatOnlyALaterVersionKnowsWaitsForIt) {
    season->Claim(Side::Free, 1);
    feature->feature.End();
    const Json unicorn = Json::Object{{"itemId", "Unicorn"}, {"amount", 1}};
    game.Schedule({Listed("later", 10, {{"rewardItems", Json::Array{unicorn}}})});
    feature->feature.EndOrBegin();
    season->AddPoints(10);
    EXPECT_FALSE(season->Claim(Side::Free, 2));
    EXPECT_FALSE(season->IsTaken(Side::Free, 2));
    feature->feature.End();
    season->ClaimLeftOver();
    EXPECT_TRUE(season->LeftOver().empty()) << "nobody is told of a gift that he can't have";
    EXPECT_EQ(feature->feature.Always().Find("later")->Data.FreeRewardsStagesCollected, std::vector{1});
}

TEST_F(SeasonPassTest, WithoutAStageThereIsNoSeasonAndNoTicketForIt) {
    game.Schedule({Listed("s1", 0)});
    EXPECT_FALSE(season->IsOn());
    EXPECT_FALSE(feature->IsTicketForSale());
}

TEST_F(SeasonPassTest, NoMultiplierTakesPointsAway) {
    season->Data()->MainViewShownForCurrentFeatureInstance = true;
    game.Schedule({Listed("s1"),
                   {.Id = "none",
                    .Type = "season-pass-double-tokens",
                    .EndAt = game.Now() + oneDay,
                    .Meta = Json::Object{{"multiplier", 0}},
                    .MetaVersion = 1}});
    feature->feature.manager.MomentCame.Raise(liveops::Moment::Map);
    EXPECT_EQ(season->Multiplier(), 1);
    EXPECT_FALSE(feature->doubleTokens.IsOn());
}

TEST_F(SeasonPassTest, AnotherFeatureMayGivePointsOfItsOwn) {
    std::optional<int> own = 40;
    season->PointsInstead.push_back({.Points = [&] { return own; }, .AllowsMultiplier = false});
    EXPECT_EQ(season->PointsForLevel(1, "Hard"), 40);
    EXPECT_FALSE(season->AllowsMultiplier());
    own.reset();
    EXPECT_EQ(season->PointsForLevel(1, "Hard"), 20);
    EXPECT_EQ(season->PointsForLevel(1, "SuperHard"), 0) << "the settings name no multiplier";
    EXPECT_TRUE(season->AllowsMultiplier());
}

TEST_F(SeasonPassTest, AGiftAndTheNoteThatItWasTakenAreKeptTogetherOrNotAtAll) {
    game.Frames(1);
    for (int frames : {0, 1}) {
        season->Claim(Side::Free, 1);
        game.Frames(frames);
        game.Kill();
        Begin();
        EXPECT_EQ(season->IsTaken(Side::Free, 1), frames == 1);
        EXPECT_EQ(Coins(), frames);
    }
}

TEST_F(SeasonPassTest, AnOrderAtTheFairBringsPointsWhileASeasonIsOn) {
    auto& fair = game.Get<SeasonAtFair>().needs.fair;
    for (int points : {4, 0}) {
        const auto also = fair.OrdersAlsoGive({.PhotoAlbumReward = 24});
        ASSERT_EQ(also.size(), points > 0 ? 1u : 0u);
        for (auto& item : also) inventory->Add(item.ItemId, item.Amount, "MergeBoardObjective");
        EXPECT_EQ(season->Points(), points);
        feature->feature.End();
    }
}

TEST_F(SeasonPassTest, PointsLookTheSameWhereverTheyAreGiven) {
    auto& widget = feature->assets.Create<SeasonPassGameBoardWidget>("Widgets/SeasonPassGameBoardWidget");
    const auto& counted = *widget.icon->Get<ui::UISprite>();
    const auto& given = *inventory->GetItemMetaData(InventoryItem::SeasonPassPoints);
    EXPECT_EQ(given.IconAtlas, counted.Atlas);
    EXPECT_EQ(given.IconSpriteName, counted.SpriteName);
}

TEST_F(SeasonPassTest, OwnersOfTheTicketHaveMoreLivesUntilTheSeasonEnds) {
    auto& lives = game.Get<LivesManager>();
    const int usual = lives.LifeRegenerationMaxCount();
    GiveTicket();
    EXPECT_EQ(lives.LifeRegenerationMaxCount(), 8);
    EXPECT_EQ(lives.GetLivesCount(), 8);
    EXPECT_TRUE(game.Get<accounts::AvatarFrames>().IsAvatarFrameAccessible("Night"));
    feature->feature.End();
    EXPECT_EQ(lives.LifeRegenerationMaxCount(), usual);
    EXPECT_FALSE(game.Get<accounts::AvatarFrames>().IsAvatarFrameAccessible("Night"));
}

TEST_F(SeasonPassTest, WhatIsReachedOutlastsTheSeasonAndATicketThatIsPaidLateOpensItStill) {
    std::vector<int> told;
    On reached{season->StageReached, [&](int stage) { told.push_back(stage); }};
    season->AddPoints(25);  // three stages
    EXPECT_EQ(told, (std::vector{2, 3}));
    season->Claim(Side::Free, 2);
    feature->feature.End();
    EXPECT_FALSE(season->IsOn());
    EXPECT_EQ(season->CountReached() + season->Points() + season->PointsForLevel(1, "Normal"), 0);
    EXPECT_FALSE(season->CanClaim(Side::Free, 1));
    EXPECT_EQ(season->LeftOver().at(0).Amount, 1 + 3);
    season->ClaimLeftOver();
    EXPECT_TRUE(season->LeftOver().empty());
    GiveTicket();
    EXPECT_EQ(season->LeftOver().at(0).Amount, 600);
    game.Away(oneDay);
    Begin();
    season->ClaimLeftOver();
    EXPECT_EQ(Coins(), 1 + 2 + 3 + 600);

    // What else he buys meanwhile waits for the next one, and he is told so once.
    GiveTicket();
    season->AddPoints(12);
    game.ShowMap();
    EXPECT_TRUE(game.Await<views::BasicDialogView>().description->text.contains("the next season"));
    game.Play("tap BasicDialogView(Clone)/panel/first\ngone BasicDialogView\nwait 5");
    EXPECT_FALSE(game.View<views::BasicDialogView>());
    game.Schedule({Listed("s2")});
    feature->feature.EndOrBegin();
    EXPECT_EQ(season->feature.Id(), "s2");
    EXPECT_TRUE(season->HasTicket());
    EXPECT_EQ(season->Points(), 12);
}

TEST_F(SeasonPassTest, StagesThatArePaidBetweenTwoSeasonsTakeTheirTicketAlongToTheNext) {
    season->AddPoints(25);
    feature->feature.End();
    season->ClaimLeftOver();
    int kept = 0;
    On told{season->TicketKept, [&] { ++kept; }};
    game.Get<economy::GameItemsDistributor>().GiveItems(
        {{InventoryItem::SeasonPassPoints, InventoryItem::SeasonPassPoints, 40},
         {InventoryItem::SeasonPassTicket, "more", 1}},
        {});
    EXPECT_EQ(kept, 1);
    EXPECT_TRUE(season->LeftOver().empty());
    game.Schedule({Listed("s2")});
    feature->feature.EndOrBegin();
    EXPECT_TRUE(season->HasTicket());
    EXPECT_EQ(season->Points(), 40);
}

// He chooses to pay later on the last day, and opens the game again when the season's time is over, and it has not ended yet.
TEST_F(SeasonPassTest, ATicketThatIsPaidBeforeHeSeesTheSeasonsEndIsOfUseToHim) {
    for (const bool hasGoldenGifts : {true, false}) {
        for (const bool isWithStages : {false, true}) {
            const std::string name = fmt::format("{} {}", hasGoldenGifts, isWithStages);
            feature->feature.End();
            season->ClaimLeftOver();
            game.Schedule({hasGoldenGifts ? Listed(name) : WithoutFirstGoldenGift(Listed(name))});
            feature->feature.EndOrBegin();
            ASSERT_EQ(season->feature.Id(), name);
            ASSERT_FALSE(season->HasTicket());
            game.Away(29 * oneDay);
            Begin();
            ASSERT_EQ(season->feature.Id(), name);
            std::vector<GameItem> bought{{InventoryItem::SeasonPassTicket, InventoryItem::SeasonPassTicket, 1}};
            if (isWithStages) bought.push_back({InventoryItem::SeasonPassPoints, InventoryItem::SeasonPassPoints, 40});
            season->GiveItems(bought, {.TransactionDataId = name});
            season->TakeBackWhatWasPaidTwice();  // his other phone's progress comes, too
            const auto& always = feature->feature.Always();
            const bool isForNext = isWithStages || !hasGoldenGifts;
            EXPECT_EQ(always.WaitingTickets, isForNext) << name;
            EXPECT_EQ(always.WaitingPoints, isWithStages ? 40 : 0) << name;
            EXPECT_EQ(season->HasTicket(), !isForNext) << name;
            feature->feature.End();
            season->ClaimLeftOver();
            game.Schedule({Listed(name + " next")});
            feature->feature.EndOrBegin();
            EXPECT_EQ(season->HasTicket(), isForNext) << name;
        }
    }
}

TEST_F(SeasonPassTest, AGiftThatDoesNotWaitIsThereOnlyForWhoComesInTime) {
    for (bool isDouble : {false, true})
        for (bool isInTime : {true, false}) {
            feature->feature.End();
            game.Schedule({Listed(fmt::format("{}{}", isDouble, isInTime), 10,
                                  {{"timeLimitedRewardSeconds", 3600}, {"isTimeLimitedDoubleUp", isDouble}})});
            feature->feature.EndOrBegin();
            EXPECT_EQ(season->SecondsLeft(Side::Free), 0) << "he has not seen it yet";
            season->StartCountdowns();
            EXPECT_EQ(season->SecondsLeft(Side::Free), 3600);
            game.Away(isInTime ? 3000 : 4000);
            Begin();
            season->AddPoints(10);
            const auto now = season->GiftOf(Side::Free, 2);
            const int amount = now.empty() ? 0 : now[0].Amount;
            EXPECT_EQ(amount, isDouble ? (isInTime ? 4 : 2) : (isInTime ? 2 : 0)) << isDouble << isInTime;
            EXPECT_EQ(season->GiftOf(Side::Free, 3)[0].Amount, 3);
        }
}

TEST_F(SeasonPassTest, OfTwoCountdownsTheGoldenOneIsToldFirst) {
    feature->feature.End();
    auto both = Listed("both");
    Json::Array stages = both.Meta["rewards"].Items();
    for (auto* side : {"freeRewards", "premiumRewards"}) stages[1][side]["timeLimitedRewardSeconds"] = 60;
    both.Meta["rewards"] = std::move(stages);
    game.Schedule({both});
    feature->feature.EndOrBegin();
    std::string told;
    On changed{season->CountdownChanged, [&](const SeasonPass::Countdown& one) {
                   told += fmt::format("{}{} ", one.side == Side::Free ? "free" : "gold", int{one.now});
               }};
    season->StartCountdowns();
    season->AddPoints(10);
    EXPECT_EQ(told, "gold0 free0 gold1 free1 ");
}

TEST_F(SeasonPassTest, ReportsHearOfAGiftThatIsOverAlsoWhenNobodyLooks) {
    feature->feature.End();
    game.Schedule({Listed("brief", 10, {{"timeLimitedRewardSeconds", 60}})});
    feature->feature.EndOrBegin();
    season->StartCountdowns();
    const auto state = [this] {
        return (*game.Get<analytics::Analytics>().Last("timeLimitedRewardCards"))["State"].Text();
    };
    EXPECT_EQ(state(), "TimerStarted");
    game.Seconds(62);
    EXPECT_EQ(state(), "Expired");
}

TEST_F(SeasonPassTest, ANewSeasonShowsItselfAndWhoBuysTheTicketSeesTheLocksSpringOpen) {
    game.Schedule({Listed("s1", 40)});
    season->AddPoints(25);
    game.ShowMap();
    const auto pass = [this](const char* nextStage) {
        game.Await<SeasonPassPopUp>().OnContinue.Raise();
        auto& view = game.Await<SeasonPassMainView>();
        game.Seconds(8);
        EXPECT_EQ(view.stageNumber->text, nextStage);
        return view.scrollList;
    };
    auto gifts = pass("3");
    EXPECT_EQ(feature->screens.SeenPoints(), 25);
    EXPECT_LE(gifts->InSight().size(), 7u) << "the others are not even built";
    gifts->Claimed.Raise(Side::Free, 3);
    gifts->Claimed.Raise(Side::Premium, 3);
    EXPECT_EQ(Coins(), 3);
    game.Seconds(5);

    game.View<SeasonPassMainView>()->OnBuyPassClicked.Raise();
    auto& offer = game.Await<SeasonPassBuyPassView>();
    TellPrice(game.Get<store::Store>().products, "more", "$3");
    EXPECT_EQ(offer.tickets->extraStagesButton->Title(), "$3");
    offer.OnBuyWithStages.Raise();
    game.Play("gone SeasonPassBuyPassView");
    gifts = pass("7");
    EXPECT_EQ(season->CountReached(), 7) << "four more";
    EXPECT_TRUE(gifts->Column(7)) << "only at first he is led back to where it begins";
    EXPECT_TRUE(season->HasTicket());
    EXPECT_EQ(game.Get<store::Store>().user->Bought.back().Items.back().ItemId,
              store::InAppProductCorvaneInfo::FullIdentifier("more"));
    gifts->Claimed.Raise(Side::Premium, 3);
    EXPECT_EQ(Coins(), 303);
    game.Seconds(5);
    feature->feature.End();  // on his other phone
    game.Seconds(2);
    EXPECT_FALSE(game.View<SeasonPassMainView>());
    season->ClaimLeftOver();
    game.Seconds(2);
    EXPECT_FALSE(feature->button.Live());
}

TEST_F(SeasonPassTest, ANewPetIsPromisedOnlyToWhoHasNone) {
    KnowFox();
    auto withFox = Listed("s1");
    withFox.Meta["rewardPromotion"] = Json::Object{{"promotedRewardIdentifier", "Fox"}};
    game.Schedule({withFox});
    for (const bool hasOne : {false, true}) {
        hasFox = hasOne;
        const Fiber offer(feature->screens.OfferTicket(game.Get<views::IViewPresentation>()));
        EXPECT_EQ(game.Await<SeasonPassBuyPassView>().specialRewards->text, hasOne ? "Amazing Rewards!" : "A new pet!");
    }
    game.Schedule({Listed("s1")});
    const Fiber offer(feature->screens.OfferTicket(game.Get<views::IViewPresentation>()));
    auto& view = game.Await<SeasonPassBuyPassView>();
    EXPECT_EQ(view.prize->SpriteName, "Picture") << "this season has none";
    view.OnInfo.Raise();
    game.Seconds(1);
    view.OnClose.Raise();
    game.Seconds(1);
    EXPECT_FALSE(game.Await<SeasonPassPopUp>().prize->GetObject().IsActive()) << "its picture is there already";
}

TEST_F(SeasonPassTest, WhoHasItsAnimalAlreadySeesAndGetsCoinsInItsPlace) {
    KnowFox();
    inventory->CoinsInstead = [this](auto& item) { return item == "Fox" && hasFox ? 500 : 0; };
    season->Claim(Side::Free, 1);
    int before = Coins();
    for (const bool hadOne : {false, true}) {
        hasFox = hadOne;
        auto withFox = Listed(hadOne ? "again" : "first", 10, aFox);
        withFox.Meta["rewardPromotion"] = Json::Object{{"promotedRewardIdentifier", "Fox"}};
        feature->feature.End();
        game.Schedule({withFox});
        feature->feature.EndOrBegin();
        season->AddPoints(10);
        const auto shown = [&] { return season->Group(Side::Free, 2).RewardItems.at(0).Item(); };
        EXPECT_EQ(season->Promoted(), hadOne ? "" : "Fox");
        EXPECT_EQ(season->Highlights(Side::Free, 1).at(0).ItemId, hadOne ? "Coin" : "Fox");
        EXPECT_EQ(shown(), hadOne ? "Coin" : "Fox");
        season->Claim(Side::Free, 2);
        hasFox = true;
        game.Seconds(2);
        EXPECT_EQ(shown(), hadOne ? "Coin" : "Fox") << "it stays what it was";
        EXPECT_EQ(Coins() - before, hadOne ? 500 : 0);
        season->Claim(Side::Free, 1);
        before = Coins();
    }
}

TEST_F(SeasonPassTest, APrizeThatIsStillOnItsWayIsAskedForSoOftenAsTheServiceSays) {
    KnowFox();
    int asked = 0;
    Prizes late(feature->needs.views);
    late.Register([&](auto& id) { return ++asked > 2 ? feature->needs.prizes.Find(id) : std::nullopt; });
    for (const int retries : {1, 2}) {
        asked = 0;
        auto& picture = *feature->assets.Create<SeasonPassPopUp>("Screens/SeasonPassInfoView").prize;
        ShowPrizeIn(picture, late, "Fox", PrizeMoves::Still, retries);
        game.Frames(20);
        EXPECT_EQ(picture.IsEnabled(), retries == 1) << "it is still a picture";
        late.Came.Raise();
        game.Frames(2);
        EXPECT_FALSE(picture.IsEnabled()) << "it has been fetched";
    }
}

TEST_F(SeasonPassTest, WhoIsRemindedEarlySeesWhatTheSeasonHas) {
    game.Schedule({WithoutFirstGoldenGift(Listed("s1"))});
    const Fiber offer(feature->screens.OfferTicket(feature->needs.views, "Main", true));
    EXPECT_FALSE(game.Await<SeasonPassBuyPassView>().rewards->GetSlotItems().empty());
}

TEST_F(SeasonPassTest, WhoBuysTheTicketOnTheLastDaysIsPromisedWhatHeHasReached) {
    auto late = WithoutFirstGoldenGift(Listed("s1"));
    late.EndAt = game.Now() + 2 * oneDay;
    late.Meta["aboutToEndReminder"] = Json::Object{{"daysBeforeEndToStartShowingView", 3}};
    game.Schedule({late});
    for (const int points : {0, 20}) {
        season->AddPoints(points);
        const Fiber offer(feature->screens.OfferTicket(game.Get<views::IViewPresentation>()));
        auto& view = game.Await<SeasonPassBuyPassView>();
        ASSERT_EQ(static_cast<bool>(view.rewards), points > 0) << "else nothing waits for him yet";
        if (view.rewards) EXPECT_EQ(view.rewards->GetSlotRewardItem(InventoryItem::Coin)->label->text, "x500");
        view.OnClose.Raise();
        game.Seconds(2);
    }
}

TEST_F(SeasonPassTest, WhoIsNewToASeasonIsPromisedWhatLevelsAloneBring) {
    const Fiber intro(feature->screens.ShowIntro(game.Get<views::IViewPresentation>()));
    const auto& view = game.Await<SeasonPassPopUp>();
    EXPECT_EQ(view.rewards->GetSlotRewardItem(InventoryItem::Coin)->label->text, "x55");
}

TEST_F(SeasonPassTest, OneGiftThatIsLeftIsNotCalledSeveral) {
    feature->feature.End();
    const Fiber ended(feature->screens.ShowEnded(game.Get<views::IViewPresentation>()));
    const auto& view = game.Await<SeasonPassPopUp>();
    EXPECT_EQ(view.words->text + " " + view.claim->Title(), "This gift is still yours! Take it");
}

TEST_F(SeasonPassTest, AnAnimalThatIsLeftStandsThereItself) {
    KnowFox();
    game.Schedule({Listed("s1", 10, aFox)});
    season->AddPoints(10);
    feature->feature.End();
    const Fiber ended(feature->screens.ShowEnded(game.Get<views::IViewPresentation>()));
    const auto& first = game.Await<SeasonPassPopUp>().rewards->GetSlotItems().at(0);
    EXPECT_EQ(first.RewardItem->label->text, "") << "no number; his name the next window says";
    EXPECT_FALSE(first.RewardItem->icon->IsEnabled()) << "it is a picture";
}

TEST_F(SeasonPassTest, WhoSeesItsEndWithoutALineIsToldAndGetsHisGiftsOnceItIsBack) {
    const auto answer = std::exchange(game.backend.answers[backend::FeaturesGet.path], [](auto&) -> Json {
        return Json::Object{{"returnCode", static_cast<int>(backend::ReturnCode::ClientConnectionError)}};
    });
    game.Away(29 * oneDay);
    Begin();
    game.Get<Placements>().only = "none";
    game.ShowMap();
    game.Play("tap SeasonPassMapButton\ntap BasicDialogView(Clone)/panel/first\ngone BasicDialogView");
    game.backend.answers[backend::FeaturesGet.path] = answer;
    game.Play("tap SeasonPassMapButton\nuntil SeasonPassEndedView");
}

TEST_F(SeasonPassTest, AFirstTapShowsAtOnceHowASeasonWorksAndTheNextOneGoesOn) {
    game.Get<Placements>().only = "none";
    game.ShowMap();
    const Fiber visit(feature->screens.Visit(feature->needs.views));
    game.Await<SeasonPassMainView>().OnInfoClicked.Raise();
    for (const bool isThere : {true, false}) {
        game.Await<SeasonPassPopUp>().StoryClicked();
        game.Seconds(1);
        EXPECT_EQ(static_cast<bool>(game.View<SeasonPassPopUp>()), isThere);
    }
}

TEST_F(SeasonPassTest, WhoPaysForTheTicketLaterIsNotThankedForLives) {
    game.Get<Placements>().only = "none";
    game.Get<economy::LivesManager>().ConsumeOneLife(std::nullopt);
    engine::Plugin::Find("Billing")->Script("purchase", {.answer = "later"});
    const Fiber offer(feature->screens.OfferTicket(game.Get<views::IViewPresentation>()));
    game.Await<SeasonPassBuyPassView>().OnBuy.Raise();
    game.Seconds(100);
    ASSERT_TRUE(season->HasTicket());
    EXPECT_TRUE(game.Get<analytics::Analytics>().Last("seasonPassPurchased")) << "it is sold all the same";
    const auto bought = game.Get<store::Store>().records.Completed();
    ASSERT_EQ(bought.size(), 1);
    EXPECT_TRUE(BoughtItems::InInventory(bought[0].GameItems).empty());
}

TEST_F(SeasonPassTest, WhoWillPayLaterForTheTicketIsSoldNoOtherOneMeanwhile) {
    for (const bool isWithStagesFirst : {false, true}) {
        engine::Plugin::ClearRecord();
        const Fiber offer(feature->screens.OfferTicket(game.Get<views::IViewPresentation>()));
        auto& view = game.Await<SeasonPassBuyPassView>();
        for (const bool isWithStages : {isWithStagesFirst, !isWithStagesFirst}) {
            engine::Plugin::Find("Billing")->Script("purchase", {.answer = "later"});
            (isWithStages ? view.OnBuyWithStages : view.OnBuy).Raise();
            game.Await<views::BasicDialogView>().Button0Clicked();  // "Nearly yours"
            game.Seconds(1);
        }
        EXPECT_EQ(Payments(), 1);
        game.Seconds(100);
        EXPECT_TRUE(season->HasTicket());
        season->Data()->SeasonPassPurchased = false;
    }
}

TEST_F(SeasonPassTest, StagesAreSoldWithTheTicketOnlyWhileThereAreAsMany) {
    game.Schedule({Listed("s1", 6)});
    for (const bool isOffered : {true, true, false}) {
        EXPECT_EQ(season->IsOfferedWithStages(), isOffered) << season->CountReached();
        season->AddPoints(10);
    }
}

TEST_F(SeasonPassTest, StagesMayComeAndGoWhileHeLooksAtThem) {
    game.Schedule({Listed("s1", 20)});
    season->AddPoints(170);
    season->Data()->MainViewShownForCurrentFeatureInstance = true;
    game.ShowMap();
    game.Await<SeasonPassPopUp>().OnContinue.Raise();
    auto& view = game.Await<SeasonPassMainView>();
    game.Seconds(8);
    ASSERT_TRUE(view.scrollList->Card(Side::Free, 18));
    for (const int stages : {4, 30}) {
        game.Schedule({Listed("s1", stages)});
        season->AddPoints(20);
        view.scrollList->Tapped.Raise(Side::Free, 18);
        view.scrollList->TimerTapped.Raise(Side::Free, 18);
        feature->feature.Changed.Raise();
        game.Seconds(8);
    }
    EXPECT_EQ(season->CountReached(), 22);
    EXPECT_TRUE(game.View<SeasonPassMainView>());
}

TEST_F(SeasonPassTest, WhoTurnsBackAtTheCashDeskIsNotSentThereAgainAtOnce) {
    auto reminding = Listed("s1");
    reminding.Meta["targetedStagesReminder"] = Json::Object{{"targetStagesToShowReminder", Json::Array{1}}};
    game.Schedule({reminding});
    season->Data()->HasSeenIntroView = true;
    engine::Plugin::Find("Billing")->Script("purchase", {.answer = "cancelled"});
    game.ShowMap();
    auto& view = game.Await<SeasonPassMainView>();
    game.Seconds(5);
    view.OnBuyPassClicked.Raise();
    auto& offer = game.Await<SeasonPassBuyPassView>();
    offer.OnBuy.Raise();
    game.Seconds(3);
    ASSERT_EQ(game.View<SeasonPassBuyPassView>(), &offer) << "he may think again";
    offer.OnClose.Raise();
    game.Seconds(1);
    view.OnCloseClicked.Raise();
    game.Seconds(3);
    EXPECT_FALSE(game.View<SeasonPassBuyPassView>());
    EXPECT_TRUE(feature->moments.TakeReminder()) << "another time";
}

TEST_F(SeasonPassTest, StagesGoWhileHeLooksIfHisOtherPhoneReachesTheLastOne) {
    game.Schedule({Listed("s1", 5)});
    Fiber offer(feature->screens.OfferTicket(game.Get<views::IViewPresentation>()));
    const auto& stages = game.Await<SeasonPassBuyPassView>().tickets->extraStagesButton->GetObject();
    EXPECT_TRUE(stages.IsActive());
    season->AddPoints(30);
    feature->feature.Changed.Raise();
    EXPECT_FALSE(stages.IsActive());
}

TEST_F(SeasonPassTest, ATicketIsKnownByItsProductToo) {
    const auto known = [](const char* id) { return store::InAppProductCorvaneInfo::FullIdentifier(id); };
    EXPECT_FALSE(season->IsItemSupported({.ItemId = known("coins")}));
    EXPECT_TRUE(season->IsItemSupported({.ItemId = known("ticket")}));
    game.Get<economy::GameItemsDistributor>().GiveItems({{.ItemId = known("more"), .Amount = 1}}, {});
    EXPECT_TRUE(season->HasTicket());
}

TEST_F(SeasonPassTest, WhatHeHasNotReadToItsEndComesAgainWithTheNextStart) {
    const auto startAnew = [this] {
        game.Frames(1);
        game.Kill();
        Begin();
        game.ShowMap();
    };
    game.ShowMap();
    for (int times = 0; times < 2; ++times) {
        EXPECT_TRUE(game.Await<SeasonPassPopUp>().timer) << "the greeting";
        startAnew();
    }
    season->Data()->HasSeenIntroView = true;
    GiveTicket();
    for (int times = 0; times < 2; ++times) {
        startAnew();
        EXPECT_TRUE(game.Await<SeasonPassPopUp>().playerName) << "the ticket";
    }
}

TEST_F(SeasonPassTest, WhatHisOtherPhoneHasBoughtAndTakenIsNeitherSoldNorOfferedHere) {
    season->AddPoints(25);
    game.ShowMap();
    game.Await<SeasonPassPopUp>().OnContinue.Raise();
    auto& view = game.Await<SeasonPassMainView>();
    game.Seconds(8);
    view.OnBuyPassClicked.Raise();
    game.Await<SeasonPassBuyPassView>();
    auto& data = *season->Data();
    data.SeasonPassPurchased = true;
    data.FreeRewardsStagesCollected = {1};
    data.AccumulatedPoints += 10;
    season->feature.manager.OnFeaturesMerged.Raise();
    game.Seconds(8);
    EXPECT_FALSE(game.View<SeasonPassBuyPassView>());
    ASSERT_TRUE(game.View<SeasonPassMainView>());
    EXPECT_FALSE(view.activateSeasonPassButton->IsActive());
    EXPECT_FALSE(feature->screens.HasLocksToOpen()) << "they have sprung open";
    EXPECT_EQ(feature->screens.SeenPoints(), 35);
    EXPECT_EQ(view.stageNumber->text, "4");
}

TEST_F(SeasonPassTest, TheShopSellsNoTicketThatHasBecomeHisMeanwhile) {
    AddShop();
    game.ShowMap();
    game.Play("calm");
    for (const bool isPaidLater : {false, true}) {
        season->Data()->SeasonPassPurchased = false;
        game.Get<shop::ShopScreen>().Push(0);
        auto& view = game.Await<shop::ShopView>();
        EXPECT_TRUE(view.GetObject().FindBelow<SeasonPassShopViewItem>());
        if (isPaidLater) {
            season->GiveItems({{.ItemType = "season-pass"}}, {});
        } else {  // with his other phone
            season->Data()->SeasonPassPurchased = true;
            season->feature.manager.OnFeaturesMerged.Raise();
        }
        game.Seconds(2);
        EXPECT_FALSE(view.GetObject().FindBelow<SeasonPassShopViewItem>());
        view.Close();
        game.Seconds(2);
    }
}

TEST_F(SeasonPassTest, WhoPaysForTheTicketAsItsSeasonEndsIsNotAskedToPayAgain) {
    AddShop();
    auto ending = WithoutFirstGoldenGift(Listed("s1"));  // so it is for the next season
    ending.EndAt = game.Now() + 10;
    game.Schedule({ending});
    game.Get<shop::ShopScreen>().Push(0);  // in a level
    auto& page = game.Await<shop::ShopView>().GetObject();
    page.FindBelow<SeasonPassShopViewItem>()->Buy.Raise();
    auto& offer = game.Await<SeasonPassBuyPassView>();
    while (season->feature.SecondsLeft() > 1) game.Frames(1);
    engine::Plugin::ClearRecord();
    offer.OnBuy.Raise();
    game.Seconds(10);
    EXPECT_EQ(Payments(), 1);
    EXPECT_EQ(season->feature.Always().WaitingTickets, 1);
    EXPECT_FALSE(game.View<SeasonPassBuyPassView>());
    ASSERT_TRUE(game.View<shop::ShopView>());
    EXPECT_FALSE(page.FindBelow<SeasonPassShopViewItem>());
}

TEST_F(SeasonPassTest, TheShopDoesNotThankForATicketThatHisOtherPhoneHasBought) {
    AddShop();
    game.Get<shop::ShopScreen>().Push(0);  // in a level
    auto* ticket = game.Await<shop::ShopView>().GetObject().FindBelow<SeasonPassShopViewItem>();
    ASSERT_TRUE(ticket);
    ticket->Buy.Raise();
    game.Await<SeasonPassBuyPassView>();
    season->Data()->SeasonPassPurchased = true;
    season->feature.manager.OnFeaturesMerged.Raise();
    game.Seconds(5);
    EXPECT_FALSE(game.View<shop::ShopView>());
    EXPECT_FALSE(game.View<SeasonPassPopUp>()) << "it would say how many lives he has had until now";
}

TEST_F(SeasonPassTest, TheServiceMayNameAPictureForTheTicketInTheShop) {
    const auto site = engine::WebRequest::Serve(
        "https://shop.garden", [](auto&) { return engine::WebAnswer{.body = engine::Texture(4, 2).EncodePng()}; });
    auto& inShop = AddShop();
    game.ShowMap();
    game.Play("calm");
    for (const std::string id : {"SeasonPass", "Other"}) {
        game.Configure(fmt::format(R"({{"ShopViewConfig": {{
            "ShopSlots": {{"BigSlots": {{"SeasonPassSlot": {{"Id": "{}", "DefaultTextureUrl": "https://shop.garden/a.png"}}}}}},
            "DefaultViewConfig": {{"FrontViewConfig": {{"BigSlotsToShow": {{"MaxSlots": -1, "Slots": [{{"Id": "SeasonPass"}}]}}}}}}}}}})",
                                   id));
        game.Seconds(1);
        EXPECT_TRUE(inShop.cacher.IsCached("https://shop.garden/a.png")) << "before he is there";
        game.Get<shop::ShopScreen>().Push(0);
        auto& view = game.Await<shop::ShopView>();
        auto* ticket = view.GetObject().FindBelow<SeasonPassShopViewItem>();
        ASSERT_EQ(ticket != nullptr, id == "SeasonPass");
        if (ticket) EXPECT_TRUE(ticket->texture->GetObject().IsActive() && !ticket->pictures[0]->IsActive());
        view.Close();
        game.Seconds(2);
    }
}

TEST_F(SeasonPassTest, ALinkWaitsForThePicturesOfTheSeasonThatItLeadsTo) {
    feature->feature.End();
    auto next = Listed("s2");
    next.Meta["skin"] = "SeasonPassHarvest";
    engine::WebSlow(4, "*/SeasonPassHarvest*");
    game.Schedule({next});
    feature->feature.EndOrBegin();
    ASSERT_TRUE(season->IsOn());
    EXPECT_FALSE(feature->assets.AreAssetsReady());
    engine::OpenLinkCommand("garden://season-pass");
    game.ShowMap();
    game.Await<SeasonPassPopUp>().OnContinue.Raise();  // he is greeted there as on the map
    EXPECT_TRUE(game.Await<SeasonPassMainView>().scrollList);
}

TEST_F(SeasonPassTest, WhoHasTheGameOpenWhenASeasonBeginsIsGreetedOnceItsPicturesHaveCome) {
    season->Claim(Side::Free, 1);
    feature->feature.End();
    game.ShowMap();
    game.Seconds(5);
    auto next = Listed("s2");
    next.Meta["skin"] = "SeasonPassHarvest";
    engine::WebSlow(4, "*/SeasonPassHarvest*");
    game.Schedule({next});
    engine::HideFor(3600);
    game.Seconds(2);
    ASSERT_TRUE(season->IsOn());
    EXPECT_FALSE(feature->assets.AreAssetsReady());
    game.Await<SeasonPassPopUp>();
}

TEST_F(SeasonPassTest, NoPicturesAreFetchedForWhoIsNotReadyForASeason) {
    engine::WebOk();
    feature->feature.End();
    auto next = Listed("s2");
    next.Meta["skin"] = "SeasonPassHarvest";
    auto& prerequisites = game.Get<composition::Prerequisites>();
    for (const int level : {3, 14}) {
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(level);
        game.Schedule({next});
        const Fiber fetching(prerequisites.ResolveAllProviders());
        game.Seconds(5);
        const bool isThere = prerequisites.ArePrerequisitesResolved({content::BundlePrerequisite("SeasonPassHarvest")});
        EXPECT_EQ(isThere, level == 14) << level;
    }
}

TEST_F(SeasonPassTest, WhoComesTooLateForAGiftIsTold) {
    season->Claim(Side::Free, 1);
    feature->feature.End();
    game.Schedule({Listed("late", 10, {{"timeLimitedRewardSeconds", 60}})});
    feature->feature.EndOrBegin();
    game.ShowMap();
    game.Await<SeasonPassPopUp>().OnContinue.Raise();
    auto& view = game.Await<SeasonPassMainView>();
    game.Seconds(4);
    EXPECT_NEAR(season->SecondsLeft(Side::Free), 60, 5);
    view.scrollList->TimerTapped.Raise(Side::Free, 2);
    game.Seconds(1);
    ASSERT_TRUE(game.View<SeasonPassPopUp>());
    game.View<SeasonPassPopUp>()->OnContinue.Raise();
    game.Seconds(59);
    EXPECT_TRUE(season->GiftOf(Side::Free, 2).empty());
    EXPECT_TRUE(view.bubble->GetObject().FindBelow<ui::UILabel>()->text.contains("missed"));
    EXPECT_TRUE(game.Get<analytics::Analytics>().Last("Tooltip"));
    game.Seconds(8);
    EXPECT_FALSE(view.bubble->IsOpen()) << "they go by themselves";

    auto& card = feature->assets.Create<SeasonPassCardVisual>("Cards/SeasonPassTimeLimitedChestCard");
    const auto alpha = [&](bool isOver) {
        card.Show({.group = {.RewardItems = {{}}, .TimeLimitedRewardSeconds = 60}, .isOver = isOver},
                  {*inventory, feature->needs.prizes});
        return card.Find<SeasonPassCardChestVisual>()
            ->GetObject()
            .Get<engine::SkeletalAnimation>()
            ->GetSkeleton()
            .color.a;
    };
    EXPECT_LT(alpha(true), 0.6f) << "a chest fades as other gifts do";
    EXPECT_EQ(alpha(false), 1);
    auto& shimmer = card.Find<SeasonPassCardShimmerVisual>()->GetObject();
    EXPECT_TRUE(shimmer.IsActive());
    const Fiber end(card.Expire());
    EXPECT_FALSE(shimmer.IsActive());
}

TEST_F(SeasonPassTest, PointsThatLieInAGiftCountBeforeHisEyes) {
    const Json points = Json::Object{{"itemId", "season-pass-points"}, {"amount", 15}};
    season->Claim(Side::Free, 1);
    feature->feature.End();
    game.Schedule({Listed("points", 10, {{"rewardItems", Json::Array{points}}})});
    feature->feature.EndOrBegin();
    season->Data()->HasSeenIntroView = true;
    season->AddPoints(10);
    game.ShowMap();
    const Fiber visit(feature->screens.Visit(feature->needs.views));
    auto& view = game.Await<SeasonPassMainView>();
    game.Seconds(7);
    view.scrollList->Claimed.Raise(Side::Free, 2);
    game.Seconds(10);
    EXPECT_EQ(season->Points(), 25) << "and only once";
    EXPECT_EQ(feature->screens.SeenPoints(), 25);
}

TEST_F(SeasonPassTest, TheBarTakesTheLongerTheFartherItGoesAndThenTheBadgeHopsIntoThatOfTheNextStage) {
    season->Data()->HasSeenIntroView = true;
    game.ShowMap();
    const Fiber visit(feature->screens.Visit(feature->needs.views));
    auto& view = game.Await<SeasonPassMainView>();
    game.Seconds(5);
    int frames = 0;
    On fills{views::AnimatedProgressBar::AnyFills, [&](float) { ++frames; }};
    const auto framesFor = [&](int points) {
        season->AddPoints(points);
        game.Seconds(4);
        return std::exchange(frames, 0);
    };
    const int few = framesFor(2);
    EXPECT_GT(framesFor(6), 2 * few);
    const std::string before = view.stageNumber->text;
    season->AddPoints(5);
    for (int i = 0; i < 600 && view.stageNumber->text == before; ++i) game.Frames(1);
    EXPECT_NE(view.stageNumber->text, before);
    EXPECT_GT(view.stageNumber->GetObject().Parent()->transform.LocalScale().x, 1.1f);
}

TEST_F(SeasonPassTest, WhoHasPassedManyStagesSeesOneGateAtATime) {
    season->AddPoints(35);
    game.ShowMap();
    const Fiber visit(feature->screens.Visit(feature->needs.views));
    auto& list = *game.Await<SeasonPassMainView>().scrollList;
    std::ptrdiff_t most = 0;
    for (int i = 0; i < 600; ++i) {
        game.Frames(1);
        most = std::max(most, std::ranges::count_if(list.InSight(), [&](int stage) {
                            return list.Column(stage)->lockDivider->GetObject().IsActive();
                        }));
    }
    EXPECT_EQ(most, 1);
    EXPECT_EQ(feature->screens.SeenPoints(), 35);
}

TEST_F(SeasonPassTest, AGiftThatIsNoLongerDoubledLosesItsRibbonAndStays) {
    auto& card = feature->assets.Create<SeasonPassCardVisual>("Cards/SeasonPassTimeDoubleUpCard");
    card.Show(
        {.group = {.RewardItems = {{.ItemId = "Coin"}}, .TimeLimitedRewardSeconds = 60, .IsTimeLimitedDoubleUp = true}},
        {*inventory, feature->needs.prizes});
    auto& ribbon = card.Find<SeasonPassCardRibbonVisual>()->GetObject();
    ASSERT_TRUE(ribbon.IsActive());
    const Fiber end(card.Expire());
    game.Seconds(0.4f);
    EXPECT_LT(ribbon.transform.LocalScale().x, 0.6f);
    EXPECT_EQ(card.Find<SeasonPassCardItemDisplayVisual>()->GetObject().Get<ui::UISprite>()->Alpha(), 1);
    game.Seconds(0.4f);
    EXPECT_FALSE(ribbon.IsActive());
}

TEST_F(SeasonPassTest, WhatHeIsTooLateForIsToldBeforeTheGateToItOpens) {
    feature->feature.End();
    game.Schedule({Listed("late", 10, {{"timeLimitedRewardSeconds", 60}})});
    feature->feature.EndOrBegin();
    season->Data()->HasSeenIntroView = true;
    season->Claim(Side::Free, 1);
    season->StartCountdowns();
    game.Seconds(61);
    inventory->Add(InventoryItem::SeasonPassPoints, 10, "");
    ASSERT_EQ(season->CountReached(), 2);
    game.ShowMap();
    const Fiber visit(feature->screens.Visit(feature->needs.views));
    auto& view = game.Await<SeasonPassMainView>();
    const auto hasClock = [&] {
        auto* card = view.scrollList->Card(Side::Free, 2);
        return card && card->Find<SeasonPassCardTimerVisual>()->GetObject().IsActive();
    };
    game.Frames(2);
    EXPECT_TRUE(hasClock()) << "it leaves before his eyes";
    for (int i = 0; i < 600 && !view.bubble->IsOpen(); ++i) game.Frames(1);
    ASSERT_TRUE(view.bubble->IsOpen());
    EXPECT_FALSE(hasClock());
    view.OnBuyPassClicked.Raise();
    auto& offer = game.Await<SeasonPassBuyPassView>();
    game.Seconds(10);
    EXPECT_EQ(feature->screens.SeenPoints(), 0);
    offer.OnClose.Raise();
    game.Seconds(5);
    EXPECT_EQ(feature->screens.SeenPoints(), 10) << "he is back, and sees it";
}

TEST_F(SeasonPassTest, TheCardsOfAnItemMayLookDifferent) {
    auto& card = feature->assets.Create<SeasonPassCardVisual>("Cards/SeasonPassItemCard");
    SeasonPassRewardCardAppearanceData looks;
    looks.rewardCardAppearances = {
        {.inventoryItem = "Coin", .useUnformattedItemCount = true, .customPremiumCardSprite = "CardLast"}};
    const auto look = [&](Side side, const char* item) {
        card.Show({.side = side, .group = {.RewardItems = {{.ItemId = item, .Amount = 3}}}},
                  {.inventory = *inventory, .prizes = feature->needs.prizes, .appearances = &looks});
        return card.Find<SeasonPassCardFrameVisual>()->GetObject().Get<ui::UISprite>()->SpriteName + " " +
               card.Find<SeasonPassCardQuantityLabelVisual>()->GetObject().Get<ui::UILabel>()->text;
    };
    EXPECT_EQ(look(Side::Premium, "Coin"), "CardLast 3");
    EXPECT_EQ(look(Side::Free, "Coin"), "CardFree 3");
    EXPECT_EQ(look(Side::Premium, "BoosterBomb"), "CardGold x3");
}

TEST_F(SeasonPassTest, AChestShimmersUntilItIsTakenButNotOnAWeakPhone) {
    auto& card = feature->assets.Create<SeasonPassCardVisual>("Cards/SeasonPassChestCard");
    for (auto [isTaken, isWeak, shimmers] :
         {std::tuple(false, false, true), {true, false, false}, {false, true, false}}) {
        card.Show({.group = {.RewardItems = {{.ItemId = "Coin"}, {.ItemId = "BoosterBomb"}}, .ChestTier = 2},
                   .isTaken = isTaken},
                  {.inventory = *inventory, .prizes = feature->needs.prizes, .isWeak = isWeak});
        EXPECT_EQ(card.Find<SeasonPassCardShimmerVisual>()->GetObject().IsActive(), shimmers) << isTaken << isWeak;
    }
}

TEST_F(SeasonPassTest, WhatTheTicketOpensIsCountedAmongTheGiftsThatHaveSomethingToTell) {
    const CardServices services{*inventory, feature->needs.prizes};
    const Group ticket{.RewardItems = {{.SpecialItemId = "seasonPassRewardsPreview"}}};
    EXPECT_NE(WordsFor({.group = ticket}, services), "");
    EXPECT_EQ(KindOfWords(ticket, services), "CustomItem");
}

TEST_F(SeasonPassTest, AmountsShineWhileTheyAreDoubled) {
    const Group doubled{.RewardItems = {{.ItemId = "Coin", .Amount = 3}},
                        .TimeLimitedRewardSeconds = 60,
                        .IsTimeLimitedDoubleUp = true};
    EXPECT_TRUE((CardState{.group = doubled, .gift = doubled.Items(2)}.IsDoubled()));
    EXPECT_FALSE((CardState{.group = doubled, .gift = doubled.Items()}.IsDoubled()));
}

TEST_F(SeasonPassTest, AnAnimalHasItsMomentAndThenThePlayerIsInTheGarden) {
    KnowFox();
    season->Claim(Side::Free, 1);
    feature->feature.End();
    game.Schedule({Listed("fox", 10, aFox)});
    feature->feature.EndOrBegin();
    season->AddPoints(10);
    game.ShowMap();
    game.Await<SeasonPassPopUp>().OnContinue.Raise();
    auto& list = *game.Await<SeasonPassMainView>().scrollList;
    game.Seconds(7);
    list.Tapped.Raise(Side::Free, 2);
    const Json* told = game.Get<analytics::Analytics>().Last("Tooltip");
    ASSERT_TRUE(told);
    EXPECT_EQ((*told)["RewardContext"].Text(), "Pet");
    EXPECT_EQ(game.View<SeasonPassMainView>()->bubble->tooltipLabel->text, "Fox") << "nothing of offers";
    list.Claimed.Raise(Side::Free, 2);
    game.Await<FinalPrizeView>().Closed.Raise();
    game.Seconds(2);
    EXPECT_FALSE(game.View<SeasonPassMainView>());
}

TEST_F(SeasonPassTest, AChestIsHisAtOnceAndAnAnimalWaitsUntilItIsUnpacked) {
    KnowFox();
    auto both = Listed("s1", 10, aFox);
    Json::Array stages = both.Meta["rewards"].Items();
    const Json coin = stages[2]["freeRewards"]["rewardItems"].Items().at(0);
    stages[2]["freeRewards"]["rewardItems"] = Json::Array{coin, Json::Object{{"itemId", "BoosterBomb"}, {"amount", 2}}};
    both.Meta["rewards"] = std::move(stages);
    game.Schedule({both});
    season->AddPoints(25);
    const Fiber visit(feature->screens.Visit(feature->needs.views));
    auto& gifts = *game.Await<SeasonPassMainView>().scrollList;
    game.Seconds(8);
    gifts.Claimed.Raise(Side::Free, 3);
    EXPECT_FALSE(gifts.Card(Side::Free, 3)->Find<SeasonPassCardClaimButtonVisual>()->GetObject().IsActive());
    game.Frames(3);
    gifts.Claimed.Raise(Side::Free, 2);
    game.Seconds(0.25f);
    EXPECT_TRUE(gifts.Card(Side::Free, 3)->Find<views::ChestVisual>()->openParticles->IsPlaying()) << "it bursts open";
    game.Seconds(2);
    EXPECT_FALSE(game.View<FinalPrizeView>());
    game.Play("dismiss BasicRewardView(Clone)/touch");
    game.Await<FinalPrizeView>();
}

TEST_F(SeasonPassTest, AGreatPrizeThatHeHasMissedMakesRoomForTheNext) {
    KnowFox();
    season->Claim(Side::Free, 1);
    feature->feature.End();
    auto late = Listed("late");
    Json::Array stages = late.Meta["rewards"].Items();
    const Json::Object fox{{"specialItemId", "Fox"}, {"amount", 1}, {"spotlightDisplayMode", 4}};
    for (size_t stage : {1, 3}) stages[stage]["premiumRewards"] = Json::Object{{"rewardItems", Json::Array{fox}}};
    stages[1]["premiumRewards"]["timeLimitedRewardSeconds"] = 60;
    stages[3]["premiumRewards"]["rewardItems"] =
        Json::Array{Json::Object{{"specialItemId", "Fox"}, {"amount", 1}, {"spotlightDisplayMode", 1}}};
    late.Meta["rewards"] = std::move(stages);
    game.Schedule({late});
    feature->feature.EndOrBegin();
    game.ShowMap();
    game.Await<SeasonPassPopUp>().OnContinue.Raise();
    auto& view = game.Await<SeasonPassMainView>();
    game.Seconds(4);
    EXPECT_EQ(view.prizeStage->text, "1");
    EXPECT_EQ(view.scrollList->Column(2)->stageLabel->text, "1") << "to win; the one before it is a present";
    EXPECT_TRUE(view.scrollList->Column(1)->stageGiftIcon->IsActive());
    EXPECT_FALSE(view.scrollList->Column(2)->stageGiftIcon->IsActive());
    const auto feet = [&] {
        return view.prize->GetTransform().PointToWorld({0, -ui::GetElementSize(view.prize->GetObject()).y / 2, 0}).y;
    };
    const float ground = feet();
    game.Seconds(62);
    EXPECT_EQ(view.prizeStage->text, "3");
    EXPECT_LT(view.prize->GetTransform().LocalScale().y, 1);
    EXPECT_NEAR(feet(), ground, 0.1f) << "a small one doesn't float";
}

TEST_F(SeasonPassTest, APhoneWhoseClockIsAheadEndsNothing) {
    season->Claim(Side::Free, 1);
    game.Frames(1);
    game.backend.answers.clear();  // no network
    game.Away(40 * oneDay);
    Begin();
    game.ShowMap();
    game.Seconds(3);
    EXPECT_FALSE(game.View<SeasonPassPopUp>()) << "nobody is greeted at its end";
    game.Play("tap SeasonPassMapButton\nwait 3");
    EXPECT_EQ(season->feature.Id(), "s1") << "only the service knows what time it is";
}

TEST_F(SeasonPassTest, APhoneWhoseClockIsAheadTakesNoGiftThatHasItsTime) {
    feature->feature.End();
    game.Schedule({Listed("late", 10, {{"timeLimitedRewardSeconds", 3600}})});
    feature->feature.EndOrBegin();
    season->StartCountdowns();
    ASSERT_GT(season->SecondsLeft(Side::Free), 0);
    SetClockAhead(game, 5 * oneDay);
    game.backend.secondsToAnswer = 12;  // on a slow line
    game.Seconds(15);
    EXPECT_NEAR(season->SecondsLeft(Side::Free), 3600, 60);
    season->AddPoints(10);
    EXPECT_FALSE(season->GiftOf(Side::Free, 2).empty());
}

TEST_F(SeasonPassTest, WhoseClockIsAheadComesToTheSeasonOnceTheServiceHasAnswered) {
    game.Get<Placements>().only = "none";
    game.ShowMap();
    SetClockAhead(game, 40 * oneDay);
    game.Play("tap SeasonPassMapButton\nuntil SeasonPassMainView");
}

TEST_F(SeasonPassTest, OneThatHisOtherPhoneHasBegunWhileHeAsksWaitsForItsPictures) {
    game.Get<Placements>().only = "none";
    auto next = Listed("s2");
    next.Meta["skin"] = "SeasonPassHarvest";
    next.EndAt += 28 * oneDay;
    engine::WebSlow(30, "*/SeasonPassHarvest*");
    game.Schedule({Listed("s1"), next});
    game.ShowMap();
    SetClockAhead(game, 40 * oneDay);
    game.Play("tap SeasonPassMapButton\nwait 1");
    feature->feature.End();
    feature->feature.Begin();
    ASSERT_EQ(feature->feature.Id(), "s2");
    game.Seconds(5);
    EXPECT_FALSE(game.View<SeasonPassMainView>());
}

TEST_F(SeasonPassTest, TheServiceCanSwitchItOff) {
    GiveTicket();
    const auto enable = [&](bool isOn) {
        game.Configure(fmt::format(R"({{"SeasonPassConfig": {{"Enabled": {}, "NumberOfLivesAfterSeasonPassPurchase": 8,
            "PointsPerLevelAttempt": [{{"LevelAttempt": 1, "Points": 10}}]}}}})",
                                   isOn));
    };
    const auto mostLives = [this] { return game.Get<LivesManager>().LifeRegenerationMaxCount(); };
    EXPECT_EQ(mostLives(), 8);
    enable(false);
    EXPECT_FALSE(season->IsOn());
    EXPECT_LT(mostLives(), 8);
    EXPECT_EQ(season->PointsForLevel(1, "Normal"), 0);
    game.ShowMap();
    game.Seconds(3);
    EXPECT_FALSE(feature->button.Live());
    enable(true);
    EXPECT_TRUE(season->HasTicket()) << "and on again: nothing is lost";
    EXPECT_EQ(mostLives(), 8);
}

TEST_F(SeasonPassTest, WhoIsThereWhenItIsSwitchedOffWaitsForNoAnswer) {
    game.ShowMap();
    game.Await<SeasonPassPopUp>().OnContinue.Raise();
    game.Await<SeasonPassMainView>();
    game.Seconds(5);
    game.backend.asked.clear();
    game.Configure(R"({"SeasonPassConfig": {"Enabled": false}})");
    game.Seconds(2);
    EXPECT_FALSE(game.View<SeasonPassMainView>());
    EXPECT_TRUE(game.backend.asked.empty());
}

TEST_F(SeasonPassTest, ATicketThatHasWaitedIsAnnouncedWithItsLives) {
    GiveTicket();
    GiveTicket();
    feature->feature.End();
    season->ClaimLeftOver();
    game.Schedule({Listed("s2")});
    feature->feature.EndOrBegin();
    EXPECT_TRUE(season->HasTicket());
    EXPECT_TRUE(feature->screens.HasNewTicket());
    EXPECT_EQ(game.Get<LivesManager>().GetLivesCount(), 8);
    feature->feature.End();
    game.Schedule({Listed("s3")});
    feature->feature.EndOrBegin();
    EXPECT_FALSE(feature->screens.HasNewTicket()) << "that was for the season before";
}

TEST_F(SeasonPassTest, WhoHasNotChosenANameIsCalledAsInHisAccount) {
    accounts::AnswerSignIn(game.backend, "Anna Meyer");
    const Fiber signingIn([](this auto, accounts::Account& account) -> Routine<> {
        co_await account.DoLogin("google");
    }(game.Get<accounts::Account>()));
    game.Seconds(3);
    const Fiber shows(feature->screens.ShowTicket());
    EXPECT_EQ(game.Await<SeasonPassPopUp>().playerName->text, "Anna Meyer");
}

TEST_F(SeasonPassTest, WhoHasNoProfileYetMakesOneForItsFrame) {
    game.backend.answers[backend::GetProfile.path] = [](const Json&) { return Json::Object{}; };
    game.backend.answers[backend::CreateProfile.path] = [](const Json&) {
        return Json::Object{{"profile", Json::Object{{"_id", "p1"}}}};
    };
    const Fiber shows(feature->screens.ShowTicket());
    game.Await<SeasonPassPopUp>().OnContinue.Raise();
    game.Await<profile::ProfileEditView>();
}

TEST_F(SeasonPassTest, TheTicketRingsAsAllThatIsBought) {
    const audio::InterfaceSounds sounds(game.Get<views::UIController>(), *inventory, game.Get<VisualInventory>(),
                                        engine::Resources::Load<audio::AudioDatabase>("Audio/AudioDatabase"));
    const Heard bought("Bought");
    const Fiber shows(feature->screens.ShowTicket());
    game.Await<SeasonPassPopUp>();
    EXPECT_TRUE(bought.Was());
}

TEST_F(SeasonPassTest, FromItsThirdDayOnItComesOnceADayAndForWhatIsGreat) {
    feature->moments.SeasonWasShown();
    const auto isDue = [&](int pointsBefore) { return feature->moments.IsSeasonDue(pointsBefore, false); };
    season->AddPoints(10);
    EXPECT_TRUE(isDue(0)) << "on its first days each stage is news";
    game.Away(2 * oneDay);
    Begin();
    EXPECT_TRUE(isDue(0));
    feature->moments.SeasonWasShown();
    season->AddPoints(10);
    EXPECT_FALSE(isDue(10));
    EXPECT_TRUE(feature->moments.IsSeasonDue(10, true)) << "a ticket";
    auto withChest = Listed("s1");
    Json::Array stages = withChest.Meta["rewards"].Items();
    const Json coin = stages[2]["freeRewards"]["rewardItems"].Items().at(0);
    stages[2]["freeRewards"]["rewardItems"] = Json::Array{coin, coin};
    withChest.Meta["rewards"] = std::move(stages);
    game.Schedule({withChest});
    EXPECT_TRUE(isDue(10)) << "a chest";
}

TEST_F(SeasonPassTest, WhereManyGiftsWaitOneTapTakesThemAll) {
    season->AddPoints(35);
    game.ShowMap();
    game.Await<SeasonPassPopUp>().OnContinue.Raise();
    auto& view = game.Await<SeasonPassMainView>();
    EXPECT_FALSE(view.takeAll->IsActive()) << "he has yet to see them";
    game.Seconds(9);
    EXPECT_FALSE(view.takeAll->IsActive()) << "four are soon taken";
    season->AddPoints(10);
    view.OnCloseClicked.Raise();
    game.Seconds(2);
    game.Play("tap SeasonPassMapButton\nuntil SeasonPassMainView\nwait 7\ntap all\nwait 2");
    EXPECT_EQ(Coins(), 1 + 2 + 3 + 4 + 5);
    EXPECT_TRUE(season->Waiting(Side::Free).empty());
}

TEST_F(SeasonPassTest, ANewSeasonBeginsWithAFirstTry) {
    auto& results = game.Get<levelplay::LevelResults>();
    game.ShowMap();
    feature->feature.End();
    season->Data();
    game.Schedule({Listed("s2")});
    feature->feature.EndOrBegin();
    auto& data = *season->Data();
    const int level = data.LevelAtBeginning;
    data.TriesBefore = 3;  // he had failed so often
    EXPECT_EQ(season->AttemptInSeason(results.CurrentAttempt() + 3, level), results.CurrentAttempt());
    EXPECT_EQ(season->AttemptInSeason(4, level + 1), 4) << "the next level has its own";
}

TEST_F(SeasonPassTest, ALevelThatComesAgainBringsWhatTheBoardSays) {
    game.Configure(R"({"SeasonPassClientConfig": {"NormalDifficultyPointsMultiplier": 1,
        "HardDifficultyPointsMultiplier": 2, "SuperHardDifficultyPointsMultiplier": 3}})");  // it may be any of them
    auto& levels = game.Get<levelplay::EndOfContentLevelsSystem>().needs.levels;
    levels.SetCurrentLevel(levels.NumberOfAvailableLevels());
    game.Get<levelplay::LevelAttempts>().LevelEnded(false);
    season->Data()->LevelAtBeginning = levels.GetFarthestUnlockedHumanNumber();
    season->Data()->TriesBefore = 1;
    game.ShowMap();
    game.Play("calm");
    const int before = season->Points();
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Play("wait 3\ntap LevelStartView(Clone)/panel/play\nuntil SeasonPassGameBoardWidget\nwait 3");
    const std::string promised = feature->around.OnBoard()->Get<SeasonPassGameBoardWidget>()->points->text;
    game.Play("win\nuntil LevelCompletedView");
    EXPECT_EQ(std::to_string(season->Points() - before), promised);
    EXPECT_EQ(std::to_string(season->PointsForLevel(1, feature->difficulty)), promised) << "as for a first try";
}

TEST_F(SeasonPassTest, HowOftenHeHasFailedInLevelsThatComeAgainIsForgottenWhenThereAreNewOnes) {
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(100);
    for (int i = 0; i < 2; ++i) game.Get<levelplay::LevelAttempts>().LevelEnded(false);
    auto& levels = game.Get<levelplay::LevelResults>().LevelDecided;
    using enum levelplay::LevelEndState;
    levels.Raise({.EndState = Failed, .PlayFlowContextIdentifier = "EOC"});
    levels.Raise({.EndState = Completed, .LevelHumanNumber = 101, .LevelDifficulty = "Normal", .LevelAttemptCount = 3});
    EXPECT_EQ(season->Points(), 10);
}

TEST_F(SeasonPassTest, ALevelBringsTheDoublePointsThatItHasPromisedAndTheNextSeasonHasNone) {
    season->Data()->MainViewShownForCurrentFeatureInstance = true;
    const auto comeToMap = [this] { game.Get<liveops::FeatureManager>().MomentCame.Raise(liveops::Moment::Map); };
    const auto schedule = [&](const char* seasonId, const char* id, int64_t seconds) {
        game.Schedule(
            {Listed(seasonId), {.Id = id, .Type = "season-pass-double-tokens", .EndAt = game.Now() + seconds}});
        comeToMap();
    };
    schedule("s1", "brief", 30);
    EXPECT_EQ(season->Multiplier(), 2);
    game.Seconds(40);
    EXPECT_EQ(season->Multiplier(), 2) << "he may be playing";
    comeToMap();
    EXPECT_EQ(season->Multiplier(), 1);

    schedule("s1", "long", 40 * oneDay + 5400);
    EXPECT_EQ(season->Multiplier(), 2);
    Fiber asked(feature->screens.ShowDoubleTokens(feature->needs.views));
    auto& view = game.Await<SeasonPassPopUp>();
    EXPECT_EQ(view.timer->timeLeftLabel->text, "40d 1h") << "as on the badge that he has tapped";
    view.OnClose.Raise();
    feature->feature.End();
    schedule("s2", "long", 40 * oneDay);
    ASSERT_TRUE(season->IsOn());
    EXPECT_EQ(season->Multiplier(), 1);
}

TEST_F(SeasonPassTest, WhoIsThereAtItsEndHasHisGiftsAtOnce) {
    season->Claim(Side::Free, 1);
    feature->feature.End();
    auto brief = Listed("brief", 10, {{"timeLimitedRewardSeconds", 3600}});
    brief.EndAt = game.Now() + 60;
    game.Schedule({brief});
    feature->feature.EndOrBegin();
    game.ShowMap();
    game.Await<SeasonPassPopUp>().OnContinue.Raise();
    auto& view = game.Await<SeasonPassMainView>();
    game.Seconds(4);
    auto& gift = *view.GetObject().FindBelow<SeasonPassCardTimerVisual>();
    EXPECT_EQ(gift.GetObject().Get<views::TimerWithLabel>()->timeLeftLabel->text, view.timer->timeLeftLabel->text)
        << "after that nobody can get it";
    view.OnInfoClicked.Raise();
    game.Seconds(70);
    EXPECT_FALSE(game.View<SeasonPassMainView>());
    EXPECT_FALSE(season->IsOn());
    game.Await<SeasonPassPopUp>().OnContinue.Raise();
    game.Seconds(1);
    EXPECT_EQ(Coins(), 2);
    EXPECT_FALSE(game.View<SeasonPassPopUp>()) << "nothing is explained any more";
}

TEST_F(SeasonPassTest, WhoBuysTheTicketInALevelSeesTheSeasonOnceHeIsOnTheMap) {
    AddShop();
    game.ReachLevel("018");
    season->Data()->MainViewShownForCurrentFeatureInstance = season->Data()->HasSeenIntroView = true;
    game.ShowMap();
    game.Play("calm");
    const auto buy = [this] {
        game.Get<shop::ShopScreen>().Push(0);
        game.Await<shop::ShopView>().GetObject().FindBelow<SeasonPassShopViewItem>()->Buy.Raise();
        game.Await<SeasonPassBuyPassView>().OnBuy.Raise();
        game.Play("gone SeasonPassBuyPassView");
        game.Await<SeasonPassPopUp>().OnContinue.Raise();
        game.Seconds(3);
    };
    buy();
    ASSERT_TRUE(game.View<SeasonPassMainView>());
    game.View<SeasonPassMainView>()->OnCloseClicked.Raise();
    game.Seconds(5);
    season->Data()->SeasonPassPurchased = false;
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Play("tap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 3");
    buy();
    EXPECT_TRUE(season->HasTicket());
    EXPECT_FALSE(game.View<SeasonPassMainView>());
}

TEST_F(SeasonPassTest, AClockWithoutAGiftIsNone) {
    feature->feature.End();
    game.Schedule({Listed("odd", 10, {{"rewardItems", Json::Array{}}, {"timeLimitedRewardSeconds", 60}})});
    feature->feature.EndOrBegin();
    const Fiber visit(feature->screens.Visit(feature->needs.views));
    auto& view = game.Await<SeasonPassMainView>();
    game.Seconds(5);
    EXPECT_TRUE(view.scrollList->Column(2));
    EXPECT_EQ(season->SecondsLeft(Side::Free), 0);
}

TEST_F(SeasonPassTest, WhoseGiftWaitsAfterAllHasMissedNothing) {
    game.Schedule({Listed("s1", 10, {{"timeLimitedRewardSeconds", 3600}})});
    const Fiber visit(feature->screens.Visit(feature->needs.views));
    auto& view = game.Await<SeasonPassMainView>();
    game.Seconds(5);
    ASSERT_GT(season->SecondsLeft(Side::Free), 0);
    game.Schedule({Listed("s1")});
    game.Seconds(3);
    EXPECT_FALSE(view.bubble->IsOpen()) << view.bubble->GetObject().FindBelow<ui::UILabel>()->text;
}

TEST_F(SeasonPassTest, AnAnimalComesToItsCardAsSoonAsItCanBeShown) {
    game.Schedule({Listed("s1", 10, aFox)});
    const Fiber visit(feature->screens.Visit(feature->needs.views));
    auto& list = *game.Await<SeasonPassMainView>().scrollList;
    game.Seconds(5);
    const auto isPicture = [&] {
        auto* animal = list.Card(Side::Free, 2)->Find<SeasonPassCardGameItemGraphicVisual>();
        return animal->GetObject().Get<ui::UISprite>()->IsEnabled();
    };
    EXPECT_TRUE(isPicture());
    KnowFox();
    feature->needs.prizes.Came.Raise();
    EXPECT_FALSE(isPicture());
}

TEST_F(SeasonPassTest, WhoIsOfferedTheTicketHearsOfItsAnimalAsSoonAsThatCanBeShown) {
    auto withFox = Listed("s1");
    withFox.Meta["rewardPromotion"] = Json::Object{{"promotedRewardIdentifier", "Fox"}};
    game.Schedule({withFox});
    const Fiber offer(feature->screens.OfferTicket(feature->needs.views));
    const Handle<ui::UILabel> words = game.Await<SeasonPassBuyPassView>().specialRewards;
    EXPECT_EQ(words->text, "Amazing Rewards!");
    KnowFox();
    feature->needs.prizes.Came.Raise();
    EXPECT_EQ(words->text, "A new pet!");
}

TEST_F(SeasonPassTest, ATicketThatBringsNoLivesFillsNone) {
    auto& lives = game.Get<LivesManager>();
    lives.ConsumeOneLife(std::nullopt);
    const int before = lives.GetLivesCount();
    game.Configure(R"({"SeasonPassConfig": {"Enabled": true}})");
    GiveTicket();
    EXPECT_EQ(lives.GetLivesCount(), before);
}

TEST(SeasonMergeTest, ASeasonThatOnePhoneHasDoneWithComesBackInItsPlace) {
    const auto seasons = [](std::initializer_list<int> days) {
        SeasonPassTypeCustomData all;
        for (int day : days) all.Seasons.push_back({.Id = std::to_string(day), .Data = {.FirstDay = day}});
        return all;
    };
    auto here = seasons({60, 90});
    const auto last = seasons({30, 60});
    here.MergeFromOther(last, &last);
    EXPECT_EQ(here.Seasons.front().Id + here.Seasons.back().Id, "3090");
}

// One game plays both phones: what is saved on one lies aside while the other is played.
class TwoPhonesTest : public SeasonPassTest {
protected:
    TwoPhonesTest() {
        game.Frames(1);
        aside = game.storage.texts;
    }
    void Take(int phone) {
        if (std::exchange(playing, phone) == phone) return;
        game.Frames(1);
        auto other = std::exchange(aside, game.storage.texts);
        game.Kill(std::move(other));
        Begin();
    }
    void Kill() {
        game.Kill();
        Begin();
    }
    void Meet(int phone, bool isSlow = false) {
        Take(phone);
        auto& settings = game.Get<persistence::UserSettings>();
        const auto known = settings.CloudCopy();
        if (account) settings.MergeFromCloud(*account, known ? &*known : nullptr);
        if (!isSlow) settings.SettingsSynced.Raise();
        account.emplace();
        settings.UserSettingsToHashTable(account->Private, account->Public);
        settings.SetCloudCopy(account);
        if (isSlow) settings.SettingsSynced.Raise();
        game.Frames(1);
    }
    // The ticket and five points. Whatever he has paid by the time the game is killed finds him when it starts again.
    void BuyAndKill(int frames) {
        auto ticket = std::make_shared<IAPPurchase>();
        ticket->IAPIdentifier = "more";
        for (auto [item, amount] :
             {std::pair(InventoryItem::SeasonPassPoints, 5), {InventoryItem::SeasonPassTicket, 1}})
            ticket->Rewards.push_back({item, item, amount});
        Fiber purchase(
            [ticket, &shop = game.Get<Shop>()](this auto) -> Routine<> { co_await shop.Purchase(ticket, "Test"); }());
        game.Frames(frames);
        purchase.Terminate();
        Kill();
        game.Seconds(5);
    }

    int playing = 0;
    std::map<std::string, std::string> aside;
    std::optional<persistence::CloudUserSettings> account;
    std::set<std::string> orders;  // that he has paid
    On told{engine::Plugin::Find("Billing")->Told, [this](const std::string& what, const Json& data) {
                if (what == "purchasePending") orders.insert(data["transactionId"].Text());
            }};
};

TEST_F(TwoPhonesTest, AGiftWithAClockKeepsItOnBoth) {
    for (bool isSlower : {false, true}) {
        feature->feature.End();
        for (int phone : {0, 1, 0}) Meet(phone);
        const std::string id = fmt::format("clock{}", isSlower);
        auto timed = Listed(id, 10, {{"timeLimitedRewardSeconds", 3600}});
        Json::Array stages = timed.Meta["rewards"].Items();
        stages[2]["freeRewards"]["timeLimitedRewardSeconds"] = 7200;
        timed.Meta["rewards"] = std::move(stages);
        game.Schedule({timed});
        feature->feature.EndOrBegin();
        season->StartCountdowns();
        for (int phone : {0, 1}) Meet(phone);
        ASSERT_EQ(season->feature.Id(), id);
        // On one phone he is in time; the other one does not know that, and its clock runs out.
        Take(0);
        season->AddPoints(10);
        Take(1);
        if (isSlower) {
            game.Away(2 * 3600);
            Begin();
            season->SettleCountdowns();
        }
        for (int phone : {1, 0, 1}) Meet(phone);
        for (int phone : {0, 1}) {
            Take(phone);
            EXPECT_FALSE(season->GiftOf(Side::Free, 2).empty()) << isSlower << phone;
            EXPECT_FALSE(Contains(season->Data()->SeasonPassExpiredTimeLimitedCardDatas, true,
                                  &SeasonPassExpiredTimeLimitedCardData::IsAnimationPending))
                << "he isn't told that he has missed it";
            EXPECT_EQ(season->SecondsLeft(Side::Free), 0) << "the next one's begins when he sees it";
            season->SettleCountdowns();
            EXPECT_FALSE(season->GiftOf(Side::Free, 3).empty()) << isSlower << phone;
        }
    }
}

// He signs in only then.
TEST_F(TwoPhonesTest, WhoHasPaidForATicketWithStagesOnEachPhoneHasBoth) {
    for (int phone : {0, 1}) {
        Take(phone);
        season->AddPoints(phone + 1);
        BuyAndKill(150);
        ASSERT_TRUE(season->HasTicket());
        ASSERT_EQ(season->Points(), phone + 1 + 5);
    }
    for (int phone : {0, 1}) Meet(phone, true);
    EXPECT_TRUE(account->Private.Write().contains(R"("wt":1)")) << "he may never open this one again";
    for (int phone : {0, 1}) Meet(phone);
    for (int phone : {0, 1}) {
        Take(phone);
        EXPECT_EQ(season->Points(), 2 + 5 + 5) << phone;
        EXPECT_EQ(feature->feature.Always().WaitingTickets, 1) << phone;
    }
}

// It was paid between two seasons, and the next one has begun on the other phone before that hears of it.
TEST_F(TwoPhonesTest, WhatWaitsForTheNextSeasonFindsItWhereverThatHasBegun) {
    for (int phone : {0, 1, 0}) Meet(phone);
    feature->feature.End();
    season->ClaimLeftOver();
    game.Get<economy::GameItemsDistributor>().GiveItems(
        {{InventoryItem::SeasonPassPoints, InventoryItem::SeasonPassPoints, 40},
         {InventoryItem::SeasonPassTicket, "more", 1}},
        {});
    Meet(0);
    Take(1);
    feature->feature.End();
    game.Schedule({Listed("s2")});
    feature->feature.EndOrBegin();
    for (int phone : {1, 0, 1, 0}) {
        Meet(phone, true);  // each brings it before it hears that the other has
        feature->feature.EndOrBegin();
        EXPECT_TRUE(season->HasTicket()) << phone;
        EXPECT_EQ(season->Points(), 40) << phone;
        EXPECT_EQ(feature->feature.Always().WaitingTickets, 0) << phone;
    }
}

TEST_F(TwoPhonesTest, WhateverTheyDoAndWheneverTheyAreKilledEachStagePaysOnceAndNothingIsLost) {
    std::mt19937 random(7);
    const auto chance = [&](unsigned of) { return static_cast<int>(random() % of); };
    const auto waiting = [&]() -> auto& { return feature->feature.Always(); };
    std::set<std::string> opened;  // seasons, by a ticket
    for (int turn = 0; turn < 4; ++turn) {
        for (int phone : {0, 1, 0}) Meet(phone);
        const int coinsBefore = Coins();
        const std::string id = fmt::format("turn{}", turn);
        int points = waiting().WaitingPoints - 5 * static_cast<int>(orders.size());
        game.Schedule({Listed(id)});
        for (int step = 0; step < 25; ++step) {
            if (chance(3) == 0) Take(1 - playing);
            if (!season->IsOn()) feature->feature.EndOrBegin();
            game.Frames(1);
            const int what = chance(10);
            const bool isLost = chance(5) == 0;  // killed before the frame was over
            if (what < 4) season->AddPoints(what + 1);
            if (what < 4 && !isLost) points += what + 1;
            if (what >= 4 && what < 8) season->Claim(chance(2) ? Side::Free : Side::Premium, 1 + chance(10));
            if (what == 8) BuyAndKill(chance(150));
            if (what == 9) Meet(playing, chance(2));
            if (isLost) Kill();
        }
        for (int phone : {0, 1, 0, 1}) Meet(phone);
        ASSERT_TRUE(season->IsOn());
        EXPECT_EQ(season->Points() + waiting().WaitingPoints, points + 5 * std::ssize(orders)) << id;
        for (auto& one : waiting().Seasons)
            if (one.Data.SeasonPassPurchased) opened.insert(one.Id);
        EXPECT_EQ(opened.size() + static_cast<size_t>(waiting().WaitingTickets), orders.size()) << id;
        EXPECT_TRUE(season->HasTicket() || waiting().WaitingTickets == 0) << id;
        int coins = 0;
        for (int stage = 1; stage <= 10; ++stage)
            coins += stage * season->IsTaken(Side::Free, stage) + 100 * stage * season->IsTaken(Side::Premium, stage);
        for (int phone : {0, 1}) {
            Take(phone);
            ASSERT_EQ(Coins(), coinsBefore + coins) << id;
        }
        feature->feature.End();
        season->ClaimLeftOver();
    }
    EXPECT_FALSE(orders.empty());
}

}  // namespace features::season
