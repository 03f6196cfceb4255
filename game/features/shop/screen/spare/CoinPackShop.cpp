/*
 * Runs a shop made of the catalogue's coin packs, from opening to closing, as a single awaited
 * visit. It first gives the store a chance to deliver its products, then copies the matching packs
 * and shows them as small items. Purchases run in a fiber beside the visit, which itself waits for
 * the view to close.
 */
#include "game/features/shop/screen/spare/CoinPackShop.h"

#include "game/economy/Inventory.h"
#include "game/foundation/Localization.h"
#include "game/views/SharedViews.h"

namespace features::shop {

Routine<> CoinPackShop::Run(int coinsNeeded) {
    if (!services.store.products.HasStoreReadyProducts()) co_await WaitForStore();
    view = &services.assets.Create<ShopView>("ShopView/HollowmereShopView");
    ShopView::Page page;
    packs.clear();
    for (auto& item : services.catalog->CatalogItems) {
        if (item.Category != Category || !item.Purchase) continue;  // later versions may pay in other ways
        // Copied, so that items and purchases of this visit find their pack even if the
        // configuration changes.
        packs.push_back(item);
        page.small.push_back(item.Identifier);
    }
    view->Show(std::move(page), [this](const std::string& id) { return Create(id); });
    On buys{view->BuyClicked, [this, coinsNeeded](const std::string& id) {
                // One purchase at a time: further presses are ignored until the running one has
                // ended.
                if (purchase.IsTerminated()) purchase.Start(Buy(id, coinsNeeded));
            }};
    co_await views::Ask<bool>(services.views, *view, {{view->CloseClicked, true}});
}

// Without it the packs are there all the same, with "-" for a price.
Routine<> CoinPackShop::WaitForStore() {
    bool isReady = false;
    {
        // The block ends the spinner before any message is shown.
        views::SpinnerViewController spinner(services.views);
        spinner.ShowView(L::Get("Please wait..."));
        isReady = co_await services.store.UpdateStoreProducts();
        co_await Wait{1};
    }
    if (!isReady)
        co_await views::Tell(services.views, L::Get("Oh no!"),
                             L::Get("The shop can't be reached. Please try again later."));
}

const CatalogItem& CoinPackShop::Find(const std::string& id) const {
    // The id must be that of a listed pack, as there is no answer for others.
    return *std::ranges::find(packs, id, &CatalogItem::Identifier);
}

ShopViewItem* CoinPackShop::Create(const std::string& id) const {
    const auto& purchase = *Find(id).Purchase;
    auto& item = services.assets.Create<PurchasableShopViewItem>("ShopView/CoinPackShopViewItem");
    item.Initialize(services.inventory, {.price = services.shop.GetFormattedPrice(purchase),
                                         .items = purchase.Rewards,
                                         .usualCoins = purchase.Amount(InventoryItem::Coin)});
    return &item;
}

Routine<> CoinPackShop::Buy(std::string id, int coinsNeeded) {
    const auto wanted = Find(id).Purchase;
    const auto result = co_await services.shop.Purchase(wanted, "ShopViewFlow");
    if (!result.Success) co_return;
    co_await services.bought.Show(wanted->Rewards);
    // With 0 needed the shop stays open after a purchase. With 900 needed, 850 coins keep it open
    // and 900 close it. The view is tested because it may have gone during the waits.
    if (coinsNeeded > 0 && services.inventory.Coins() >= coinsNeeded && view && !view->IsClosing()) view->Close();
}

}  // namespace features::shop
