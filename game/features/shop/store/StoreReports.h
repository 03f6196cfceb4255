#pragma once

// What is told about purchases in the store.

#include "engine/base/DateTime.h"
#include "game/analytics/Analytics.h"
#include "game/analytics/TransactionIds.h"
#include "game/features/shop/store/Products.h"

namespace features::store {

using engine::DateTime;

// An order, as the store proves it. A receipt is a text within a text within a text.
struct TransactionData {
    std::string ProductId, Id, Receipt, Signature, OrderId;
    std::string StoreId;  // by which it is confirmed
    static TransactionData Read(const Json& order);
};

struct EVENT() PurchaseBasicEvent {
    std::string PurchaseSessionId, ProductId;
    int Price = 0;  // ours, in cents
    std::optional<std::string> LocalCurrencyCode;
    std::optional<double> LocalPrice;
};
struct EVENT("purchaseStarted", "Purchase") PurchaseStartedEvent : PurchaseBasicEvent {};
struct EVENT("purchaseFailed", "Purchase") PurchaseFailedEvent : PurchaseBasicEvent {
    std::string Error;
};
struct EVENT("purchaseCancelled", "Purchase") PurchaseCancelledEvent : PurchaseBasicEvent {
    std::string Error;
};
struct EVENT("purchaseSucceeded", "Purchase") PurchaseSucceededEvent : PurchaseBasicEvent {
    std::string TransactionId;
};
struct EVENT("purchaseDeferred", "Purchase") PurchaseDeferredEvent {
    std::string TransactionId;
    int NumObservers = 0;  // 0: nobody knew what it was for
    std::string ProductId;
    int Price = 0;
    std::optional<std::string> LocalCurrencyCode;
    std::optional<double> LocalPrice;
};
struct EVENT("purchaseSuccessfulUnknownIdentifier", "Purchase")
MARK("ValidationRequired", false) PurchaseSuccessfulUnknownIdentifier {
    std::string ProductId, PurchaseSessionId, TransactionId, TransactionData;
};
// With all that the service needs to ask the store whether it is true.
struct EVENT("unvalidatedTransaction", "Purchase") UnvalidatedTransactionEvent : analytics::TransactionIds {
    std::string TransactionName, ProductId, PurchaseSessionId, TransactionId, TransactionReceipt;
    int Price = 0;
    DateTime ClientPurchasedTimestamp;
    std::optional<std::string> LocalCurrencyCode;
    std::optional<double> LocalPrice;
    std::optional<std::string> OrderId;
    std::optional<bool> ValidateTransaction = true;
    std::optional<std::string> TransactionSignature, IAPProvider, BundleIdentifier;
    std::string Store;
    std::optional<std::string> JwsRepresentation;  // of a store that signs its purchases so; this one does not
};

class StoreReports {
public:
    StoreReports(analytics::IAnalytics& analytics, const Products& products)
        : analytics(analytics), products(products) {}

    template <class E>
    void Log(const std::string& id, const InAppProduct* product, const std::string& session, E event) const {
        event.PurchaseSessionId = session;
        Fill(event, id, product);
        analytics.LogEvent(std::move(event));
    }
    void LogUnvalidated(const TransactionData& transaction, const std::string& session) const;
    void LogDeferred(const TransactionData& transaction, bool isKnown) const;

private:
    void LogUnknown(const TransactionData& transaction, const std::string& session) const;
    const InAppProduct* FindConfigured(const std::string& id) const {
        const auto& all = products.GetConfigDefinedProducts();
        const auto found = std::ranges::find(all, id, &InAppProduct::Identifier);
        return found == all.end() ? nullptr : &*found;
    }
    template <class E> static void Fill(E& event, const std::string& id, const InAppProduct* product) {
        event.ProductId = id;
        if (!product) return;
        event.Price = product->CorvaneInfo.PriceInCents();
        event.LocalCurrencyCode = product->StoreInfo ? product->StoreInfo->CurrencyCode : "";
        event.LocalPrice = product->StoreInfo ? product->StoreInfo->Price : 0;
    }
    analytics::IAnalytics& analytics;
    const Products& products;
};

}  // namespace features::store
