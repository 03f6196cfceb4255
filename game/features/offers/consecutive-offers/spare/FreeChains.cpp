/*
 * Tells whether a chain is a gift; one without offers passes too, since nothing in it costs.
 */
#include "game/features/offers/consecutive-offers/spare/FreeChains.h"

namespace features::offers {

bool IsFree(const ConsecutiveOfferMetaData& chain) {
    return std::ranges::all_of(chain.Offers,
                               [](auto& one) { return one.SpecialOfferType == SpecialOfferTypeEnum::Free; });
}

}  // namespace features::offers
