#include "game/features/ads/interstitials/spare/FetchAndShow.h"

#include "game/foundation/Logging.h"

namespace features::ads {

Routine<> FetchAndShow(InterstitialPresenter& interstitials, const char* place, int longestSeconds) {
    auto& network = interstitials.needs.network;
    if (!network.IsReady(AdFormat::Interstitial)) network.Request(AdFormat::Interstitial);
    const double end = engine::Clock::RealTime() + longestSeconds;
    while (!network.IsReady(AdFormat::Interstitial) && engine::Clock::RealTime() < end) co_await Frame{};
    if (!interstitials.InterstitialRequirementsAreMet())
        co_return Log::Warning("Ads", "Could not show interstitials as requirements are not met.");
    if (interstitials.IsReady()) co_await interstitials.Show(place);
}

}  // namespace features::ads
