#pragma once

// An offer's goods alone, such as for who has got them without the offer's own view.

#include "game/features/offers/special-offers/OfferViews.h"

namespace features::offers {

class COMPONENT() SpecialOfferRewardView : public views::UIView {
public:
    FIELD() Handle<engine::Object> rewardLayoutPivot;
    BUTTON(CloseClicked) Event<> Closed;
    static SpecialOfferRewardView& Create(const std::string& analyticsId, const InventoryService& inventory,
                                          const std::vector<ItemAmount>& rewards);
};

}  // namespace features::offers
