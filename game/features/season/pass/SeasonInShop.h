#pragma once

// The season's ticket, for sale in the shop.

#include "game/features/season/pass/SeasonPassSystem.h"
#include "game/features/shop/screen/ShopScreen.h"

namespace features::season {

class COMPONENT() SeasonPassShopViewItem : public shop::ShopViewItem {
public:
    FIELD() Handle<views::AnimatedButton> buyButton;
    FIELD() Handle<ui::UILabel> seasonName;
};

struct SeasonPassForShopSystemComposer : composition::SystemComposer {
    struct Needs {
        shop::ShopScreen& shop;
        SeasonPassSystemComposer& pass;
        views::IViewPresentation& views;
        FlowStack& flows;
    } needs;
    composition::Step slot{[this] {
        needs.shop.RegisterItem({.Id = "SeasonPass",
                                 .Create = [this] { return &Create(); },
                                 .ShouldBeVisible = [this] { return needs.pass.IsTicketForSale(); },
                                 .RunPurchase = [this] { return Sell(); },
                                 .AnimateRewards = [this] { return ShowTicket(); }});
    }};
    bool isOnPage = false;
    On changed{needs.pass.feature.Changed, [this] {  // it may be his by now, or too late for it
                   if (!needs.pass.IsTicketForSale() && std::exchange(isOnPage, false))
                       needs.shop.RewardsChanged.Raise();
               }};

private:
    shop::ShopViewItem& Create();
    Routine<shop::ShopViewPurchaseResults> Sell();
    Routine<> ShowTicket();
};

}  // namespace features::season
