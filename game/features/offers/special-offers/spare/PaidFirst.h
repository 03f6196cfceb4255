#pragma once

// Another order of offers than that of their importance: what costs something comes first.

#include "game/features/offers/special-offers/SpecialOffers.h"

namespace features::offers {

inline std::vector<std::string> PaidFirst(std::vector<std::string> ids, const SpecialOffer& live) {
    std::ranges::stable_partition(ids, [&](auto& id) {
        const auto meta = live.Meta(id);
        return meta && meta->Overview.SpecialOfferType != SpecialOfferTypeEnum::Free;
    });
    return ids;
}

}  // namespace features::offers
