#pragma once

// An interstitial for a place that can wait for one: it is fetched first, for so many seconds at most.
//
//     co_await FetchAndShow(needs.network, "Shop", 5);

#include "game/features/ads/network/AdNetwork.h"

namespace features::ads {

Routine<bool> FetchAndShow(AdNetwork& network, std::string place, int longestSeconds);  // false: there was none

}  // namespace features::ads
