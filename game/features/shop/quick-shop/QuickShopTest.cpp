#include "game/features/shop/quick-shop/QuickShop.h"

#include "engine/device/Plugin.h"
#include "engine/scene/Template.h"
#include "game/analytics/Analytics.h"
#include "game/economy/Inventory.h"
#include "game/economy/VisualInventory.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/ads/places/PendingGifts.h"
#include "game/features/shop/store/TestPrices.h"
#include "game/levelplay/LeaveViews.h"
#include "game/ui/Label.h"

namespace features::quick_shop {

class QuickShopTest : public testing::Test {
protected:
    QuickShopTest() {
        game.Configure(R"({"QuickShopConfig": {"QuickShopLocationConfigs": [
            {"Location": "OutOfMoves", "ShopItemIdentifier": "Nothing", "Enabled": false},
            {"Location": "OutOfMoves", "ShopItemIdentifier": "ShopItemQuickRefill", "Enabled": true}]},
          "ShopCatalogConfig": {"CatalogItems": [
            {"Identifier": "ShopItemContinue", "Purchase": {"_type_": "CoinPurchase", "CoinPrice": 90,
             "Rewards": [{"itemType": "Inventory", "itemId": "Continue", "amount": 1}]}},
            {"Identifier": "ShopItemQuickRefill", "Purchase": {"_type_": "FreePurchase",
             "Rewards": [{"itemType": "Inventory", "itemId": "Coin", "amount": 500}]}}]}})");
        game.Get<QuickShop>();
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(20);
        game.Seconds(1);
    }
    // The view as the level shows it.
    Handle<QuickShopWidget> Offered() {
        view = &Create<levelplay::OutOfMovesView>("LevelPlaying/OutOfMovesView");
        game.Get<views::IViewPresentation>().ShowView(*view);
        game.Seconds(0.5f);
        return view->GetObject().FindBelow<QuickShopWidget>();
    }
    Handle<levelplay::OutOfMovesView> view;
    static std::string TitleOf(const QuickShopWidget& widget) {
        return widget.GetObject().FindChild("title")->Get<ui::UILabel>()->text;
    }
    TestGame game;
};

TEST_F(QuickShopTest, WhoCannotPayForMovesBuysARefillAndPlaysOn) {
    std::optional<levelplay::KeepPlayingResult> result;
    On goesOn{game.Get<levelplay::LeaveLevelViews>().AdditionalReasonTriggered,
              [&](const levelplay::KeepPlayingResult& one) { result = one; }};
    auto widget = Offered();
    ASSERT_TRUE(widget);
    EXPECT_EQ(TitleOf(*widget), "Refill and play on");
    EXPECT_EQ(widget->buyButton->Title(), "FREE");
    widget->OnPurchaseButtonClicked.Raise();
    widget->OnPurchaseButtonClicked.Raise();
    game.Play("tap BasicRewardView(Clone)/touch\nwait 4");
    EXPECT_EQ(game.Get<InventoryService>().Coins(), 500);
    ASSERT_TRUE(result);
    EXPECT_TRUE(result->shouldContinue);
    EXPECT_GT(result->moves, 0);
    EXPECT_EQ((*game.Get<analytics::Analytics>().Last("quickShopBuyPurchased"))["Rewards"].Text(), "500xCoin");
}

TEST_F(QuickShopTest, WhoHasEnoughOrHasJustBegunIsNotBothered) {
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(0);
    EXPECT_FALSE(Offered());
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(20);
    game.Get<InventoryService>().Add(InventoryItem::Coin, 90, {});
    EXPECT_FALSE(Offered());
}

TEST_F(QuickShopTest, WhoGetsEnoughElsewhereNeedsNoRefill) {
    auto widget = Offered();
    ASSERT_TRUE(widget);
    for (const bool isNeeded : {true, false}) {
        game.Get<InventoryService>().Add(InventoryItem::Coin, 45, {});
        EXPECT_EQ(widget->GetObject().IsActive(), isNeeded);
    }
}

TEST_F(QuickShopTest, APriceInCoinsShowsACoinAndPromisesNoMoves) {
    game.Configure(R"({"QuickShopConfig": {"QuickShopLocationConfigs": [
            {"Location": "OutOfMoves", "ShopItemIdentifier": "Hour", "Enabled": true}]},
          "ShopCatalogConfig": {"CatalogItems": [{"Identifier": "Hour", "Purchase": {"_type_": "CoinPurchase",
             "CoinPrice": 40, "Rewards": [{"itemType": "Inventory", "itemId": "UnlimitedLives", "amount": 3600}]}},
            {"Identifier": "ShopItemContinue", "Purchase": {"_type_": "CoinPurchase", "CoinPrice": 90}}]}})");
    const auto widget = Offered();
    ASSERT_TRUE(widget);
    EXPECT_EQ(widget->buyButton->price, 40);
    EXPECT_EQ(TitleOf(*widget), "Refill");
}

TEST_F(QuickShopTest, AnyViewCanSellWhatTheSettingsNameForIt) {
    game.Configure(R"({"QuickShopConfig": {"QuickShopLocationConfigs": [
            {"Location": "Kitchen", "ShopItemIdentifier": "ShopItemQuickRefill", "Enabled": true},
            {"Location": "Cellar", "ShopItemIdentifier": "Penny", "Enabled": true}]},
          "ShopCatalogConfig": {"CatalogItems": [
            {"Identifier": "ShopItemQuickRefill", "Purchase": {"_type_": "FreePurchase",
             "Rewards": [{"itemType": "Inventory", "itemId": "Coin", "amount": 500}]}},
            {"Identifier": "Penny", "Purchase": {"_type_": "FreePurchase",
             "Rewards": [{"itemType": "Inventory", "itemId": "Coin", "amount": 1}]}}]}})");
    const auto look =
        engine::Template::At("OutOfMoves/OutOfMovesQuickShopWidget").Source("OutOfMoves/OutOfMovesQuickShopWidget");
    std::vector<std::unique_ptr<engine::Template>> looks;
    std::vector<QuickShopWidget*> widgets;  // at the same time
    const std::vector<std::pair<std::string, int>> places{{"Kitchen", 500}, {"Cellar", 1}};
    for (auto& [place, coins] : places) {
        auto& made = looks.emplace_back(engine::Template::Read(*look, place));
        made->Root().Get<QuickShopWidget>()->location = place;
        widgets.push_back(&made->Create<QuickShopWidget>());
    }
    for (size_t i = 0; i < places.size(); ++i) {
        const int before = game.Get<InventoryService>().Coins();
        widgets[i]->OnPurchaseButtonClicked.Raise();
        game.Play("tap BasicRewardView(Clone)/touch\nwait 4");
        EXPECT_EQ(game.Get<InventoryService>().Coins() - before, places[i].second);
        EXPECT_TRUE(widgets[i]->GetObject().IsActive()) << "only a refill is for who lacks coins";
        EXPECT_EQ((*game.Get<analytics::Analytics>().Last("quickShopBuyPurchased"))["Location"].Text(),
                  places[i].first);
    }
    EXPECT_EQ(game.Get<ads::PendingGifts>().MovesNow(), 0);
}

TEST_F(QuickShopTest, APriceInMoneyFollowsTheStore) {
    engine::Plugin::Find("Billing")->Script("fetchProducts", {.delay = 1000});
    game.Configure(R"({"IAPConfig": {"InAppProducts": [{"Identifier": "new", "FormattedPrice": "about $1"}]},
          "QuickShopConfig": {"QuickShopLocationConfigs": [
            {"Location": "OutOfMoves", "ShopItemIdentifier": "Refill", "Enabled": true}]},
          "ShopCatalogConfig": {"CatalogItems": [{"Identifier": "Refill", "Purchase": {"_type_": "IAPPurchase",
             "IAPIdentifier": "new", "Rewards": [{"itemType": "Inventory", "itemId": "Coin", "amount": 9}]}},
            {"Identifier": "ShopItemContinue", "Purchase": {"_type_": "CoinPurchase", "CoinPrice": 90}}]}})");
    auto& products = game.Get<store::Store>().products;
    const auto widget = Offered();
    ASSERT_TRUE(widget);
    EXPECT_EQ(widget->buyButton->Title(), "about $1");
    EXPECT_EQ(game.Get<Shop>().GetFormattedPrice(*game.Get<ShopCatalog>().GetCatalogItem("Refill")->Purchase), "-");
    TellPrice(products, "new", "$2");
    EXPECT_EQ(widget->buyButton->Title(), "$2");
}

// Else he would give up with a counter that says 0.
TEST_F(QuickShopTest, WhoseCoinsArePaidWhileHeIsOutOfMovesSeesThemThere) {
    engine::Plugin::Find("Billing")->Script("purchase", {.answer = "later"});
    game.Configure(R"({"QuickShopConfig": {"QuickShopLocationConfigs": [
            {"Location": "OutOfMoves", "ShopItemIdentifier": "Refill", "Enabled": true}]},
          "ShopCatalogConfig": {"CatalogItems": [{"Identifier": "Refill", "Purchase": {"_type_": "IAPPurchase",
             "IAPIdentifier": "refill", "Rewards": [{"itemType": "Inventory", "itemId": "Coin", "amount": 500}]}},
            {"Identifier": "ShopItemContinue", "Purchase": {"_type_": "CoinPurchase", "CoinPrice": 90}}]}})");
    const auto shown = [&] { return game.Get<VisualInventory>().GetVisualAmount(InventoryItem::Coin); };
    for (const bool isStillAsked : {true, false}) {
        const auto widget = Offered();
        ASSERT_TRUE(widget);
        widget->OnPurchaseButtonClicked.Raise();
        game.Play("until BasicDialogView\nwait 1\ntap BasicDialogView(Clone)/panel/first\ngone BasicDialogView");
        if (!isStillAsked) view->Close();
        game.Seconds(62);
        EXPECT_EQ(shown(), 0);
        if (!isStillAsked) Offered();  // he went on, and has lost again
        game.Play(
            "until BasicDialogView\nwait 1\ntap BasicDialogView(Clone)/panel/first\n"
            "tap BasicRewardView(Clone)/touch\nwait 4");
        EXPECT_EQ(shown(), 500);
        game.Get<InventoryService>().Consume(InventoryItem::Coin, 500, {});
        view->Close();
        game.Seconds(1);
    }
}

TEST_F(QuickShopTest, WhosePaymentTakesAMinutePlaysOnOnceItIsThrough) {
    engine::Plugin::Find("Billing")->Script("purchase", {.answer = "later"});
    game.Configure(
        R"({"IAPConfig": {"InAppProducts": [{"Identifier": "refill"}]}, "ShopCatalogConfig": {"CatalogItems": [
            {"Identifier": "ShopItemQuickRefill", "Purchase": {"_type_": "IAPPurchase",
             "IAPIdentifier": "refill", "Rewards": [{"itemType": "Inventory", "itemId": "Coin", "amount": 500}]}},
            {"Identifier": "ShopItemContinue", "Purchase": {"_type_": "CoinPurchase", "CoinPrice": 90}}]}})");
    std::vector<int> moves;
    On goesOn{game.Get<levelplay::LeaveLevelViews>().AdditionalReasonTriggered,
              [&](const levelplay::KeepPlayingResult& one) { moves.push_back(one.moves); }};
    for (const bool isClosedMeanwhile : {false, true}) {
        Offered()->OnPurchaseButtonClicked.Raise();
        game.Play("until BasicDialogView\nwait 1\ntap BasicDialogView(Clone)/panel/first\ngone BasicDialogView");
        EXPECT_TRUE(moves.empty());
        if (isClosedMeanwhile) {
            game.Kill();
            game.Get<QuickShop>();
        }
        game.Seconds(62);
        if (isClosedMeanwhile) break;
        game.Play(
            "until BasicDialogView\nwait 1\ntap BasicDialogView(Clone)/panel/first\n"
            "tap BasicRewardView(Clone)/touch\nwait 4");
        EXPECT_EQ(std::exchange(moves, {}), std::vector{game.Get<levelplay::MovesFromFails>().GetMovesToAdd()});
        game.Get<InventoryService>().Consume(InventoryItem::Coin, 500, {});
        game.Get<ads::PendingGifts>().Clear();  // he has used them
        view->Close();
        game.Seconds(1);
    }
    EXPECT_GT(game.Get<ads::PendingGifts>().MovesNow(), 0) << "they wait for his next attempt";
}

TEST_F(QuickShopTest, WhatCannotBeBoughtIsNotOffered) {
    for (const char* purchase : {"null", R"({"_type_": "CoinPurchase", "CoinPrice": 40})",
                                 R"({"_type_": "CoinPurchase", "CoinPrice": 40,
                                     "Rewards": [{"itemType": "Inventory", "itemId": "Unicorn", "amount": 1}]})"}) {
        game.Configure(fmt::format(R"({{"QuickShopConfig": {{"QuickShopLocationConfigs": [
                {{"Location": "OutOfMoves", "ShopItemIdentifier": "Unfinished", "Enabled": true}}]}},
              "ShopCatalogConfig": {{"CatalogItems": [{{"Identifier": "Unfinished", "Purchase": {}}},
                {{"Identifier": "ShopItemContinue", "Purchase": {{"_type_": "CoinPurchase", "CoinPrice": 90}}}}]}}}})",
                                   purchase));
        EXPECT_FALSE(Offered()) << purchase;
    }
}

}  // namespace features::quick_shop
