#include "game/features/shop/store/StoreReports.h"

#include "engine/base/Clock.h"
#include "game/platform/SystemInfo.h"

namespace features::store {

static Json Unpack(const std::string& text) {
    try {
        return Json::Parse(text);
    } catch (const engine::JsonError&) {
        return {};
    }
}

TransactionData TransactionData::Read(const Json& order) {
    const Json payload = Unpack(Unpack(order["receipt"].Text())["Payload"].Text());
    const std::string& receipt = payload["json"].Text();
    const Json purchase = Unpack(receipt);
    return {.ProductId = order["productId"].Text(),
            .Id = purchase["purchaseToken"].Text(),
            .Receipt = receipt,
            .Signature = payload["signature"].Text(),
            .OrderId = purchase["orderId"].Text(),
            .StoreId = order["transactionId"].Text()};
}

void StoreReports::LogUnvalidated(const TransactionData& transaction, const std::string& session) const {
    UnvalidatedTransactionEvent event;
    auto* product = FindConfigured(transaction.ProductId);
    if (!product) return LogUnknown(transaction, session);
    Fill(event, transaction.ProductId, product);
    if (!product->StoreInfo || product->StoreInfo->Price <= 0) {  // then our own price counts
        event.LocalCurrencyCode = product->CorvaneInfo.CurrencyCode;
        event.LocalPrice.reset();
    }
    event.TransactionName = "IAP - " + product->Title();
    event.PurchaseSessionId = session;
    event.TransactionId = transaction.Id;
    event.TransactionReceipt = transaction.Receipt;
    event.ClientPurchasedTimestamp = DateTime::FromUnixMilliseconds(engine::Clock::UtcMilliseconds());
    if (!transaction.OrderId.empty()) event.OrderId = transaction.OrderId;
    if (!transaction.Signature.empty()) event.TransactionSignature = transaction.Signature;
    event.IAPProvider = analytics::phonesStore;
    event.EconomyChangeId = "";
    event.BundleIdentifier = platform::SystemInfo::GetPackageName();
    event.Store = platform::SystemInfo::GetStore();
    analytics.LogEvent(std::move(event));
}

// Something was paid that is no longer configured.
void StoreReports::LogUnknown(const TransactionData& transaction, const std::string& session) const {
    analytics.LogEvent(PurchaseSuccessfulUnknownIdentifier{.ProductId = transaction.ProductId,
                                                           .PurchaseSessionId = session,
                                                           .TransactionId = transaction.Id,
                                                           .TransactionData = transaction.Receipt});
}

void StoreReports::LogDeferred(const TransactionData& transaction, bool isKnown) const {
    PurchaseDeferredEvent event;
    auto* product = FindConfigured(transaction.ProductId);
    if (!product) {
        if (!isKnown) LogUnknown(transaction, "");  // else that was told with its purchase
        return;
    }
    Fill(event, transaction.ProductId, product);
    event.TransactionId = transaction.Id;
    event.NumObservers = isKnown ? 1 : 0;
    analytics.LogEvent(std::move(event));
}

}  // namespace features::store
