#include "game/features/shop/store/Store.h"

#include <gmock/gmock.h>

#include "engine/base/Durations.h"
#include "engine/device/Phone.h"
#include "engine/device/Plugin.h"
#include "game/accounts/Account.h"
#include "game/analytics/Analytics.h"
#include "game/backend/Accounts.h"
#include "game/backend/BackendTestTypes.h"
#include "game/economy/Inventory.h"
#include "game/economy/LivesViews.h"
#include "game/economy/VisualInventory.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/shop/store/PurchaseTracking.h"
#include "game/features/shop/store/StoreReports.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/foundation/Random.h"
#include "game/persistence/UserSettings.h"
#include "game/ui/Label.h"
#include "game/views/SharedViews.h"

namespace features::store {

class StoreTest : public testing::Test {
protected:
    StoreTest() { Begin(); }
    ~StoreTest() override { engine::Phone::Get().reachability.reset(); }

    void Begin() {
        game.Configure(R"({"IAPConfig": {"InAppProducts": [
            {"Identifier": "c1", "Title": "Coins", "Price": 0.99, "CurrencyCode": "EUR"},
            {"Identifier": "c2", "Price": 4.99}, {"Identifier": "c3", "Price": 9.99}]},
            "FTUE": {"firstSessionItemsEnabled": true, "firstSessionItems": [{"id": "Coin", "amount": 200}]},
            "Placements": {"MapIdle": {"Unskippable": [{"ID": "DeferredPurchasesPopup", "Enabled": true}]}}})");
        system = &game.Get<StoreSystem>();
    }
    static std::shared_ptr<IAPPurchase> Pack(int number) {  // 100 coins, 1000, 10'000
        auto pack = std::make_shared<IAPPurchase>();
        pack->IAPIdentifier = fmt::format("c{}", number);
        pack->Rewards = {{"Inventory", "Coin", static_cast<int>(std::pow(10, number + 1))}};
        return pack;
    }
    // Presses buy, and closes whatever is explained.
    Routine<> Buy(int number) { return Buy(Pack(number)); }
    Routine<> Buy(std::shared_ptr<IAPPurchase> pack) {
        result.reset();
        result = (co_await game.Get<Shop>().Purchase(std::move(pack), "Test")).Success;
    }
    void Answer(const char* outcome) { billing.Script("purchase", {.answer = Json(outcome)}); }
    static int64_t Payments() {
        return std::ranges::count_if(engine::Plugin::Record(), [](auto& call) { return call.contains("purchase("); });
    }
    int Coins() { return game.Get<InventoryService>().Coins(); }
    const Json* Told(const char* event) { return game.Get<analytics::Analytics>().Last(event); }
    void CloseDialog() {
        auto& dialog = game.Await<views::BasicDialogView>();
        game.Seconds(1);
        dialog.Button0Clicked();
        game.Seconds(1);
    }
    static Json Order(const std::string& product, int number) {
        const Json token = Json::Object{{"purchaseToken", fmt::format("t{}", number)}};
        const Json receipt = Json::Object{{"Payload", Json(Json::Object{{"json", token.Write()}}).Write()}};
        return Json::Object{
            {"transactionId", fmt::format("o{}", number)}, {"productId", product}, {"receipt", receipt.Write()}};
    }
    // The order, as the store brings it once it is paid.
    Json BuyAndPayLater() {
        Json order;
        On told{billing.Told, [&](const std::string& what, const Json& data) {
                    if (what == "purchaseDeferred") order = data;
                }};
        Answer("later");
        Fiber purchase(Buy(1));
        CloseDialog();
        return order;
    }

    TestGame game;
    engine::Plugin& billing = *engine::Plugin::Find("Billing");
    StoreSystem* system;
    std::optional<bool> result;
};

TEST_F(StoreTest, WhatIsPaidIsThereAndThePriceIsTheOneCharged) {
    EXPECT_EQ(game.Get<Shop>().GetFormattedPrice(*Pack(2)), "-");
    game.Seconds(1);
    const std::string shown = game.Get<Shop>().GetFormattedPrice(*Pack(2));
    Json order;
    On told{billing.Told, [&](auto& what, const Json& data) {
                if (what == "purchasePending") order = data;
            }};
    Fiber purchase(Buy(2));
    game.Seconds(5);
    EXPECT_EQ(result, true);
    EXPECT_EQ(order["price"].Text(), shown);
    EXPECT_EQ(Coins(), 1000);
    EXPECT_TRUE(system->store.user->IsPayingUser);
    EXPECT_EQ((*Told("purchaseSucceeded"))["Price"].Int(), 499);
    EXPECT_EQ((*Told("shopPurchaseCompleted"))["Reward"].Text(), "Coinx1000");
}

TEST_F(StoreTest, WhatIsPaidIsInHisAccountAtOnceSoThatNoOtherPhoneSellsItAgain) {
    game.backend.Answer(backend::UserSettingsGet, {});
    const Fiber purchase(Buy(1));
    game.Seconds(5);
    const auto& told = game.backend.asked.back();
    EXPECT_EQ(told.endpoint, backend::UserSettingsCreate.path);
    EXPECT_EQ(told.parameters["userSettings"]["privateSettings"]["in"]["it"]["Coin"].Int(), 100);
}

TEST_F(StoreTest, WhatIsPaidWhileHisProgressIsOnItsWayFollowsIt) {
    game.backend.Answer(backend::UserSettingsGet, {});
    game.backend.answers[backend::UserSettingsCreate.path] = [](const Json& parameters) { return parameters; };
    game.backend.secondsToAnswer = 4;
    game.Get<accounts::Account>().LoggedIn.Raise();
    game.Seconds(6);
    const Fiber purchase(Buy(1));
    game.Seconds(10);
    const auto& told = game.backend.asked.back();
    EXPECT_EQ(told.endpoint, backend::UserSettingsPatch.path);
    EXPECT_EQ(told.parameters["set"]["privateSettings.in.it.Coin"].Int(), 100);
}

TEST_F(StoreTest, ThePlayerHearsWhyNothingCame) {
    struct Case {
        const char* outcome;
        std::string reason;
    };
    for (auto& [outcome, reason] : {Case{"cancelled", ""},
                                    {"paymentDeclined", "payment was declined"},
                                    {"purchasingUnavailable", "can't be reached"},
                                    {"later", "as soon as the payment has gone through"}}) {
        Answer(outcome);
        Fiber purchase(Buy(1));
        game.Seconds(3);
        EXPECT_EQ(result.has_value(), reason.empty()) << outcome;
        if (!reason.empty()) {
            EXPECT_THAT(game.Await<views::BasicDialogView>().description->text, testing::HasSubstr(reason));
            CloseDialog();
        }
        EXPECT_EQ(result, false) << outcome;
        EXPECT_EQ(Coins(), 0) << outcome;
    }
    game.Seconds(62);  // he has paid by now
    EXPECT_EQ(Coins(), 100);
    EXPECT_TRUE((*Told("shopPurchaseCompleted"))["DeferredPurchase"].Bool());
    game.ShowMap();  // where he is told
    CloseDialog();
    game.Seconds(5);
    EXPECT_TRUE(system->store.records.Completed().empty());
}

TEST_F(StoreTest, WhosePaymentIsRefusedLaterIsToldOnceAndMayBuyItAnew) {
    const auto offer = [] {
        auto pack = Pack(2);
        pack->isSoldOnce = true;
        return pack;
    };
    for (const bool wasClosed : {false, true}) {
        Answer("refused");
        Fiber purchase(Buy(offer()));
        CloseDialog();  // "Nearly yours"
        if (wasClosed) {
            purchase.Terminate();
            game.Kill();
            Begin();
        }
        game.ShowMap();
        game.Seconds(50);
        EXPECT_FALSE(game.View<views::BasicDialogView>());
        EXPECT_THAT(game.Await<views::BasicDialogView>().description->text, testing::HasSubstr("declined"));
        CloseDialog();
        game.Seconds(10);
        EXPECT_FALSE(game.View<views::BasicDialogView>());
        const int before = Coins();
        Answer("paid");
        purchase.Start(Buy(offer()));
        game.Seconds(5);
        EXPECT_EQ(Coins(), before + 1000);
    }
}

TEST_F(StoreTest, WhoStaysOnTheMapIsToldThereOnceItIsPaid) {
    BuyAndPayLater();
    game.ShowMap();
    game.Seconds(50);
    EXPECT_EQ(Coins(), 0);
    game.Await<views::BasicDialogView>();
    EXPECT_EQ(Coins(), 100);
    EXPECT_EQ(game.Get<VisualInventory>().GetVisualAmount("Coin"), 0) << "they have yet to fly to their counter";
    CloseDialog();
}

TEST_F(StoreTest, WhatWasPaidElsewhereIsOnNoCounterBeforeHeIsToldOfIt) {
    auto& counters = game.Get<VisualInventory>();
    auto& lives = game.Get<LivesViewsSystem>().unlimited;
    auto pack = Pack(1);
    pack->Rewards.push_back({"Inventory", "UnlimitedLives", 3600});
    Answer("later");
    Fiber purchase(Buy(pack));
    CloseDialog();
    game.Seconds(65);
    ASSERT_EQ(Coins(), 100);
    const auto seen = [&] { return fmt::format("{} {}", counters.GetVisualAmount("Coin"), lives.Are()); };
    EXPECT_EQ(seen(), "0 false");
    game.ShowMap();
    game.Await<views::BasicDialogView>();
    EXPECT_EQ(seen(), "0 false");
    CloseDialog();
    game.Play("wait 2\ntap BasicRewardView(Clone)/touch\ngone BasicRewardView");
    EXPECT_EQ(seen(), "100 true");
}

TEST_F(StoreTest, WhoPaysLaterForWhatIsSoldOncePaysOnceAlsoIfTheGameWasClosedThen) {
    const auto offer = [] {
        auto pack = Pack(2);
        pack->isSoldOnce = true;
        return pack;
    };
    game.Seconds(1);
    engine::Plugin::ClearRecord();
    Answer("later");
    Fiber purchase(Buy(offer()));
    while (Payments() == 0) game.Frames(1);
    const auto saved = game.storage.texts;
    game.Seconds(2);
    purchase.Terminate();
    game.Kill(saved);
    Begin();
    game.Seconds(2);
    purchase.Start(Buy(offer()));
    CloseDialog();
    EXPECT_EQ(Payments(), 1);
    game.Seconds(62);
    EXPECT_EQ(Coins(), 1000);
}

TEST_F(StoreTest, AFailureThatNamesNoProductEndsThePurchase) {
    Answer("lost");
    Fiber purchase(Buy(1));
    game.Seconds(4);
    billing.Told.Raise("purchaseFailed", Json::Object{{"reason", "paymentDeclined"}});
    CloseDialog();
    EXPECT_EQ(result, false);
}

TEST_F(StoreTest, AStoreThatWasCutOffIsAskedAtOnceWhatWasPaid) {
    game.Seconds(1);
    Answer("lost");
    Fiber purchase(Buy(1));
    game.Seconds(2.5f);
    EXPECT_FALSE(result);
    billing.Told.Raise("disconnected", "by the phone");
    game.Seconds(1);
    EXPECT_EQ(result, true);
}

// With another amount, such as in an offer that has begun meanwhile.
TEST_F(StoreTest, WhatWasLeftAtTheTillDoesNotComeInPlaceOfWhatIsPaid) {
    const auto kill = [&](Fiber& purchase) {
        purchase.Terminate();
        game.Kill();
        Begin();
        game.Seconds(1);
    };
    for (const bool isKilledAgain : {false, true}) {
        const int before = Coins();
        game.Seconds(1);
        engine::Plugin::ClearRecord();
        Fiber purchase(Buy(1));
        while (Payments() == 0) game.Frames(1);
        engine::Plugin::ForgetCalls();  // nobody has paid
        kill(purchase);

        auto larger = Pack(1);
        const int coins = larger->Rewards[0].Amount *= isKilledAgain ? 2 : 3;
        Answer("lost");
        purchase.Start(Buy(larger));
        game.Seconds(isKilledAgain ? 2.5f : 8);
        if (isKilledAgain) kill(purchase);
        EXPECT_EQ(Coins() - before, coins) << isKilledAgain;
    }
}

// The store may bring an order before it says which there are.
TEST_F(StoreTest, AnOrderThatNobodyAwaitsIsForTheLatestPurchaseToo) {
    game.Seconds(1);
    const std::string product = InAppProductCorvaneInfo::FullIdentifier("c1");
    for (const int coins : {100, 300})
        system->store.records.Begin({"Test", product, {{"Inventory", "Coin", coins}}, std::to_string(coins)});
    billing.Told.Raise("purchasePending", Order(product, 1));
    EXPECT_EQ(Coins(), 300);
}

TEST_F(StoreTest, WhatWasPaidWhenTheLineBrokeComesOnceItIsBack) {
    auto& reachability = engine::Phone::Get().reachability;
    game.Seconds(1);
    Answer("lost");
    Fiber purchase(Buy(1));
    game.Seconds(1);
    reachability = 0;
    game.Seconds(32);
    CloseDialog();
    EXPECT_EQ(result, false);
    EXPECT_EQ(Coins(), 0);
    reachability = 2;
    game.Seconds(2);
    EXPECT_EQ(Coins(), 100);
}

// They did not write down in which session it was paid. One product may have brought other goods in an offer.
TEST_F(StoreTest, WhatEarlierVersionsHadToDeliverIsAllDelivered) {
    Json::Array purchases;
    for (const auto& [number, coins] : {std::pair(1, 100), {2, 500}, {2, 1500}})
        purchases.push_back(Json::Object{
            {"tag", "Shop"},
            {"iapIdentifier", InAppProductCorvaneInfo::FullIdentifier(fmt::format("c{}", number))},
            {"gameItems",
             Json::Array{Json::Object{{"itemType", "Inventory"}, {"itemId", "Coin"}, {"amount", coins}}}}});
    game.Kill({{"CorvaneModules.PurchasingPendingIAPPurchases",
                Json(Json::Object{{"pendingIapPurchases", purchases}}).Write()}});
    Begin();
    game.Seconds(1);
    system->store.records.Deliver({}, "bought on the web");
    int number = 0;
    for (const Json& purchase : purchases)
        billing.Told.Raise("purchasePending", Order(purchase["iapIdentifier"].Text(), ++number));
    EXPECT_EQ(Coins(), 2100);
}

TEST_F(StoreTest, AnOrderForAnotherProductLeavesThePurchaseAlone) {
    const Json order = BuyAndPayLater();
    Answer("cancelled");
    Fiber purchase(Buy(3));
    game.Seconds(1);
    billing.Told.Raise("purchasePending", order);
    EXPECT_EQ(Coins(), 100);
    EXPECT_EQ(result, std::nullopt);
    game.Seconds(3);
    EXPECT_EQ(result, false);
    game.Seconds(60);  // the store tells of the first once more
    EXPECT_EQ(Coins(), 100);
}

TEST_F(StoreTest, WhatWasPaidLaterIsNotTakenForWhatHeIsAboutToPay) {
    const Json order = BuyAndPayLater();
    billing.Script("purchase", {.answer = Json("paid"), .delay = 3});
    Fiber purchase(Buy(1));
    game.Seconds(0.2f);
    billing.Told.Raise("purchasePending", order);
    EXPECT_EQ(Coins(), 100);
    game.Seconds(1);
    EXPECT_FALSE(result);
    game.Seconds(4);
    EXPECT_EQ(result, true);
    EXPECT_EQ(Coins(), 200);
}

// Such as on his new phone, or after the game was installed anew.
TEST_F(StoreTest, WhoHasPaidForWhatNobodyKnowsOfGetsItWhenHeBuysIt) {
    for (const bool isPaidBeforeTheStart : {true, false}) {
        BuyAndPayLater();
        if (isPaidBeforeTheStart) game.Away(62);
        game.Kill({});
        Begin();
        game.Seconds(isPaidBeforeTheStart ? 1 : 62);
        engine::Plugin::ClearRecord();
        Answer("paid");
        for (const int payments : {0, 1}) {
            Fiber purchase(Buy(1));
            game.Seconds(4);
            EXPECT_EQ(result, true);
            EXPECT_EQ(Coins(), 100 + 100 * payments);
            EXPECT_EQ(Payments(), payments);
        }
    }
}

TEST_F(StoreTest, WhatOnePlayerHasOrderedIsNotGivenToAnotherOneOnHisPhone) {
    const Json order = BuyAndPayLater();
    game.Get<persistence::UserSettings>().ReplaceByCloud({.UserId = "bob"});
    game.Away(62);
    Begin();
    game.Seconds(2);
    engine::Plugin::ClearRecord();
    Answer("cancelled");
    const Fiber purchase(Buy(1));
    game.Seconds(4);
    EXPECT_EQ(Coins(), 0);
    EXPECT_EQ(Payments(), 1) << "he is asked to pay";
    EXPECT_FALSE(system->store.records.WasDelivered(TransactionData::Read(order).Id)) << "it waits for its owner";
}

// Both are one product of the store.
TEST_F(StoreTest, EachPaymentBringsWhatItWasFor) {
    const auto buy = [&](const char* outcome, int coins) {
        auto pack = Pack(1);
        pack->Rewards[0].Amount = coins;
        Answer(outcome);
        Fiber purchase(Buy(pack));
        CloseDialog();
    };
    for (const bool isFirstRefused : {true, false}) {
        const int before = Coins();
        buy(isFirstRefused ? "refused" : "later", 3);
        buy(isFirstRefused ? "later" : "refused", 40);
        game.Away(62);
        Begin();
        game.Seconds(2);
        EXPECT_EQ(Coins() - before, isFirstRefused ? 40 : 3);
        EXPECT_EQ(std::ranges::count(system->store.records.Completed(), true, &SerializablePurchase::IsRefused), 1);
        while (!system->store.records.Completed().empty()) system->store.records.RemoveFirstCompleted();
    }
}

TEST_F(StoreTest, WhatHisOtherPhoneHasGotWasNotDeclined) {
    for (const bool hasIt : {true, false}) {
        const Json order = BuyAndPayLater();
        game.Seconds(1);
        billing.Call("confirm", order["transactionId"]);  // by the other phone
        backend::UserSettingsDTO account;
        if (hasIt)
            account.PrivateSettings = Json::Object{
                {"iap", Json::Object{{"b", Json::Array{Json::Object{{"o", TransactionData::Read(order).Id}}}}}}};
        game.backend.Answer(backend::UserSettingsGet, {.UserSettings = account});
        game.Kill();
        Begin();
        game.Seconds(3);
        EXPECT_EQ(system->store.records.Completed().empty(), hasIt);
        while (!system->store.records.Completed().empty()) system->store.records.RemoveFirstCompleted();
    }
}

TEST_F(StoreTest, WhoHasPaidBeforeHeSignsInHasItOnTopOfWhatIsInHisAccount) {
    const Fiber purchase(Buy(2));
    game.Seconds(5);
    ASSERT_EQ(Coins(), 1000);
    game.Get<InventoryService>().Add("Coin", 200, "test");  // with which each game begins
    const Json items = Json::Object{{"itemType", "Inventory"}, {"itemId", "Coin"}, {"amount", 200}};
    backend::UserSettingsDTO account;
    account.PrivateSettings = Json::Object{
        {"in", Json::Object{{"it", Json::Object{{"Coin", 300}}}}},
        {"iap", Json::Object{{"b", Json::Array{Json::Object{{"o", "there"}, {"i", Json::Array{items}}}}}}}};
    game.backend.Answer(backend::UserSettingsGet, {.UserSettings = account});
    game.Get<accounts::Account>().LoggedIn.Raise();
    game.Seconds(5);
    EXPECT_EQ(Coins(), 1300);
}

// He has paid for some of it, and each game begins with 200.
TEST_F(StoreTest, WhoInstallsTheGameAnewDoesNotGetWhatEachBeginsWithOnTop) {
    struct {
        int coins, paid, coinsThere, paidThere, together, daysAhead = 0;  // was the clock when he paid there
    } cases[]{{200, 0, 200, 1000, 200},
              {200, 0, 220, 1000, 220},
              {200, 0, 1500, 1000, 1500},
              {13'200, 13'000, 20'220, 20'000, 33'220},
              {1200, 1000, 5220, 20, 6220, 40}};
    for (auto& [coins, paid, coinsThere, paidThere, together, daysAhead] : cases) {
        game.Kill({});
        Begin();
        game.Get<InventoryService>().Set("Coin", coins, "test");
        if (paid > 0) system->store.user->Note("here", {{"Inventory", "Coin", paid}});
        const Json items = Json::Object{{"itemType", "Inventory"}, {"itemId", "Coin"}, {"amount", paidThere}};
        const Json bought =
            Json::Object{{"o", "there"}, {"t", game.Now() + daysAhead * oneDay}, {"i", Json::Array{items}}};
        backend::UserSettingsDTO account;
        account.PrivateSettings = Json::Object{{"in", Json::Object{{"it", Json::Object{{"Coin", coinsThere}}}}},
                                               {"iap", Json::Object{{"b", Json::Array{bought}}}}};
        game.backend.Answer(backend::UserSettingsGet, {.UserSettings = account});
        game.Get<accounts::Account>().LoggedIn.Raise();
        game.Seconds(5);
        EXPECT_EQ(Coins(), together);
    }
}

TEST_F(StoreTest, APurchaseKeepsItsPriceWhateverTheListSaysMeanwhile) {
    game.Seconds(1);
    auto& tracking = game.Get<PurchaseTracking>();
    billing.Script("purchase", {.answer = Json("paid"), .delay = 3});
    Fiber purchase(Buy(2));
    game.Seconds(1);
    game.Configure(R"({"IAPConfig": {"InAppProducts": [{"Identifier": "c1"}, {"Identifier": "new"}]}})");
    game.Seconds(4);
    EXPECT_EQ(result, true);
    EXPECT_EQ((*Told("purchaseSucceeded"))["Price"].Int(), 499);
    EXPECT_EQ(tracking.state->Transactions.at(0).Value, 4.99f);
}

TEST_F(StoreTest, WithoutAPriceOfTheStoreOurOwnIsToldInItsCurrency) {
    for (const bool isKnownToTheStore : {false, true}) {
        const Json order = BuyAndPayLater();
        billing.Script("fetchProducts", {.delay = 1000});
        game.Kill();
        Begin();
        game.Seconds(1);
        if (isKnownToTheStore)
            billing.Told.Raise("productsFetched", Json::Array{Json::Object{{"id", order["productId"]},
                                                                           {"title", "Münzen"},
                                                                           {"currency", "GBP"},
                                                                           {"formattedPrice", "soon"},
                                                                           {"price", ""}}});
        billing.Told.Raise("purchasePending", order);
        EXPECT_EQ(Coins(), isKnownToTheStore ? 200 : 100);
        const Json& paid = *Told("unvalidatedTransaction");
        EXPECT_EQ(paid["Price"].Int(), 99);
        EXPECT_EQ(paid["TransactionName"].Text(), isKnownToTheStore ? "IAP - Münzen" : "IAP - Coins");
        EXPECT_EQ(paid["LocalCurrencyCode"].Text(), "EUR");
        EXPECT_FALSE(paid.Has("LocalPrice"));
        billing.Script("fetchProducts", {});
        game.Seconds(1);
        game.Kill();
        Begin();
        game.Seconds(1);
    }
}

TEST_F(StoreTest, AnOrderThatIsStrangeToUsIsToldOnce) {
    std::map<std::string, int> told;
    const auto listen = [&] {
        return On(game.Get<analytics::Analytics>().EventLogged,
                  [&](const analytics::LoggedEvent& event) { ++told[event.Name]; });
    };
    const Json order = BuyAndPayLater();
    On logged = listen();
    game.Configure(R"({"IAPConfig": {"InAppProducts": [{"Identifier": "c2", "Price": 4.99}]}})");  // not sold any more
    billing.Told.Raise("purchasePending", order);
    EXPECT_EQ(Coins(), 100);
    EXPECT_EQ(told["purchaseSuccessfulUnknownIdentifier"], 1);

    game.Kill({});  // a phone that has never heard of it
    Begin();
    game.Seconds(1);
    logged = listen();
    for (int i = 0; i < 2; ++i) billing.Told.Raise("purchasePending", order);
    EXPECT_EQ(told["purchaseDeferred"], 1);
}

TEST(ProductsTest, AStoreThatKnowsNoneIsNotBelievedAndOneWithoutAPriceIsAskedAgain) {
    Products products;
    products.UpdateFromConfig({.InAppProducts = {{.Identifier = "a"}, {.Identifier = "b"}, {.Identifier = "c"}}});
    const auto full = [](const char* id) { return InAppProductCorvaneInfo::FullIdentifier(id); };
    products.UpdateFromStoreInfo({{.ProductIdentifier = full("a"), .FormattedPrice = "1 €"}});
    EXPECT_TRUE(products.HasStoreReadyProducts());
    products.UpdateFromStoreInfo({});
    EXPECT_TRUE(products.GetProductFromIdentifier(full("a")));
    products.UpdateFromStoreInfo(
        {{.ProductIdentifier = full("a"), .FormattedPrice = "1 €"}, {.ProductIdentifier = full("b")}});
    EXPECT_FALSE(products.HasStoreReadyProducts());
    EXPECT_FALSE(products.GetProductFromIdentifier(full("b")));

    int updates = 0;  // whoever looks at the shop sees it change each time
    On updated{products.StoreProductsUpdated, [&] { ++updates; }};
    for (const char* price : {"", "", "2 €", "2 €"})
        products.UpdateFromStoreInfo({{.ProductIdentifier = full("a"), .FormattedPrice = "1 €"},
                                      {.ProductIdentifier = full("b"), .FormattedPrice = price}});
    EXPECT_EQ(updates, 1);
}

TEST(PurchaseTrackingTest, WhatAnEarlierVersionKnewOfTheLatestPurchaseIsTakenOverOnce) {
    const auto time = engine::DateTime::FromUnix(1'700'000'000);
    PurchaseTrackingPersistableState state{.LatestTransactionTimeStamp = time, .LevelProgressionAtLastTransaction = 57};
    for (int runs = 0; runs < 2; ++runs) state.Convert();
    ASSERT_EQ(state.Transactions.size(), 1);
    EXPECT_EQ(state.Transactions[0].Timestamp, time);
    EXPECT_EQ(state.Transactions[0].Level, 57);
    PurchaseTrackingPersistableState fresh;
    fresh.Convert();
    EXPECT_TRUE(fresh.Transactions.empty());
}

TEST(PurchaseTrackingTest, AnotherPhoneLearnsOfEachPurchaseOnce) {
    const auto at = [](int seconds) { return engine::DateTime::FromUnix(1'700'000'000 + seconds); };
    const PurchaseTrackingPersistableState other{
        .Transactions = {{57, 4.99f, at(0)}, {57, 4.99f, at(60)}, {58, 0.99f, at(90)}}};
    PurchaseTrackingPersistableState fresh, knowsTheFirst{.Transactions = {{57, 4.99f, at(1)}}};
    for (auto* state : {&fresh, &knowsTheFirst}) {
        for (int times = 0; times < 2; ++times) state->MergeFromOther(other, nullptr);
        ASSERT_EQ(state->Transactions.size(), 3);
        EXPECT_EQ(state->Transactions[1].Timestamp, at(60));
    }
}

// A shop that is open goes on selling it.
TEST(ProductsTest, WhatIsNoLongerConfiguredIsThereUntilTheStoreTellsAnew) {
    Products products;
    products.UpdateFromConfig({.InAppProducts = {{.Identifier = "a", .Price = 1}, {.Identifier = "b"}}});
    const auto full = [](const char* id) { return InAppProductCorvaneInfo::FullIdentifier(id); };
    const std::vector<ProductStoreInfo> told{{.ProductIdentifier = full("a"), .FormattedPrice = "1 €"},
                                             {.ProductIdentifier = full("b"), .FormattedPrice = "2 €"}};
    products.UpdateFromStoreInfo(told);
    for (int times = 0; times < 2; ++times) products.UpdateFromConfig({.InAppProducts = {{.Identifier = "b"}}});
    EXPECT_EQ(products.GetConfigDefinedProducts().size(), 1);
    ASSERT_TRUE(products.GetProductFromIdentifier(full("a")));
    EXPECT_EQ(products.GetProductFromIdentifier(full("a"))->CorvaneInfo.Price, 1);
    products.UpdateFromStoreInfo({});
    EXPECT_TRUE(products.GetProductFromIdentifier(full("a")));
    products.UpdateFromStoreInfo(told);
    EXPECT_FALSE(products.GetProductFromIdentifier(full("a")));
}

// Whoever chooses players by what they have paid compares these numbers with prices.
TEST_F(StoreTest, APriceIsToldAsItIsConfigured) {
    auto& tracking = game.Get<PurchaseTracking>();
    for (int times = 0; times < 3; ++times) system->store.PurchaseSucceeded.Raise({"c2", 4.99f, ""});
    const Json told = tracking.GetAdditionalTargetingParameters();
    for (auto* name : {"highestTransactionUserSyncedDevices", "highestTransactionOneDevice",
                       "highestTransactionUserSyncedDevicesLast30Days"})
        EXPECT_EQ(told[name].Number(), 4.99) << name;
    EXPECT_EQ(told["totalRevenue"].Number(), 14.97);
}

// Who has cancelled may have paid all the same, and only the store knows.
TEST_F(StoreTest, WithoutALineACancelledPurchaseWaitsForHalfAMinute) {
    game.Seconds(1);
    billing.Script("purchase", {.answer = Json("cancelled"), .delay = 2});
    Fiber purchase(Buy(1));
    game.Seconds(1.5f);
    engine::Phone::Get().reachability = 0;
    game.Seconds(29);
    EXPECT_FALSE(result);
    game.Seconds(4);
    EXPECT_EQ(result, false);
}

TEST_F(StoreTest, AStoreThatKeepsSilentIsToldAsSuch) {
    for (const auto& [silent, error] :
         {std::pair("fetchProducts", "request product data"), {"connect", "Initialization"}}) {
        billing.Script(silent, {.delay = 1000});
        game.Kill();
        Begin();
        Fiber purchase(Buy(1));
        CloseDialog();
        EXPECT_THAT((*Told("purchaseFailed"))["Error"].Text(), testing::HasSubstr(error));
    }
}

TEST_F(StoreTest, WithoutAConnectionNobodyPays) {
    game.Seconds(1);
    engine::Phone::Get().reachability = 0;
    engine::Plugin::ClearRecord();
    Fiber purchase(Buy(1));
    CloseDialog();
    EXPECT_EQ(result, false);
    EXPECT_EQ(Payments(), 0);
    EXPECT_TRUE(Told("purchaseStarted"));
    EXPECT_FALSE(Told("purchaseFailed")) << "the store was not asked";
}

TEST_F(StoreTest, WithoutRoomForItsRecordNobodyPaysAndHeIsToldWhy) {
    game.Seconds(1);
    game.storage.trouble = StorageTrouble::Unsaved;
    engine::Plugin::ClearRecord();
    Fiber purchase(Buy(1));
    EXPECT_THAT(game.Await<views::BasicDialogView>().description->text, testing::HasSubstr("can't be saved"));
    EXPECT_EQ(Payments(), 0);
}

// Whatever happens to the game between the button and the coins.
TEST_F(StoreTest, EachPaymentCountsOnceHoweverOftenTheGameIsKilled) {
    SeededRandom random(7);
    std::map<std::string, int> paid;  // by order
    int64_t waiting = 0;
    On told{billing.Told, [&](const std::string& what, const Json& data) {
                if (what == "purchasePending")
                    paid[data["transactionId"].Text()] = Pack(data["productId"].Text().back() - '0')->Amount("Coin");
                if (what == "purchasesFetched") waiting = std::ssize(data.Items());
            }};
    for (int life = 0; life < 500; ++life) {
        static constexpr const char* outcomes[] = {"paid", "paid", "paid", "twice", "lost", "later", "cancelled"};
        Answer(outcomes[random.Range(0, std::ssize(outcomes))]);
        Fiber purchase(Buy(random.Range(1, 4)));
        auto before = game.storage.texts;
        for (int frames = random.Range(1, 260); frames > 0; --frames) {
            before = game.storage.texts;
            game.Frames(1);
        }
        purchase.Terminate();
        game.Kill(random.Range(0, 2) == 0 ? before : game.storage.texts);
        Begin();
    }
    game.Seconds(70);  // the last one that was to be paid later
    billing.Call("fetchPurchases");
    game.Seconds(1);
    int expected = 0;
    for (auto& [order, coins] : paid) expected += coins;
    EXPECT_GT(paid.size(), 100u);
    EXPECT_EQ(Coins(), expected);
    EXPECT_EQ(waiting, 0);
}

}  // namespace features::store
