#include "game/features/shop/web-shop/WebShop.h"

#include "engine/device/Phone.h"
#include "engine/scene/Scene.h"
#include "game/analytics/Analytics.h"
#include "game/backend/BackendTestTypes.h"
#include "game/economy/Inventory.h"
#include "game/economy/RewardGrid.h"
#include "game/economy/VisualInventory.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/shop/quick-shop/QuickShop.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/home/HomeScreen.h"
#include "game/levelplay/LeaveViews.h"
#include "game/levelplay/LevelFlows.h"
#include "game/levelplay/MainLevels.h"
#include "game/levelplay/PlayLevel.h"
#include "game/levelplay/StartView.h"

namespace features::web_shop {

class WebShopTest : public testing::Test {
protected:
    WebShopTest() {
        game.backend.answers[backend::WebshopGetProducts.path] = [this](const Json&) { return Json::Parse(sold); };
        game.backend.answers[backend::WebshopRedeemProducts.path] = [this](const Json&) {
            if (isRedeemed) sold = "{}";
            return Json::Parse(R"({"redeemedCount": 1})");
        };
        Begin();
    }
    void Begin() {
        game.Configure(fmt::format(R"({{"Webshop": {{"Products": [
            {{"Id": "{}", "Rewards": [{{"id": "Inventory|Coin", "amount": {}}}]}},
            {{"Id": "any", "Rewards": [{{"id": "Inventory|BoosterSlot1Wildcard", "amount": 1}}]}},
            {{"Id": "odd", "Rewards": [{{"id": "Inventory|Sock", "amount": 1}}]}},
            {{"Id": "plain", "Rewards": [{{"id": "Coin", "amount": 5}}]}},
            {{"Id": "none", "Rewards": [{{"id": "Inventory|Coin"}}]}},
            {{"Id": "nameless", "Rewards": [{{"amount": 5}}]}},
            {{"Id": "empty", "Rewards": []}}]}}}})",
                                   offered, offered == "coins" ? 500 : 20));
        game.Get<WebShop>();
        game.Seconds(1);
        game.ShowMap();
        game.Seconds(3);
    }
    int Coins() { return game.Get<InventoryService>().Coins(); }
    // He comes back from the browser, where he has bought some more.
    void ReturnAndBeBusy(bool& isBusy) {
        sold = R"({"products": [{"transactionId": "t8", "productId": "coins"}]})";
        game.Get<composition::ApplicationLifeCycleEvents>().ApplicationWillEnterForeground.Raise();
        game.Seconds(5);
        EXPECT_EQ(Coins(), 500);
        isBusy = false;
        game.Seconds(1);
        EXPECT_EQ(Coins(), 1000);
    }

    std::string sold = R"({"products": [{"network": "web", "transactionId": "t1", "productId": "coins",
                                         "payment": {"price": 499}}]})";
    std::string offered = "coins";
    bool isRedeemed = true;
    TestGame game;
};

TEST_F(WebShopTest, WhatWasBoughtOnTheWebIsThereOnce) {
    EXPECT_EQ(Coins(), 500);
    EXPECT_TRUE(game.Get<store::Store>().user->IsPayingUser);
    EXPECT_EQ(sold, "{}");
    const Json& told = *game.Get<analytics::Analytics>().Last("unvalidatedTransaction");
    EXPECT_EQ(told["Price"].Int(), 499);
    EXPECT_EQ(told["LocalPrice"].Number(-1), 0) << "nobody knows it";
}

TEST_F(WebShopTest, OfAnyBoosterHeIsShownTheOneThatHeGets) {
    sold = R"({"products": [{"transactionId": "t6", "productId": "any"}]})";
    game.Kill();
    Begin();
    EXPECT_EQ(game.Get<InventoryService>().GetAmount("BoosterRocket"), 1);
    const auto* shown = engine::Scene::FindFirst<RewardGrid>();
    ASSERT_TRUE(shown);
    EXPECT_EQ(shown->GetSlotItems().at(0).Item.ItemId, "BoosterRocket");
}

TEST_F(WebShopTest, WithoutANetworkNobodyAsksAgainAndAgain) {
    auto& line = engine::Phone::Get().reachability;
    line = 0;
    game.backend.answers.erase(backend::WebshopGetProducts.path);
    game.backend.asked.clear();
    const auto returnAndCount = [&] {
        game.Get<composition::ApplicationLifeCycleEvents>().ApplicationWillEnterForeground.Raise();
        game.Seconds(5);
        return std::ranges::count(game.backend.asked, std::string(backend::WebshopGetProducts.path),
                                  &backend::CloudRequest::endpoint);
    };
    EXPECT_EQ(returnAndCount(), 1);
    EXPECT_EQ(returnAndCount(), 1);
    line = 2;
    EXPECT_EQ(returnAndCount(), 4);
}

// He has looked up his number in the settings, and comes back from the browser to them.
TEST_F(WebShopTest, WhoHasSomethingOpenOnTheMapGetsItOnceThatIsClosed) {
    bool isOpen = true;
    game.Get<FlowStack>().Push(FlowOf("SettingsFlow", [open = &isOpen](this auto) -> Routine<> {
        while (*open) co_await Frame{};
    }));
    ReturnAndBeBusy(isOpen);
}

TEST_F(WebShopTest, WhoIsInTheMiddleOfTheStoryGetsItAfterwards) {
    bool isTold = true;
    game.ShowMap().IsStoryInProgress = [&isTold] { return isTold; };
    ReturnAndBeBusy(isTold);
}

// He has gone to the browser since nothing else would let him go on.
TEST_F(WebShopTest, WhoIsOutOfMovesGetsItThereAndHearsOfAllElseOnTheMap) {
    game.Get<quick_shop::QuickShop>();
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(4);
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Await<levelplay::LevelStartView>().PlayButtonClicked.Raise();
    game.Await<levelplay::GameView>();
    game.Seconds(3);
    game.Play("lose");
    auto& question = game.Await<levelplay::OutOfMovesView>();
    game.Seconds(1);
    sold = R"({"products": [{"transactionId": "t9", "productId": "odd"},
                            {"transactionId": "t8", "productId": "coins"}]})";
    isRedeemed = false;
    game.Get<composition::ApplicationLifeCycleEvents>().ApplicationWillEnterForeground.Raise();
    game.Play(
        "until BasicDialogView\nwait 1\ntap BasicDialogView(Clone)/panel/first\n"
        "tap BasicRewardView(Clone)/touch\nwait 4");
    EXPECT_EQ(game.Get<VisualInventory>().GetVisualAmount(InventoryItem::Coin), 1000);
    EXPECT_FALSE(question.IsClosing());
    const auto isToldOfTheOdd = [] {
        return engine::Scene::Find("WebShopClaimIncompatibleProductView(Clone)") != nullptr;
    };
    EXPECT_FALSE(isToldOfTheOdd());
    question.CloseClicked.Raise();
    game.Await<levelplay::LevelStartView>().DismissButtonClicked.Raise();
    game.Seconds(5);
    EXPECT_TRUE(isToldOfTheOdd());
    EXPECT_EQ(Coins(), 1000);
}

TEST_F(WebShopTest, AServiceThatForgetsPaysNoSecondTime) {
    isRedeemed = false;
    sold = R"({"products": [{"network": "web", "transactionId": "t2", "productId": "coins"}]})";
    for (int start = 0; start < 3; ++start) {
        game.Kill();
        Begin();
        EXPECT_EQ(Coins(), 1000);
    }
}

// The service gives it to the phone that claims it, and repeats an answer that got lost.
TEST_F(WebShopTest, OfTwoPhonesTheOneThatWasToldHasIt) {
    const auto answer = [&](const char* told) {
        sold = R"({"products": [{"network": "web", "transactionId": "t4", "productId": "coins"}]})";
        game.backend.answers[backend::WebshopRedeemProducts.path] = [this, told](const Json&) {
            sold = "{}";
            return Json::Parse(told);
        };
        game.Kill();
        Begin();
        return Coins();
    };
    EXPECT_EQ(answer(R"({"redeemedCount": 0})"), 500) << "the other one was first";
    EXPECT_EQ(answer(R"({"returnCode": -10000})"), 500) << "nobody knows yet whose it is";
    game.backend.answers[backend::WebshopRedeemProducts.path] = [](const Json&) {
        return Json::Parse(R"({"redeemedCount": 1})");
    };
    for (int start = 0; start < 2; ++start) {
        game.Kill();
        Begin();
        EXPECT_EQ(Coins(), 1000) << "the service no longer lists it, and he has it once";
    }
}

TEST_F(WebShopTest, WithAFullDiskItStaysWithTheService) {
    sold = R"({"products": [{"network": "web", "transactionId": "t5", "productId": "coins"}]})";
    for (const auto trouble : {StorageTrouble::Unsaved, StorageTrouble::None}) {
        game.storage.trouble = trouble;
        game.Kill();
        Begin();
        EXPECT_EQ(Coins(), trouble == StorageTrouble::None ? 1000 : 500);
    }
}

TEST_F(WebShopTest, WhatTheGameCantGiveWaits) {
    for (auto [product, reason] : {std::pair{"odd", "Unsupported game items: Sock"},
                                   {"plain", "Unsupported game items: Coin"},
                                   {"none", "Unsupported game items: Coin"},
                                   {"nameless", "Unsupported game items: "},
                                   {"empty", ""}}) {  // a newer game would not have more in it
        sold = fmt::format(R"({{"products": [{{"transactionId": "t3", "productId": "{}"}}]}})", product);
        game.Kill();
        Begin();
        const Json* told = game.Get<analytics::Analytics>().Last("webShopInvalidProductEvent");
        EXPECT_EQ(told ? (*told)["Info"].Text() : "", reason);
        EXPECT_EQ(engine::Scene::Find("WebShopClaimIncompatibleProductView(Clone)") != nullptr, told != nullptr)
            << product;
        EXPECT_NE(sold, "{}");
    }
}

// Nobody knows whose the first one is, and meanwhile it is no longer for sale.
TEST_F(WebShopTest, AClaimWithoutAnAnswerHoldsUpNoOther) {
    const auto answer = [&](bool isTroubled) {
        game.backend.answers[backend::WebshopRedeemProducts.path] = [this, isTroubled](const Json& wanted) {
            const bool isFirst = wanted["products"].Items().at(0)["transactionId"].Text() == "t6";
            if (isFirst && isTroubled) return Json::Parse(R"({"returnCode": -1})");
            sold = "{}";
            return Json::Parse(R"({"redeemedCount": 1})");
        };
        game.Kill();
        Begin();
        return Coins();
    };
    sold = R"({"products": [{"transactionId": "t6", "productId": "coins"}]})";
    EXPECT_EQ(answer(true), 500);
    offered = "few";
    sold = R"({"products": [{"transactionId": "t7", "productId": "few"}]})";
    EXPECT_EQ(answer(true), 520);
    EXPECT_EQ(answer(false), 1020) << "with what it held when he paid for it";
    EXPECT_EQ(answer(false), 1020);
}

}  // namespace features::web_shop
