#include "game/features/offers/coins-multiplier/spare/MultiplierFigures.h"

namespace features::coins_multiplier {

Routine<> ShopCoinsMultiplierAnimatedCoin::Shimmer(float delay) {
    co_await Wait{delay};
    if (!coin) co_return;
    coin->timeScale = 1;
    coin->GetTracks().Set(0, shimmerAnimation, true);
}

Routine<> ShopCoinsMultiplierAnimatedRibbon::Appear() {
    co_await Wait{animationDelay};
    if (!ribbon) co_return;
    ribbon->GetTracks().Set(0, appearAnimation, false);
    ribbon->GetTracks().Add(0, idleAnimation, true);
}

}  // namespace features::coins_multiplier
