#pragma once

// Whoever has done all that there is to do may like another game of ours: a button on the screen that says so starts it, or
// leads to where he can get it. Which game that is, if any, the configuration says.

#include "game/analytics/Events.h"
#include "game/attribution/Attribution.h"
#include "game/foundation/Configuration.h"

namespace features::cross_promotion {

struct CONFIG("CrossPromoConfig") CrossPromotionConfig {
    struct StoreUrlsConfig {
        KEY("AndroidStoreURL") std::string Android;  // its page in the store
        KEY("AppleStoreURL") DESCRIPTION("For other phones") std::string Apple;
        KEY("AmazonStoreURL") DESCRIPTION("For other phones") std::string Amazon;
    };
    struct SchemeUrlsConfig {
        KEY("AndroidSchemeURL") std::string Android;  // its package
        KEY("AppleSchemeURL") DESCRIPTION("For other phones") std::string Apple;
    };
    struct TrackingConfig {
        KEY("AndroidAttributionLinkStoreUrl") std::string Android;  // what the attribution service knows it by
        KEY("AppleAttributionLinkStoreUrl") DESCRIPTION("For other phones") std::string Apple;
        KEY("AmazonAttributionLinkStoreUrl") DESCRIPTION("For other phones") std::string Amazon;
    };
    KEY("IsEnabled") bool IsEnabled = false;
    KEY("StoreUrls") StoreUrlsConfig StoreUrls;
    KEY("SchemeUrls") SchemeUrlsConfig SchemeUrls;
    KEY("Tracking") TrackingConfig Tracking;
};

struct EVENT("crossPromotionImpression") CrossPromotionImpressionEvent {};
struct EVENT("crossPromotionDownloadClicked") CrossPromotionDownloadClickedEvent {};

struct CrossPromotion : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        analytics::IAnalytics& analytics;
        attribution::Attribution& attribution;
    } needs;
    const ConfigGetter<CrossPromotionConfig> config = needs.configuration.GetConfiguration<CrossPromotionConfig>();

    void Initialize(engine::Object& button) const;  // it is there if there is another game
    void OnCrossPromoClicked() const;
};

}  // namespace features::cross_promotion
