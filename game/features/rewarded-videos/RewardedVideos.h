#pragma once

// What is paid by watching a video to its end: a RewardedVideoPurchase, sold with economy::IShop as everything else.

#include "engine/device/Plugin.h"
#include "game/composition/LifeCycle.h"
#include "game/economy/Shop.h"
#include "game/views/Presentation.h"

namespace features::rewarded_videos {

using namespace foundation;
using namespace economy;

class RewardedVideos final : public IPurchaseHandler {
public:
    RewardedVideos(composition::ApplicationLifeCycleEvents& life, views::IViewPresentation& views, Shop& shop);

    Routine<CompletedPurchaseResult> Purchase(std::shared_ptr<economy::Purchase> purchase,
                                              std::string analyticsTag) override;
    std::string GetFormattedPrice(const economy::Purchase&) const override;

private:
    void RequestVideo();
    bool IsReady();
    Routine<bool> WaitUntilReady();
    Routine<bool> Show(std::string context);  // true: watched to its end

    views::IViewPresentation& views;
    engine::Plugin& ads;
    bool isLoading = false;
    On told, boot;
};

struct RewardedVideosSystem : composition::SystemComposer {
    struct Needs {
        composition::ApplicationLifeCycleEvents& life;
        views::IViewPresentation& views;
        Shop& shop;
    } needs;
    RewardedVideos videos{needs.life, needs.views, needs.shop};
};
using RewardedVideoPurchasingSystemBuilder = RewardedVideosSystem;

}  // namespace features::rewarded_videos
