#pragma once

// PurchaseInfoDto, and whether the payment went through later. Today only statistics tell the two apart.

namespace economy {

struct PurchaseInfo {
    std::string TransactionDataId, SessionId;
    bool IsDeferred = false;
    std::string AnalyticsTag;
};

}  // namespace economy
