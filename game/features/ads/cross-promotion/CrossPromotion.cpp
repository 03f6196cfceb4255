#include "game/features/ads/cross-promotion/CrossPromotion.h"

#include "engine/device/Simulators.h"
#include "engine/scene/Object.h"
#include "game/platform/Activity.h"

namespace features::cross_promotion {

using platform::ActivityAndroid;

void CrossPromotion::Initialize(engine::Object& button) const {
    button.SetActive(config->IsEnabled);
    if (!config->IsEnabled) return;
    needs.attribution.PromotionShown(config->Tracking.Android);
    needs.analytics.LogEvent(CrossPromotionImpressionEvent{});
}

void CrossPromotion::OnCrossPromoClicked() const {
    const std::string& package = config->SchemeUrls.Android;
    if (ActivityAndroid::isPackageInstalled(package)) return ActivityAndroid::launchOtherApp(package);
    needs.attribution.PromotionClicked(config->Tracking.Android);
    needs.analytics.LogEvent(CrossPromotionDownloadClickedEvent{});
    engine::OpenAddress(config->StoreUrls.Android);
}

}  // namespace features::cross_promotion
