#pragma once

// From which level on a player may see each kind of advertisement, as the configuration stands; `never` if no rule lets him.

#include "game/features/ads/rules/AdConfiguration.h"

namespace features::ads {

struct UnlockLevels {
    static constexpr int never = std::numeric_limits<int>::max();
    int Interstitials = never, RewardedVideos = never, Banners = never;
};
UnlockLevels LevelsToUnlock(const AdConfiguration& config);

}  // namespace features::ads
