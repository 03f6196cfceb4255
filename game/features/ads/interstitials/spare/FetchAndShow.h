#pragma once

// An interstitial for a place that can wait for one: it is fetched first, for so many seconds at most. It counts like all
// others, and comes only where one may.
//
//     co_await FetchAndShow(needs.interstitials, "Shop", 5);

#include "game/features/ads/interstitials/Interstitials.h"

namespace features::ads {

Routine<> FetchAndShow(InterstitialPresenter& interstitials, const char* place, int longestSeconds);

}  // namespace features::ads
