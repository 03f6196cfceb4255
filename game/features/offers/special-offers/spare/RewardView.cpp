#include "game/features/offers/special-offers/spare/RewardView.h"

#include "engine/assets/Resources.h"
#include "engine/scene/Template.h"
#include "game/economy/Items.h"

namespace features::offers {

SpecialOfferRewardView& SpecialOfferRewardView::Create(const std::string& analyticsId,
                                                       const InventoryService& inventory,
                                                       const std::vector<ItemAmount>& rewards) {
    auto& view = engine::Create<SpecialOfferRewardView>("SpecialOffers/SpecialOfferRewardView");
    view.GetObject().name = "SpecialOfferRewardView_" + analyticsId;
    RewardLayout::Create(inventory, rewards, *view.rewardLayoutPivot);
    return view;
}

}  // namespace features::offers
