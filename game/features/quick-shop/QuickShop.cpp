#include "game/features/quick-shop/QuickShop.h"

namespace features::quick_shop {

const CatalogItem* QuickShop::OfferAt(const std::string& location) const {
    for (auto& place : config->QuickShopLocationConfigs)
        if (place.Location == location && place.Enabled) return needs.catalog.GetCatalogItem(place.ShopItemIdentifier);
    return nullptr;
}

bool QuickShop::HasEnoughCoins() const {
    auto* item = needs.catalog.GetCatalogItem(CatalogItemIdentifier::Continue);
    return !item || needs.inventory.Coins() >= item->CoinPrice();
}

static std::vector<ItemAmount> ItemsOf(const Purchase& purchase) {
    std::vector<ItemAmount> items;
    for (auto& reward : purchase.Rewards)
        if (reward.ItemType == InventorySupportedGameItems::INVENTORY_GAME_ITEMS_TYPE)
            items.push_back({reward.ItemId, reward.Amount});
    return items;
}

template <class E> void QuickShop::Tell(const CatalogItem& item, E event) const {
    event.Location = OutOfMoves;
    event.ShopItemIdentifier = item.Identifier;
    if (auto* iap = dynamic_cast<const IAPPurchase*>(item.Purchase.get())) event.IAPIdentifier = iap->IAPIdentifier;
    for (auto& reward : item.Purchase->Rewards)
        event.Rewards += fmt::format("{}{}x{}", event.Rewards.empty() ? "" : ",", reward.Amount, reward.ItemId);
    needs.analytics.LogEvent(std::move(event));
}

void QuickShop::Fill(QuickShopWidget& widget) {
    auto* item = OfferAt(OutOfMoves);
    widget.GetObject().SetActive(item != nullptr);
    if (!item) return;
    widget.rewards->Initialize(needs.inventory, ItemsOf(*item->Purchase), true);
    widget.buyButton->SetTitle(needs.shop.GetFormattedPrice(*item->Purchase));
    clicked = On(widget.OnPurchaseButtonClicked, [this, shown = Handle(&widget), offer = *item] {
        if (purchase.IsTerminated()) purchase.Start(Buy(shown, offer));
    });
    Tell(*item, QuickShopShownEvent{});
}

Routine<> QuickShop::Buy(Handle<QuickShopWidget> widget, CatalogItem item) {
    Tell(item, QuickShopBuyStartedEvent{});
    const auto result = co_await needs.shop.Purchase(item.Purchase, "QuickShop");
    if (!result.Success) co_return;
    Tell(item, QuickShopBuyPurchasedEvent{});
    if (widget && HasEnoughCoins()) widget->GetObject().SetActive(false);
    const RewardGiver giver{needs.transactions, needs.rewardFlows};
    DefaultRewardData show;
    show.BlockOtherViews = true;
    co_await giver.Show(giver.Grant(ItemsOf(*item.Purchase), ""), show);
    if (item.Identifier == QuickRefill)
        needs.leaveViews.AdditionalReasonTriggered.Raise(
            {needs.moves.GetMovesToAdd(), true, levelplay::ContinueType::Purchase});
}

}  // namespace features::quick_shop
