#include "game/features/shop/quick-shop/QuickShop.h"

#include "game/analytics/Analytics.h"
#include "game/economy/CatalogItemMetaData.h"
#include "game/feature/RewardsText.h"
#include "game/features/ads/places/PendingGifts.h"
#include "game/features/shop/screen/ShopScreen.h"
#include "game/foundation/Localization.h"
#include "game/levelplay/LeaveViews.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"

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

template <class E> void QuickShop::Tell(const Offer& offer, E event) const {
    const economy::Purchase& sold = *offer.item.Purchase;
    event.Location = offer.location;
    event.ShopItemIdentifier = offer.item.Identifier;
    if (auto* iap = dynamic_cast<const IAPPurchase*>(&sold)) event.IAPIdentifier = FullIdentifierOf(*iap);
    event.Rewards = RewardsText(sold.Rewards);
    needs.analytics.LogEvent(std::move(event));
}

void QuickShop::Fill(QuickShopWidget& widget) {
    auto* item = OfferAt(widget.location);
    widget.GetObject().SetActive(item != nullptr);
    if (!item) return;
    widget.rewards->Promise(needs.inventory, BoughtItems::InInventory(item->Purchase->Rewards), true);
    const auto about = CatalogItemMetaData::Of(item->Identifier);
    if (auto* title = widget.GetObject().FindChild("title"))
        title->Get<ui::UILabel>()->SetText(about ? L::Get(about->Title()) : L::Get("Refill"));
    if (widget.words) widget.words->SetText(about ? L::Get(about->description) : "");
    if (widget.picture && about) widget.picture->SetSprite(about->imageSpriteName);
    const Offer offer{widget.location, *item};
    ShowPrice(widget, offer.item);
    widget.priced =
        On(needs.store.products.StoreProductsUpdated, [this, &widget, offer] { ShowPrice(widget, offer.item); });
    widget.clicked = On(widget.OnPurchaseButtonClicked, [this, offer] {
        if (purchase.IsTerminated()) purchase.Start(Buy(offer));
    });
    // Whoever gets enough to go on with his level, here or in the shop, does so as always.
    if (widget.location == OutOfMoves)
        widget.gained = On(needs.inventory.InventoryChanged, [this, &widget](const ItemChangeInfo& change) {
            if (change.Item == InventoryItem::Coin && HasEnoughCoins()) widget.GetObject().SetActive(false);
        });
    Tell(offer, QuickShopShownEvent{});
}

void QuickShop::ShowPrice(QuickShopWidget& widget, const CatalogItem& item) const {
    const bool isForCoins = dynamic_cast<const CoinPurchase*>(item.Purchase.get());
    auto* forMoney = dynamic_cast<const IAPPurchase*>(item.Purchase.get());
    widget.buyButton->SetTitle(isForCoins ? ""
                               : forMoney ? needs.store.products.GetFormattedPrice(FullIdentifierOf(*forMoney))
                                          : needs.shop.GetPriceWithSign(*item.Purchase));
    widget.buyButton->SetPrice(item.CoinPrice());
}

Routine<> QuickShop::Buy(Offer offer) {
    auto& sold = offer.item.Purchase;
    sold = sold->With(BoughtItems::GivenFor(sold->Rewards, needs.inventory));
    Tell(offer, QuickShopBuyStartedEvent{});
    auto all = sold->Rewards;
    if (offer.PlaysOn())  // the moves come with the payment, whenever that is
        all.push_back(needs.pending.AsGameItem({InventoryItem::ExtraMoves, needs.moves.GetMovesToAdd()}));
    const auto result =
        co_await needs.shop.Purchase(sold->With(all), offer.PlaysOn() ? "OutOfMovesQuickRefill" : "QuickShop");
    if (!result.Success) co_return co_await ShowArrived();  // it may have come while he read that it will
    Tell(offer, QuickShopBuyPurchasedEvent{});
    co_await needs.bought.Show(sold->Rewards);
    PlayOn();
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
    if (IsAsked() && !needs.screen.IsOpen()) co_await needs.late.Show(needs.views);
    PlayOn();
}

bool QuickShop::IsAsked() const { return outOfMoves && !outOfMoves->IsClosing(); }

void QuickShop::PlayOn() {
    const int moves = needs.pending.MovesNow();
    if (IsAsked() && moves > 0)
        needs.leaveViews.AdditionalReasonTriggered.Raise({moves, true, levelplay::ContinueType::Purchase});
}

}  // namespace features::quick_shop
