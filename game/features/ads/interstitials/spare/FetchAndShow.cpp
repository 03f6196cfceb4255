#include "game/features/ads/interstitials/spare/FetchAndShow.h"

namespace features::ads {

Routine<bool> FetchAndShow(AdNetwork& network, std::string place, int longestSeconds) {
    if (!network.IsReady(AdFormat::Interstitial)) network.Request(AdFormat::Interstitial);
    const double end = engine::Clock::RealTime() + longestSeconds;
    while (!network.IsReady(AdFormat::Interstitial) && engine::Clock::RealTime() < end) co_await Frame{};
    co_return co_await network.Show(AdFormat::Interstitial, std::move(place));
}

}  // namespace features::ads
