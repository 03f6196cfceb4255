#include "game/features/offers/endless-offer/EndlessOffer.h"

#include "engine/device/Phone.h"
#include "engine/device/Plugin.h"
#include "game/analytics/Analytics.h"
#include "game/backend/LiveContent.h"
#include "game/economy/Inventory.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/shop/store/Store.h"
#include "game/features/shop/store/TestPrices.h"
#include "game/foundation/LogTestTypes.h"
#include "game/ui/Label.h"
#include "game/views/SharedViews.h"

namespace features::offers {

TEST(EndlessOfferTest, AfterTheFirstGiftsOthersComeAgainAndAgain) {
    EndlessOfferMetaData path;
    const auto idAt = [&](int position) {
        auto* tier = path.TierAt(position);
        return tier ? tier->IapIdentifier : "none";
    };
    for (auto* id : {"D0", "D1", "D2"}) path.Tiers.push_back({.IapIdentifier = id});
    EXPECT_EQ(idAt(3), "none");
    for (auto* id : {"L0", "L1"}) path.LoopingTiers.push_back({.IapIdentifier = id});
    std::string all;
    for (int i = 0; i < 7; ++i) all += idAt(i) + " ";
    EXPECT_EQ(all, "D0 D1 D2 L0 L1 L0 L1 ");
}

TEST(EndlessOfferTest, WhatWasTakenStaysTakenAndWhatIsPaidLaterBringsItsOwnGoods) {
    TestGame game;
    const auto begin = [&] {
        game.Get<EndlessOfferSystemBuilder>();
        game.Configure(R"({"EndlessOffer": {"Enabled": true, "GlobalCooldown": 0},
                           "IAPConfig": {"InAppProducts": [{"Identifier": "offer099", "Price": 0.99}]}})");
        game.Get<store::StoreSystem>();
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(20);
        game.Schedule({{.Id = "path", .Type = "endless-offer", .Meta = Json::Parse(R"({"loopingTiers": [
            {"reward": [{"Type": "BoosterRocket", "Amount": 1}]},
            {"iapIdentifier": "offer099", "reward": [{"Type": "BoosterBomb", "Amount": 3}]}]})")}});
        game.Seconds(3);
        game.ShowMap();
        game.Play("until EndlessOfferView\nwait 1");
    };
    const auto amounts = [&] {
        const auto& inventory = game.Get<InventoryService>();
        return std::pair(inventory.GetAmount("BoosterRocket"), inventory.GetAmount("BoosterBomb"));
    };
    begin();
    game.Play("tap front/buttonParent\nwait 0.1");
    game.Kill();
    EXPECT_EQ(amounts(), std::pair(1, 0));

    begin();
    engine::Plugin::Find("Billing")->Script("purchase", {.answer = "later"});
    game.Play("tap front/buttonParent\nwait 3");
    game.Get<EndlessOffer>().SetProgress(2);  // somebody has helped him on meanwhile
    game.Frames(1);
    game.Kill();
    begin();
    game.Play("tap front/buttonParent\nwait 60");
    EXPECT_EQ(amounts(), std::pair(2, 3));

    // What stands there follows the store.
    store::TellPrice(game.Get<store::Store>().products, "offer099", "$3");
    for (auto& tier : game.View<EndlessOfferView>()->tierWidgets)
        EXPECT_TRUE(tier->free->IsActive() || tier->price->text == "$3") << tier->price->text;

    // The path goes on before the eyes of who pays later: the same step can't be bought again.
    engine::Phone::Get().locale = "ja_JP";
    game.Play("tap step2/buttonParent\nwait 3");
    game.Await<views::BasicDialogView>().Button0Clicked();
    game.Seconds(70);
    EXPECT_EQ((*game.Get<analytics::Analytics>().Last("endlessOfferClaimed"))["Cost"].Int(), 99) << "cents, not yen";
    game.Play("tap step3/buttonParent\nwait 3");
    EXPECT_EQ(amounts(), std::pair(3, 6));
    EXPECT_EQ(game.Get<EndlessOffer>().Progress(), 5);
}

// The only offer there is, with these steps, and open.
static void OpenPath(TestGame& game, const char* steps) {
    game.Get<EndlessOfferSystemBuilder>();
    game.Configure(R"({"EndlessOffer": {"Enabled": true, "GlobalCooldown": 0}})");
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(20);
    game.Schedule({{.Id = "path", .Type = "endless-offer", .Meta = Json::Parse(steps)}});
    game.Seconds(3);
    game.ShowMap();
    game.Play("until EndlessOfferView\nwait 1");
}

TEST(EndlessOfferTest, WhatIsFreeCanBeTakenAlsoWhileTheStoreIsOutOfReach) {
    TestGame game;
    engine::Plugin::Find("Billing")->Script("connect", {.delay = 10'000});
    game.Configure(R"({"IAPConfig": {"InAppProducts": [{"Identifier": "offer099", "Price": 0.99}]}})");
    game.Get<store::StoreSystem>();
    OpenPath(game, R"({"defaultTiers": [{"reward": [{"Type": "BoosterRocket", "Amount": 1}]}],
        "loopingTiers": [{"iapIdentifier": "offer099", "reward": [{"Type": "BoosterBomb", "Amount": 1}]}]})");
    EXPECT_EQ(game.View<EndlessOfferView>()->tierWidgets[1]->price->text, "Purchase");
    game.Play("tap front/buttonParent\nwait 1");
    EXPECT_EQ(game.Get<InventoryService>().GetAmount("BoosterRocket"), 1);
}

TEST(EndlessOfferTest, WhatHeHasPaidForIsShownToHimBeforeThePathGoesOn) {
    TestGame game;
    game.Configure(R"({"IAPConfig": {"InAppProducts": [{"Identifier": "offer099", "Price": 0.99}]}})");
    game.Get<store::StoreSystem>();
    OpenPath(game, R"({"loopingTiers": [{"iapIdentifier": "offer099", "reward": [{"Type": "Coin", "Amount": 100}]}]})");
    game.Play(
        "tap front/buttonParent\nuntil BasicRewardView\ntap BasicRewardView(Clone)/touch\nwait 5\n"
        "tap step2/buttonParent\nuntil BasicRewardView");
}

TEST(EndlessOfferTest, APathThatEndsClosesAfterItsLastStep) {
    TestGame game;
    OpenPath(game, R"({"defaultTiers": [{"reward": [{"Type": "BoosterRocket", "Amount": 1}]},
                                        {"reward": [{"Type": "BoosterBomb", "Amount": 1}]}]})");
    game.Play("tap front/buttonParent\nwait 5");
    EXPECT_TRUE(game.View<EndlessOfferView>());
    game.Play("tap step2/buttonParent\nwait 6");
    EXPECT_FALSE(game.View<EndlessOfferView>());
}

TEST(EndlessOfferTest, WhatTheServiceTakesAwayWhileHeLooksIsNotGiven) {
    TestGame game;
    const char* step = R"({"reward": [{"Type": "BoosterRocket", "Amount": 1}]})";
    OpenPath(game, fmt::format(R"({{"defaultTiers": [{0}, {0}, {0}]}})", step).c_str());
    game.Play("tap front/buttonParent\nwait 5");
    game.Schedule({{.Id = "path",
                    .Type = "endless-offer",
                    .Meta = Json::Parse(fmt::format(R"({{"defaultTiers": [{}]}})", step))}});
    if (const auto view = game.View<EndlessOfferView>()) view->Claimed.Raise();
    game.Seconds(5);
    EXPECT_EQ(game.Get<InventoryService>().GetAmount("BoosterRocket"), 1);
    EXPECT_FALSE(game.View<EndlessOfferView>());
}

TEST(EndlessOfferTest, WhoIsHelpedPastItsEndIsShownNoEmptyPath) {
    TestGame game;
    OpenPath(game, R"({"defaultTiers": [{"reward": [{"Type": "BoosterRocket", "Amount": 1}]}]})");
    game.Get<EndlessOffer>().SetProgress(3);
    EXPECT_TRUE(game.Get<EndlessOffer>().Shown().empty());
}

TEST(EndlessOfferTest, TheNextGiftIsForTheTakingOnceItIsInFront) {
    TestGame game;
    OpenPath(game, R"({"loopingTiers": [{"reward": [{"Type": "BoosterRocket", "Amount": 1}]}]})");
    game.Play("tap front/buttonParent");
    const auto& next = *game.View<EndlessOfferView>()->tierWidgets[1];
    for (int frame = 0; frame < 600 && !next.button->IsActive(); ++frame) game.Frames(1);
    game.View<EndlessOfferView>()->Claimed.Raise();
    game.Seconds(1);
    EXPECT_EQ(game.Get<EndlessOffer>().Progress(), 2);
}

TEST(EndlessOfferTest, OneThatTheServiceHasTakenBackEnds) {
    TestGame game;
    game.Get<EndlessOfferSystemBuilder>();
    game.Configure(R"({"EndlessOffer": {"Enabled": true}})");
    game.Schedule({{.Id = "path", .Type = "endless-offer", .Meta = Json::Parse(R"({"defaultTiers": [
        {"reward": [{"Type": "BoosterRocket", "Amount": 1}]}]})")}});
    game.Seconds(3);
    for (const size_t count : {1, 0}) {
        game.Get<EndlessOffer>().EndAndBegin();
        EXPECT_EQ(game.Get<EndlessOffer>().Shown().size(), count);
        game.Schedule({});
    }
}

TEST(EndlessOfferTest, AChestThatDoesNotExistIsNamedInTheLog) {
    TestGame game;
    game.Get<EndlessOfferSystemBuilder>();
    game.Configure(R"({"EndlessOffer": {"Enabled": true, "GlobalCooldown": 0}})");
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(20);
    game.Schedule({{.Id = "path", .Type = "endless-offer", .Meta = Json::Parse(R"({"defaultTiers": [
        {"rewardChest": 4, "reward": [{"Type": "BoosterRocket", "Amount": 1}]},
        {"rewardChest": 9, "reward": [{"Type": "BoosterBomb", "Amount": 1}]}]})")}});
    game.Seconds(3);
    const foundation::LogLines log;
    game.ShowMap();
    game.Play("until EndlessOfferView\nwait 1");
    EXPECT_TRUE(log.Text().contains("Cannot find chest entry for chest: 9")) << log.Text();
    EXPECT_FALSE(log.Text().contains("chest: 4")) << log.Text();
}

TEST(EndlessOfferTest, TheBubbleOverAChestHoldsAllThatIsInIt) {
    TestGame game;
    OpenPath(game, R"({"defaultTiers": [{"reward": [
        {"Type": "Coin", "Amount": 1}, {"Type": "BoosterRocket", "Amount": 1}, {"Type": "BoosterBomb", "Amount": 1},
        {"Type": "BoosterMagic", "Amount": 1}, {"Type": "BoosterCross", "Amount": 1}, {"Type": "UnlimitedLives", "Amount": 60}]}]})");
    game.Play("tap front/chest\nwait 1");
    const auto& bubble = *game.View<EndlessOfferView>()->tierWidgets.front()->inChest;
    const Vec2 edge = bubble.boxSprite->Size() / 2.f;
    const auto& items = bubble.rewardLayout->GetObject().Children();
    ASSERT_EQ(items.size(), 6u);
    for (auto& item : items) {
        EXPECT_LT(std::abs(item->transform.LocalPosition().x), edge.x);
        EXPECT_LT(std::abs(item->transform.LocalPosition().y), edge.y);
    }
}

TEST(EndlessOfferTest, SwitchedOffItFetchesNothing) {
    TestGame game;
    const auto& feature = game.Get<EndlessOfferSystemBuilder>();
    game.Schedule({{.Id = "path", .Type = "endless-offer", .Meta = Json::Parse(R"({"defaultTiers": [
        {"reward": [{"Type": "BoosterRocket", "Amount": 1}]}]})")}});
    for (const bool isOn : {false, true}) {
        game.Configure(fmt::format(R"({{"EndlessOffer": {{"Enabled": {}}}}})", isOn));
        game.Seconds(5);
        EXPECT_EQ(feature.assets.AreAssetsReady(), isOn);
    }
}

}  // namespace features::offers
