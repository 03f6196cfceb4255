#pragma once

// Unlimited lives and boosters run on while an advertisement covers the game. Whoever has such time gets back what it took, and
// more for one that he has not asked for; nothing for a film that he has turned off.

#include "game/economy/TimedItems.h"
#include "game/features/ads/interstitials/Interstitials.h"

namespace features::ads {

struct LostTime : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        AdNetwork& network;
        UnlimitedItemsService& unlimitedItems;
    } needs;
    const ConfigGetter<InterstitialConfig> interstitials = needs.configuration.GetConfiguration<InterstitialConfig>();
    const ConfigGetter<RewardedAdConfig> films = needs.configuration.GetConfiguration<RewardedAdConfig>();
    std::vector<std::string> running;  // when it began
    double began = 0;
    bool isSeen = false;  // to its end; an interstitial is from the start

    On happened{needs.network.Happened, [this](AdEvent event, const AdInfo& ad) {
                    if (ad.Format == AdFormat::Banner) return;  // it covers nothing
                    if (event == AdEvent::Opened) Begin(ad.Format);
                    if (event == AdEvent::Rewarded) isSeen = true;
                    if ((event == AdEvent::Closed && isSeen) || event == AdEvent::GivenUp) End(ad.Format);
                }};

private:
    void Begin(AdFormat format);
    void End(AdFormat format);
};

}  // namespace features::ads
