#pragma once

// A coin that shimmers and a ribbon that unrolls, for another look of the pop-up. The present ones stand still.

#include "engine/skeleton/SkeletalAnimation.h"
#include "game/foundation/Names.h"
#include "game/foundation/Routine.h"

namespace features::coins_multiplier {

class COMPONENT() ShopCoinsMultiplierAnimatedCoin : public engine::Component {
public:
    FIELD() Handle<engine::SkeletalAnimation> coin;
    FIELD() std::string shimmerAnimation;
    HANDLER void PauseAnimation() { coin->timeScale = 0; }
    HANDLER void PlayCoinShimmerWithDelay(float delay) { shimmer.Start(Shimmer(delay)); }

protected:
    void Destroyed() override { shimmer.Terminate(); }

private:
    Routine<> Shimmer(float delay);
    Fiber shimmer;
};

class COMPONENT() ShopCoinsMultiplierAnimatedRibbon : public engine::Component {
public:
    FIELD() Handle<engine::SkeletalAnimation> ribbon;
    FIELD() std::string idleAnimation;
    FIELD() std::string appearAnimation;
    FIELD() float animationDelay = 0.2f;
    HANDLER void Animate() { appearing.Start(Appear()); }

protected:
    void Destroyed() override { appearing.Terminate(); }

private:
    Routine<> Appear();
    Fiber appearing;
};

}  // namespace features::coins_multiplier
