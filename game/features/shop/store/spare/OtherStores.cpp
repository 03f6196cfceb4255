#include "game/features/shop/store/spare/OtherStores.h"

#include "game/foundation/JsonSerializer.h"
#include "game/foundation/Logging.h"

namespace features::store {

static Json Read(const std::string& receipt) { return JsonSerializer::ParseText(receipt).value_or(Json()); }

TransactionData ReadAmazonOrder(const std::string& product, const std::string& id, const std::string& receipt) {
    const Json told = Read(receipt);
    const auto date = DateTime::Parse(told["purchaseDate"].Text(), "ddd MMM d HH:mm:ss 'GMT'zzz yyyy");
    const Json rebuilt = Json::Object{
        {"userData", Json::Object{{"userId", told["userId"]}}},
        {"receipt", Json::Object{{"receiptId", told["receiptId"]},
                                 {"sku", told["sku"]},
                                 {"productType", told["productType"]},
                                 {"purchaseDate", date ? static_cast<int64_t>(date->ToUnix()) : int64_t{0}}}}};
    return {.ProductId = product, .Id = id, .Receipt = rebuilt.Write(), .StoreId = id};
}

IOSTransactionData ReadIOSOrder(const std::string& product, const std::string& id, const std::string& receipt,
                                const std::string& signedByStore) {
    Log::Info("IAP", "ProductId: {}, Id: {}, Receipt (length): {}", product, id, receipt.size());
    return {{.ProductId = product, .Id = id, .Receipt = Read(receipt)["Payload"].Text(), .StoreId = id},
            receipt,
            signedByStore};
}

}  // namespace features::store
