/*
 * Requests an interstitial unless one is ready, looks again each frame until one is or the time is
 * up, and shows it only if the presenter finds it ready for the place.
 */
#include "game/features/ads/interstitials/spare/FetchAndShow.h"

namespace features::ads {

Routine<> FetchAndShow(InterstitialPresenter& interstitials, const char* place, int longestSeconds) {
    auto& network = interstitials.needs.network;
    if (!network.IsReady(AdFormat::Interstitial)) network.Request(AdFormat::Interstitial);
    const double end = engine::Clock::RealTime() + longestSeconds;
    while (!network.IsReady(AdFormat::Interstitial) && engine::Clock::RealTime() < end) co_await Frame{};
    if (interstitials.IsReady(place)) co_await interstitials.Show(place);
}

}  // namespace features::ads
