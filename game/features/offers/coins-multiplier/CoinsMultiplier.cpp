#include "game/features/offers/coins-multiplier/CoinsMultiplier.h"

#include "game/foundation/Localization.h"
#include "game/ui/Label.h"

namespace features::coins_multiplier {

// ---- What is seen ----

void ShopCoinsMultiplierEventStartedView::Initialize(int multiplier) {
    title->SetText(L::Format("x{0} Coins!", multiplier));
    description->SetText(multiplier == 2 ? L::Get("DOUBLE THE COINS!") : L::Format("GET x{0} COINS", multiplier));
}

void ShopCoinsMultiplier::Connect(shop::CoinsMultiplierBadge& badge) {
    badge.Multiplier = [this, &badge] {
        const bool isSign = !badge.timerText;  // on the map: it promises what the shop gives once it is opened
        return isSign && !(event.IsOn() && needs.shop.IsMapOnScreen()) && !needs.shop.IsOpen() ? 1 : Multiplier();
    };
    badge.SecondsLeft = [this] { return event.SecondsLeft(); };
    badge.Tell = [this] {
        if (Multiplier() > 1 && telling.IsTerminated() && assets.AreAssetsReady())
            telling.Start(Tell(needs.views, true));
    };
}

// ---- When it is on ----

void ShopCoinsMultiplier::SetStarted(bool isOn) {
    isStarted = isOn;
    started.Save({.HasStartedFeature = isOn});
    needs.shop.RewardsChanged.Raise();
}

int ShopCoinsMultiplier::Multiplier() const {
    const auto meta = isStarted ? event.Meta() : nullptr;
    return meta ? std::max(1, meta->Multiplier) : 1;
}

Routine<> ShopCoinsMultiplier::Begin(views::IViewPresentation& views) {
    const auto meta = event.Meta();
    const bool givesMore = meta && meta->Multiplier > 1;
    if (isStarted || !event.IsOn() || !givesMore || !IsLevelReached() || !assets.AreAssetsReady()) co_return;
    SetStarted(true);
    co_await Tell(views, false);
}

Routine<> ShopCoinsMultiplier::Tell(views::IViewPresentation& views, bool isInShop) {
    auto& view = startedView.Create();
    view.Initialize(Multiplier());
    const bool wantsShop = co_await views::Ask<bool>(views, view, {{view.UsePressed, true}});
    if (wantsShop && !isInShop) co_await needs.shop.PushAndWait(0);
}

// ---- What it does ----

static bool IsCoin(const GameItem& item) { return item.ItemId == InventoryItem::Coin; }

bool ShopCoinsMultiplier::ShouldModify(const std::vector<GameItem>& rewards) const {
    return Multiplier() > 1 && std::ranges::any_of(rewards, IsCoin);
}

std::vector<GameItem> ShopCoinsMultiplier::Modify(std::vector<GameItem> rewards) const {
    for (auto& item : rewards)
        if (IsCoin(item))
            item.Amount = static_cast<int>(std::min<int64_t>(int64_t{item.Amount} * Multiplier(), INT32_MAX));
    return rewards;
}

bool ShopCoinsMultiplier::IsCoinsForMoney(const Purchase& purchase) {
    return dynamic_cast<const IAPPurchase*>(&purchase) && std::ranges::any_of(purchase.Rewards, IsCoin);
}

}  // namespace features::coins_multiplier
