/*
 * Keeps the prices of the latest purchases up to a limit and averages them. A noted price and a
 * changed limit both run through the same trimming, so the list never stays longer than the limit.
 */
#include "game/features/shop/quick-shop/spare/LatestPrices.h"

#include "game/foundation/Logging.h"

namespace features::quick_shop {

static const Category category = "QuickShopPurchaseListener";

void LatestPrices::Shorten() {
    auto& prices = state->TrackedPurchases;
    const auto most = static_cast<size_t>(state->MaxTrackedPurchasesCount);
    // The front holds the oldest: with a limit of 2, 100, 1, 3 becomes 1, 3.
    if (prices.size() > most) prices.erase(prices.begin(), prices.end() - static_cast<ptrdiff_t>(most));
}

void LatestPrices::SetMaxTrackedPurchasesCount(int count) {
    state->MaxTrackedPurchasesCount = std::max(count, 0);
    Shorten();
}

void LatestPrices::Note(float price) {
    state->TrackedPurchases.push_back(price);
    Shorten();
    Log::Debug(category, "Average money spent: {}", GetAverageSpent());
}

float LatestPrices::GetAverageSpent() const {
    const auto& prices = state->TrackedPurchases;
    return prices.empty() ? 0 : std::accumulate(prices.begin(), prices.end(), 0.f) / static_cast<float>(prices.size());
}

}  // namespace features::quick_shop
