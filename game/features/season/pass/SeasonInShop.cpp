#include "game/features/season/pass/SeasonInShop.h"

#include "game/foundation/Localization.h"
#include "game/home/HomeScreen.h"

namespace features::season {

shop::ShopViewItem& SeasonPassForShopSystemComposer::Create() {
    isOnPage = true;
    auto& item = needs.pass.assets.Create<SeasonPassShopViewItem>("Widgets/SeasonPassShopViewItem");
    const auto meta = needs.pass.feature.Meta();
    item.seasonName->SetText(foundation::L::Get(meta->SeasonName));
    item.buyButton->SetTitle(needs.pass.screens.Price(meta->Ticket.IAPIdentifier));
    return item;
}

Routine<shop::ShopViewPurchaseResults> SeasonPassForShopSystemComposer::Sell() {
    co_await needs.pass.screens.OfferTicket(needs.views, "Shop");
    const bool isSold = needs.pass.season.HasTicket();
    co_return shop::ShopViewPurchaseResults{
        .success = isSold, .shouldCloseShop = isSold, .purchase = std::make_shared<IAPPurchase>()};
}

// On the map he sees at once what it has opened.
Routine<> SeasonPassForShopSystemComposer::ShowTicket() {
    if (needs.flows.IsFlowInStack<home::MainMapState>()) return needs.pass.Open(needs.views);
    return needs.pass.screens.ShowTicket();
}

}  // namespace features::season
