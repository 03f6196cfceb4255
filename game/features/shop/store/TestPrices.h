#pragma once

// For tests of what is sold for money.

#include "game/features/shop/store/Products.h"

namespace features::store {

// As if the store had been asked anew.
inline void TellPrice(Products& products, const std::string& product, const std::string& price) {
    products.UpdateFromStoreInfo(
        {{.ProductIdentifier = InAppProductCorvaneInfo::FullIdentifier(product), .FormattedPrice = price}});
}

}  // namespace features::store
