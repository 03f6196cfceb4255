#pragma once

// What an order of another store than the phone's own proves itself by. Whoever sells by features/shop/amazon, or on a phone of
// another kind, reports it with these.

#include "game/features/shop/store/StoreReports.h"

namespace features::store {

// Its receipt is put together anew, with the time of purchase in seconds since 1970; 0 if that can't be read.
TransactionData ReadAmazonOrder(const std::string& product, const std::string& id, const std::string& receipt);

struct IOSTransactionData : TransactionData {
    std::string Info;               // the whole receipt
    std::string JwsRepresentation;  // the same, signed by the store
};
IOSTransactionData ReadIOSOrder(const std::string& product, const std::string& id, const std::string& receipt,
                                const std::string& signedByStore);

}  // namespace features::store
