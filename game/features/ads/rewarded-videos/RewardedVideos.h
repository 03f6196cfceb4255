#pragma once

// What is paid by watching a video to its end: a RewardedVideoPurchase, sold with economy::IShop as everything else.

#include "engine/device/Plugin.h"
#include "game/composition/LifeCycle.h"
#include "game/economy/Shop.h"
#include "game/features/account/consent/PersonalizedAds.h"
#include "game/views/Presentation.h"

namespace features::rewarded_videos {

using namespace foundation;
using namespace economy;

class RewardedVideos final : public IPurchaseHandler {
public:
    RewardedVideos(composition::ApplicationLifeCycleEvents& life, views::IViewPresentation& views, Shop& shop,
                   platform::UserMessagingPlatform& platform, consent::PersonalizedAdsForm& form);

    Routine<CompletedPurchaseResult> Purchase(std::shared_ptr<economy::Purchase> purchase,
                                              std::string analyticsTag) override;
    std::string GetFormattedPrice(const economy::Purchase&) const override;

private:
    void TellConsent() const;
    void RequestVideo();
    bool IsReady();
    Routine<bool> WaitUntilReady();
    Routine<bool> Show(std::string context);  // true: watched to its end

    views::IViewPresentation& views;
    platform::UserMessagingPlatform& platform;
    consent::PersonalizedAdsForm& form;
    engine::Plugin& ads;
    bool isLoading = false;
    Fiber asking;  // after an advertisement, while the player gets what he has earned
    On told, boot, consentChanged;
};

struct RewardedVideosSystem : composition::SystemComposer {
    struct Needs {
        composition::ApplicationLifeCycleEvents& life;
        views::IViewPresentation& views;
        Shop& shop;
        platform::UserMessagingPlatform& platform;
        consent::PersonalizedAdsForm& form;
    } needs;
    RewardedVideos videos{needs.life, needs.views, needs.shop, needs.platform, needs.form};
};
using RewardedVideoPurchasingSystemBuilder = RewardedVideosSystem;

}  // namespace features::rewarded_videos
