#include "game/features/shop/quick-shop/QuickShop.h"

#include "game/analytics/Analytics.h"
#include "game/feature/RewardsText.h"
#include "game/features/shop/screen/ShopScreen.h"
#include "game/foundation/Localization.h"
#include "game/levelplay/LeaveViews.h"
#include "game/ui/Label.h"

namespace features::quick_shop {

const CatalogItem* QuickShop::OfferAt(const std::string& location) const {
    for (auto& place : config->QuickShopLocationConfigs) {
        if (place.Location != location || !place.Enabled) continue;
        auto* item = needs.catalog.GetCatalogItem(place.ShopItemIdentifier);
        return item && needs.shop.IsOffered(*item->Purchase) ? item : nullptr;
    }
    return nullptr;
}

bool QuickShop::HasEnoughCoins() const {
    auto* item = needs.catalog.GetCatalogItem(CatalogItemIdentifier::Continue);
    return !item || needs.inventory.Coins() >= item->CoinPrice();
}

static std::string FullIdentifierOf(const IAPPurchase& purchase) {
    return store::InAppProductCorvaneInfo::FullIdentifier(purchase.IAPIdentifier);
}

template <class E> void QuickShop::Tell(const CatalogItem& item, E event) const {
    event.Location = OutOfMoves;
    event.ShopItemIdentifier = item.Identifier;
    if (auto* iap = dynamic_cast<const IAPPurchase*>(item.Purchase.get())) event.IAPIdentifier = FullIdentifierOf(*iap);
    event.Rewards = RewardsText(item.Purchase->Rewards);
    needs.analytics.LogEvent(std::move(event));
}

void QuickShop::Fill(QuickShopWidget& widget) {
    auto* item = OfferAt(OutOfMoves);
    widget.GetObject().SetActive(item != nullptr);
    if (!item) return;
    widget.rewards->Promise(needs.inventory, BoughtItems::InInventory(item->Purchase->Rewards), true);
    const bool playsOn = item->Identifier == QuickRefill;
    widget.GetObject().FindChild("title")->Get<ui::UILabel>()->SetText(playsOn ? L::Get("Refill and play on")
                                                                               : L::Get("Refill"));
    shown = widget;
    offered = *item;
    ShowPrice();
    clicked = On(widget.OnPurchaseButtonClicked, [this] {
        if (purchase.IsTerminated()) purchase.Start(Buy(offered));
    });
    Tell(*item, QuickShopShownEvent{});
}

void QuickShop::ShowPrice() {
    const bool isForCoins = dynamic_cast<const CoinPurchase*>(offered.Purchase.get());
    auto* forMoney = dynamic_cast<const IAPPurchase*>(offered.Purchase.get());
    shown->buyButton->SetTitle(isForCoins ? ""
                               : forMoney ? needs.store.products.GetFormattedPrice(FullIdentifierOf(*forMoney))
                                          : needs.shop.GetPriceWithSign(*offered.Purchase));
    shown->buyButton->SetPrice(offered.CoinPrice());
}

Routine<> QuickShop::Buy(CatalogItem item) {
    item.Purchase = item.Purchase->With(BoughtItems::GivenFor(item.Purchase->Rewards, needs.inventory));
    Tell(item, QuickShopBuyStartedEvent{});
    const bool isRefill = item.Identifier == QuickRefill;
    const int moves = needs.moves.GetMovesToAdd();
    const auto result = co_await needs.shop.Purchase(item.Purchase, isRefill ? "OutOfMovesQuickRefill" : "QuickShop");
    if (!result.Success) co_return co_await ShowArrived();  // it may have come while he read that it will
    if (isRefill) needs.leaveViews.MovesBought.Raise(moves);
    Tell(item, QuickShopBuyPurchasedEvent{});
    co_await needs.bought.Show(item.Purchase->Rewards);
    if (isRefill) needs.leaveViews.AdditionalReasonTriggered.Raise({moves, true, levelplay::ContinueType::Purchase});
}

composition::OnComponent<levelplay::OutOfMovesView> QuickShop::WhenOutOfMoves() {
    return {composition::Timing::Created, [this](auto& view) {
                outOfMoves = view;
                TellOfArrived();
            }};
}

void QuickShop::TellOfArrived() {
    if (purchase.IsTerminated() && !needs.store.records.Completed().empty()) purchase.Start(ShowArrived());
}

Routine<> QuickShop::ShowArrived() {
    co_await Wait{0.5f};  // the question comes up first
    const bool isAsked = outOfMoves && !outOfMoves->IsClosing();
    if (isAsked && !needs.screen.IsOpen()) co_await needs.late.Show(needs.views);
}

}  // namespace features::quick_shop
