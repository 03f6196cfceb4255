#pragma once

// Buying in the Amazon Appstore, for a build of the game that is sold there. All of it is asked now and answered later:
//
//     AmazonIAP amazon;
//     On bought{amazon.PurchaseConfirmed, [&](const AmazonAnswer& answer) {
//                   Give(answer.Receipt.Sku);
//                   amazon.NotifyFulfillment(answer.Receipt.ReceiptId, FulfillmentResult::FULFILLED);
//               }};
//     amazon.Initialize();
//     amazon.Purchase("coins1");
//
// A store for store/Store.h would be made of it, as the one that every other phone has.

#include "engine/base/Event.h"
#include "engine/device/Plugin.h"
#include "engine/scene/Component.h"
#include "game/foundation/JsonSerializer.h"

namespace features::amazon {

enum class Status { Unknown, Successful, Failed, InvalidSku, NotSupported, AlreadyPurchased };
enum class FulfillmentResult { FULFILLED, UNAVAILABLE };

struct AmazonUserData {
    KEY("userId") std::string UserId;
    KEY("marketplace") std::string Marketplace;
};
struct ProductData {
    KEY("sku") std::string Sku;
    KEY("title") std::string Title;
    KEY("description") std::string Description;
    KEY("price") std::string Price;
    KEY("localizedPrice") std::string LocalizedPrice;  // as it is shown
    KEY("localizedPriceValue") double LocalizedPriceValue = 0;
    KEY("isoCurrencyCode") std::string IsoCurrencyCode;
    KEY("productType") std::string ProductType;
    KEY("smallIconUrl") std::string SmallIconUrl;
};
struct PurchaseReceipt {
    KEY("receiptId") std::string ReceiptId;
    KEY("sku") std::string Sku;
    KEY("productType") std::string ProductType;
    KEY("purchaseDate") int64_t PurchaseDate = 0;
    KEY("cancelDate") std::optional<int64_t> CancelDate;
    KEY("productInfo") ProductData ProductInfo;
};

// Each answer has its part of this.
struct AmazonAnswer {
    KEY("requestId") std::string RequestId;
    KEY("amazonUserData") AmazonUserData User;
    KEY("productDataMap") std::map<std::string, ProductData> Products;  // by their SKU
    KEY("unavailableSkus") std::vector<std::string> UnavailableSkus;
    KEY("purchaseReceipt") PurchaseReceipt Receipt;
    KEY("receipts") std::vector<PurchaseReceipt> Receipts;
    bool HasMore = false;
    Status Result = Status::Unknown;
};

// Hears the store's answers on a scene object of its own name.
class COMPONENT() BridgeListener : public engine::Component {
public:
    static constexpr auto objectName = "AmazonIAPBridgeListener";
    Event<const Json&> Initialized, Answered;
    HANDLER void OnBridgeInitialized(std::string message);
    HANDLER void EngineFireEvent(std::string message);
};

class AmazonIAP {
public:
    AmazonIAP();
    ~AmazonIAP();

    Event<> Initialized;
    Event<const std::string&> InitializationFailed;  // why
    Event<const AmazonAnswer&> UserDataReceived, ProductsReceived, PurchaseConfirmed, PurchaseUpdatesReceived;
    Event<Status, const std::string&> PurchaseFailed;

    void Initialize();
    void GetUserData();
    void FetchProducts(const std::vector<std::string>& skus);
    void Purchase(const std::string& sku);
    void GetPurchaseUpdates(bool reset);  // those not fulfilled, or all
    void NotifyFulfillment(const std::string& receiptId, FulfillmentResult result);

private:
    void Ask(std::string method, const engine::Plugin::Arguments& arguments = {});
    void Hear(const Json& message);

    engine::Plugin* bridge = nullptr;  // once it is initialized
    bool isInitializing = false;       // told once, however often the store says it
    Handle<BridgeListener> listener;
    On initialized, answered;
};

}  // namespace features::amazon
