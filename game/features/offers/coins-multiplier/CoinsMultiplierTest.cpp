#include "game/features/offers/coins-multiplier/CoinsMultiplier.h"

#include "engine/device/Plugin.h"
#include "engine/device/WebTrouble.h"
#include "engine/scene/Scene.h"
#include "game/backend/LiveContent.h"
#include "game/economy/Inventory.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/FullScreenManager.h"
#include "game/persistence/UserSettings.h"
#include "game/ui/Label.h"
#include "game/views/SharedViews.h"

namespace features::coins_multiplier {

class CoinsMultiplierTest : public testing::Test {
protected:
    void Begin(const std::string& skin = "") {
        game.Configure(R"({"ShopCoinsMultiplierConfig": {"Enabled": true, "Level Requirement": 2}})");
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(2);
        game.Get<content::RequiredDownloadsSystem>();
        game.Get<ShopCoinsMultiplier>();
        Schedule(skin);
        game.Seconds(1);  // its pictures arrive
        game.ShowMap();
    }
    void Schedule(const std::string& skin) {
        game.Schedule({{.Id = "more",
                        .Type = "shop-coins-multiplier",
                        .EndAt = end,
                        .Meta = Json::Parse(fmt::format(R"({{"multiplier": {}, "skin": "{}"}})", multiplier, skin)),
                        .MetaVersion = 1}});
    }
    bool HasBarrow() {
        return game.Await<ShopCoinsMultiplierEventStartedView>().GetObject().FindChild("event/coins") != nullptr;
    }
    int Multiplier() { return game.Get<ShopCoinsMultiplier>().Multiplier(); }
    int Coins() { return game.Get<InventoryService>().Coins(); }

    TestGame game;
    int64_t end = game.Now() + 7200;
    int multiplier = 3;
};

TEST_F(CoinsMultiplierTest, CoinsForMoneyComeThreefoldOnce) {
    Begin();
    game.Await<ShopCoinsMultiplierEventStartedView>().UsePressed.Raise();
    game.Await<shop::ShopView>().CloseClicked.Raise();
    game.Seconds(2);
    game.Away(60);
    Begin();
    game.Seconds(3);
    EXPECT_EQ(Multiplier(), 3);
    EXPECT_FALSE(game.View<ShopCoinsMultiplierEventStartedView>()) << "he knows";

    game.Get<shop::ShopScreen>().Push(0);
    game.Await<shop::ShopView>().BuyClicked.Raise("coins1");
    game.Play("tap BasicRewardView(Clone)/touch\nwait 4");
    EXPECT_EQ(Coins(), 3000);
    EXPECT_EQ(game.Get<VisualInventory>().GetVisualAmount(InventoryItem::Coin), 3000);
    EXPECT_EQ(Multiplier(), 1);
    EXPECT_FALSE(game.View<shop::ShopView>());
}

TEST_F(CoinsMultiplierTest, WhoPaysLaterHasHadTheCoinsThreefoldOnceTheyCome) {
    Begin();
    game.Await<ShopCoinsMultiplierEventStartedView>().CloseClicked();
    game.Seconds(1);
    const auto payLater = [this] {
        engine::Plugin::Find("Billing")->Script("purchase", {.answer = "later"});
        game.Get<shop::ShopScreen>().Push(0);
        auto& view = game.Await<shop::ShopView>();
        view.BuyClicked.Raise("coins1");
        game.Await<views::BasicDialogView>().Button0Clicked();  // "Nearly yours"
        game.Seconds(1);
        view.CloseClicked.Raise();
        game.Seconds(1);
    };
    {
        // As many as usual, since he has chosen them before all this.
        auto usual = std::make_shared<economy::IAPPurchase>();
        usual->IAPIdentifier = "coins1";
        usual->Rewards = {{"Inventory", "Coin", 1000}};
        engine::Plugin::Find("Billing")->Script("purchase", {.answer = "later"});
        const Fiber early([usual, &shop = game.Get<economy::Shop>()](this auto) -> Routine<> {
            co_await shop.Purchase(usual, "Shop");
        }());
        game.Await<views::BasicDialogView>().Button0Clicked();
        game.Seconds(70);
    }
    EXPECT_EQ(Coins(), 1000);
    EXPECT_EQ(Multiplier(), 3);
    game.Play("calm");
    for (int i = 0; i < 2; ++i) payLater();
    game.Seconds(70);
    EXPECT_EQ(Coins(), 7000) << "as it was promised";
    EXPECT_EQ(Multiplier(), 1);
}

TEST_F(CoinsMultiplierTest, ItWaitsAlsoIfALaterLevelIsAskedForOnceItIsOn) {
    game.Configure(R"({"ShopCoinsMultiplierConfig": {"Enabled": true}})");
    game.Get<ShopCoinsMultiplier>();
    Schedule("");
    game.Get<ShopCoinsMultiplier>().event.Begin();
    game.Configure(R"({"ShopCoinsMultiplierConfig": {"Enabled": true, "Level Requirement": 50}})");
    game.ShowMap();
    game.Seconds(3);
    EXPECT_FALSE(game.View<ShopCoinsMultiplierEventStartedView>());
}

TEST_F(CoinsMultiplierTest, WhoBuysCoinsBeforeItIsAnnouncedIsBackAtTheMapForIt) {
    game.Configure(R"({"ShopCoinsMultiplierConfig": {"Enabled": true}})");
    game.Get<ShopCoinsMultiplier>();
    Schedule("");
    game.Get<ShopCoinsMultiplier>().event.Begin();
    game.Seconds(2);
    game.Get<shop::ShopScreen>().Push(0);
    game.Await<shop::ShopView>().BuyClicked.Raise("coins1");
    game.Play("tap BasicRewardView(Clone)/touch\nwait 4");
    EXPECT_EQ(Coins(), 1000);
    EXPECT_FALSE(game.View<shop::ShopView>());
    EXPECT_TRUE(game.Get<ShopCoinsMultiplier>().event.IsOn());
}

TEST_F(CoinsMultiplierTest, NothingIsAnnouncedWhereTheServiceGivesNoMoreThanUsual) {
    multiplier = 1;
    Begin();
    game.Seconds(3);
    EXPECT_FALSE(game.View<ShopCoinsMultiplierEventStartedView>());
}

TEST_F(CoinsMultiplierTest, ItIsAnnouncedToEachWhoPlaysOnThePhone) {
    for (const char* player : {"ann", "bob"}) {
        game.Get<persistence::UserSettings>().ReplaceByCloud({.UserId = player});
        game.Away(60);
        Begin();
        game.Await<ShopCoinsMultiplierEventStartedView>();
    }
}

TEST_F(CoinsMultiplierTest, WhoClosesTheAnnouncementIsNotLedToTheShop) {
    Begin();
    game.Await<ShopCoinsMultiplierEventStartedView>().CloseClicked();
    game.Seconds(3);
    EXPECT_EQ(Multiplier(), 3);
    EXPECT_FALSE(game.View<shop::ShopView>());
}

TEST_F(CoinsMultiplierTest, OnceHeHasBoughtOnHisOtherPhoneTheShopPromisesNoMoreThanItGives) {
    Begin();
    game.Await<ShopCoinsMultiplierEventStartedView>().UsePressed.Raise();
    auto& view = game.Await<shop::ShopView>();
    game.Seconds(2);
    const auto promisesMore = [&] {
        return std::ranges::any_of(view.GetObject().FindAllBelow<shop::PurchasableShopViewItem>(), [](auto* item) {
            return item->oldCoinAmountLabel && item->oldCoinAmountLabel->GetObject().IsActive();
        });
    };
    EXPECT_TRUE(promisesMore());
    auto* item = view.GetObject().FindBelow<shop::PurchasableShopViewItem>();
    EXPECT_EQ(item->GetObject().FindBelow<shop::CoinsMultiplierBadge>()->multiplierLabel->text, "x3");
    game.Get<ShopCoinsMultiplier>().event.End();
    game.Seconds(2);
    EXPECT_FALSE(promisesMore());
    view.GetObject().FindBelow<shop::CoinsMultiplierBadge>()->OnClicked();
    game.Seconds(2);
    EXPECT_FALSE(game.View<ShopCoinsMultiplierEventStartedView>()) << "there is nothing to announce";
}

TEST_F(CoinsMultiplierTest, ItEndsInTimeEvenIfTheShopIsOpenedInTheLastSecond) {
    game.Get<shop::ShopSystem>();
    end = game.Now() + 30;
    Begin();
    game.Await<ShopCoinsMultiplierEventStartedView>().UsePressed.Raise();
    game.Await<shop::ShopView>().CloseClicked.Raise();
    game.Seconds(2);
    EXPECT_EQ(Multiplier(), 3);
    const Handle<engine::Object> sign = engine::Scene::FindFirst<shop::CoinsMultiplierBadge>()->pivot;
    EXPECT_TRUE(sign->IsActive());
    game.Seconds(static_cast<float>(end + 1 - game.Now()));
    EXPECT_FALSE(sign->IsActive()) << "on the map";
    game.Get<shop::ShopScreen>().Push(0);
    game.Await<shop::ShopView>();
    EXPECT_EQ(Multiplier(), 1);
}

TEST_F(CoinsMultiplierTest, OnlyTheMapPromisesItOnTheCounterOfTheCoins) {
    struct Elsewhere : IFullScreenOwner {  // such as the fair, which has that counter, too
        Routine<> ScreenAcquired() override { co_return; }
        void ScreenLost() override {}
        void ScreenReady() override {}
    };
    Begin();
    game.Await<ShopCoinsMultiplierEventStartedView>().CloseClicked();
    const auto promises = [&] {
        auto& counter = Create<liveops::ButtonAreaButton>("ShopView/CoinButton").GetObject();
        game.Frames(1);
        return counter.FindBelow<shop::CoinsMultiplierBadge>()->pivot->IsActive();
    };
    EXPECT_TRUE(promises());
    game.Get<FullScreenManager>().PushInstantly(std::make_shared<Elsewhere>());
    EXPECT_FALSE(promises());
}

TEST_F(CoinsMultiplierTest, WhatHasNoEndShowsNoTime) {
    Begin();
    auto& view = game.Await<ShopCoinsMultiplierEventStartedView>();
    const auto& time = view.GetObject().FindBelow<shop::CoinsMultiplierBadge>()->timerText->GetObject();
    game.Seconds(1);
    EXPECT_TRUE(time.IsActiveInHierarchy());
    end = 0;
    Schedule("");
    game.Seconds(1);
    EXPECT_FALSE(time.IsActiveInHierarchy());
}

TEST_F(CoinsMultiplierTest, ItLooksAsTheServiceSays) {
    engine::WebOffline("*/ShopCoinsMultiplierHarvest*");
    Begin("ShopCoinsMultiplierHarvest");
    game.Seconds(3);
    EXPECT_FALSE(game.View<ShopCoinsMultiplierEventStartedView>()) << "it waits for its look";
    engine::WebOk();
    game.Away(60);
    Begin("ShopCoinsMultiplierHarvest");
    EXPECT_FALSE(HasBarrow());
}

TEST_F(CoinsMultiplierTest, ItTakesNoLookOfAnotherFeature) {
    Begin("PiggyBankAssets");
    EXPECT_TRUE(HasBarrow());
}

TEST_F(CoinsMultiplierTest, ItsLookIsThereBeforeItBeginsForThePlayer) {
    game.Get<content::RequiredDownloads>();
    game.Get<ShopCoinsMultiplier>();
    Schedule("ShopCoinsMultiplierHarvest");
    for (const int level : {3, 8}) {  // it asks for 5
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(level);
        const Fiber fetching(game.Get<composition::Prerequisites>().ResolveAllProviders());
        game.Seconds(1);
        const bool isThere =
            game.Get<content::ExistenceQuerier>().IsAssetBundleCached({"ShopCoinsMultiplierHarvest", {}});
        EXPECT_EQ(isThere, level == 8) << level;
    }
}

}  // namespace features::coins_multiplier
