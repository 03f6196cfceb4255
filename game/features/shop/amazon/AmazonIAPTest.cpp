#include "game/features/shop/amazon/AmazonIAP.h"

#include "game/feature/testing/TestGame.h"

namespace features::amazon {

TEST(AmazonIAPTest, SellsByWhatTheStoreAnswersLater) {
    TestGame game;
    AmazonIAP amazon;
    std::string heard;
    On ready{amazon.Initialized, [&] { heard += "ready "; }};
    On refused{amazon.InitializationFailed, [&](auto& why) { heard += why + " "; }};
    On priced{amazon.ProductsReceived, [&](const AmazonAnswer& answer) {
                  for (auto& [_, product] : answer.Products) heard += product.Sku + "=" + product.LocalizedPrice + " ";
                  if (answer.Result == Status::Failed) heard += "none ";
              }};
    On bought{amazon.PurchaseConfirmed, [&](const AmazonAnswer& answer) {
                  heard += answer.Receipt.Sku + " ";
                  amazon.NotifyFulfillment(answer.Receipt.ReceiptId, FulfillmentResult::FULFILLED);
              }};
    On known{amazon.UserDataReceived,
             [&](const AmazonAnswer& answer) { heard += fmt::format("user{} ", static_cast<int>(answer.Result)); }};
    On failed{amazon.PurchaseFailed, [&](Status why, auto&) { heard += fmt::format("!{} ", static_cast<int>(why)); }};
    amazon.Initialize();
    EXPECT_EQ(std::exchange(heard, {}), "Failed to get bridge instance ") << "another store's phone";

    auto& store = engine::Plugin::Add("com.corvane.amazoniap.AmazonIAPBridge");
    const auto answers = [&](const char* method, const std::string& handler, const std::string& text) {
        store.With(method, [&store, handler, text](auto&) {
            store.Send(0, BridgeListener::objectName, handler, text);
            return Json();
        });
    };
    std::string fulfilled;
    store.With("notifyFulfillment", [&](auto& arguments) {
        fulfilled += arguments[0].Text() + arguments[1].Text();
        return Json();
    });
    answers("initialize", "OnBridgeInitialized", R"({"success": true})");
    answers("getProductData", "EngineFireEvent", R"({"eventId": "GetProductDataResponse", "response": {
        "status": "SUCCESSFUL", "productDataMap": {"coins1": {"title": "A \"lot\"", "localizedPrice": "0,99"}}}})");
    answers("purchase", "EngineFireEvent", R"({"eventId": "PurchaseResponse", "response": {"status": "successful",
        "purchaseReceipt": {"receiptId": "r1", "sku": "coins1", "purchaseDate": "today", "cancelDate": null}}})");
    answers("getUserData", "EngineFireEvent",
            R"({"eventId": "GetUserDataResponse", "response": {"status": "successful"}})");
    amazon.Initialize();
    amazon.GetUserData();
    amazon.FetchProducts({"coins1"});
    amazon.FetchProducts({});
    amazon.Purchase("coins1");
    amazon.Purchase("");
    game.Seconds(1);
    EXPECT_EQ(std::exchange(heard, {}), "none !3 ready user0 coins1=0,99 coins1 ");
    EXPECT_EQ(fulfilled, "r1FULFILLED");

    answers("purchase", "EngineFireEvent",
            R"({"eventId": "PurchaseResponse", "response": {"status": "ALREADY_PURCHASED"}})");
    amazon.Purchase("coins1");
    store.Send(0, BridgeListener::objectName, "EngineFireEvent", "rubbish");
    game.Seconds(1);
    EXPECT_EQ(std::exchange(heard, {}), "!5 ");

    answers("initialize", "OnBridgeInitialized", "rubbish");
    amazon.Initialize();
    game.Seconds(1);
    EXPECT_EQ(heard, "Unknown initialization error ") << "nobody waits for ever";
}

}  // namespace features::amazon
