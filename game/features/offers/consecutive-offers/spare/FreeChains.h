#pragma once

// For who puts offers for money before gifts: a chain is a gift if nothing in it costs anything.

#include "game/features/offers/consecutive-offers/ConsecutiveOffers.h"

namespace features::offers {

bool IsFree(const ConsecutiveOfferMetaData& chain);

}  // namespace features::offers
