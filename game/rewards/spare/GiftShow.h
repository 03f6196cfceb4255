#pragma once

// A gift with nothing in it that could be counted, such as one that stands for a picture: it appears, opens and goes. Whatever it
// stands for is given by whoever shows it.
//
//     co_await GiftShow{inventory, shown, views}.Run(gift, {.tapToOpen = true});

#include "game/rewards/RewardView.h"
#include "game/views/Presentation.h"

namespace rewards {

struct GiftShow {
    const InventoryService& inventory;
    VisualInventory& shown;
    views::IViewPresentation& views;

    Routine<> Run(std::shared_ptr<const DefaultGiftRewardData> gift, BasicRewardView::Steps steps) const {
        auto& view = Create<BasicRewardView>("CustomRewardFlows/BasicRewardView");
        view.BlockOtherViews = gift->BlockOtherViews;
        view.Initialize(inventory, shown, {}, std::move(gift), steps);
        views::ScopedView closes{&view};
        co_await views.ShowViewAndWait(view);
    }
};

}  // namespace rewards
