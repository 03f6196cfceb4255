#include "game/economy/Shop.h"

#include "game/analytics/Analytics.h"
#include "game/economy/Inventory.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"

namespace economy {

static std::string TextOf(const std::vector<GameItem>& rewards) {  // Coinx1000,BoosterBombx2
    std::string text;
    for (auto& reward : rewards) text += fmt::format("{}{}x{}", text.empty() ? "" : ",", reward.ItemId, reward.Amount);
    return text;
}

template <class E> static E About(const Purchase& purchase, const std::string& tag) {
    E event;
    event.Tag = tag;
    event.Reward = TextOf(purchase.Rewards);
    event.CurrencyType = purchase.PurchaseTypeName();
    return event;
}

IPurchaseHandler* Shop::Find(const economy::Purchase& purchase) const {
    const auto found = handlers.find(typeid(purchase));
    return found == handlers.end() ? nullptr : found->second;
}

Routine<PurchaseResult> Shop::Purchase(std::shared_ptr<economy::Purchase> purchase, std::string analyticsTag) {
    if (purchase->Rewards.empty() && !purchase->isGivenByBuyer) {  // somebody has configured it so
        Log::Error("Shop", "GameItems cannot be empty to start a purchase. ({})", analyticsTag);
        co_return PurchaseResult{};
    }
    analytics.LogEvent(About<ShopPurchaseStartedEvent>(*purchase, analyticsTag));
    auto* handler = Find(*purchase);
    if (!handler)
        throw std::invalid_argument(
            fmt::format("Purchase handler with currency type `{}` could not be found", purchase->PurchaseTypeName()));
    const auto paid = co_await handler->Purchase(purchase, analyticsTag);
    if (paid.Success) {
        const PurchaseInfoDto info{analyticsTag, paid.TransactionDataId, paid.SessionId};
        if (!paid.AreRewardsGiven) items.GiveItems(purchase->Rewards, info);
        LogPurchaseCompleted(*purchase, info, false);
    }
    co_return PurchaseResult{paid.Success};
}

std::string Shop::GetFormattedPrice(const economy::Purchase& purchase) const {
    auto* handler = Find(purchase);
    return handler ? handler->GetFormattedPrice(purchase) : "";
}

std::string Shop::GetPriceWithSign(const economy::Purchase& purchase) const {
    if (dynamic_cast<const FreePurchase*>(&purchase)) return L::Get("FREE");
    const char* sign = dynamic_cast<const CoinPurchase*>(&purchase)   ? "[C] "
                       : dynamic_cast<const StarPurchase*>(&purchase) ? "[S] "
                                                                      : "";
    return sign + GetFormattedPrice(purchase);
}

StoreProduct Shop::GetProduct(const economy::Purchase& purchase) const {
    auto* handler = Find(purchase);
    return handler ? handler->GetProduct(purchase) : StoreProduct{};
}

float Shop::GetPrice(const economy::Purchase& purchase) const {
    auto* handler = Find(purchase);
    return handler ? handler->GetPrice(purchase) : 0;
}

float Shop::GetPricePerItem(const economy::Purchase& purchase) const {
    int64_t items = 0;
    for (auto& reward : purchase.Rewards) items += reward.Amount;
    return GetPrice(purchase) / static_cast<float>(items == 0 ? 1 : items);
}

// The settings are for all versions: nobody pays for what this one can't give him.
bool Shop::IsOffered(const economy::Purchase& purchase) const {
    auto* handler = Find(purchase);
    const bool canBeGiven = std::ranges::all_of(
        purchase.Rewards, [this](auto& reward) { return reward.Amount >= 0 && items.CanGive(reward); });
    const bool holdsSomething = std::ranges::any_of(purchase.Rewards, [](auto& reward) { return reward.Amount > 0; });
    return handler && canBeGiven && holdsSomething && handler->GetPrice(purchase) >= 0 && handler->IsOffered(purchase);
}

void Shop::LogPurchaseCompleted(const economy::Purchase& purchase, const PurchaseInfoDto& info, bool isDeferred) const {
    auto event = About<ShopPurchaseCompletedEvent>(purchase, info.AnalyticsTag);
    event.DeferredPurchase = isDeferred;
    if (!info.SessionId.empty()) event.PurchaseSessionId = info.SessionId;
    if (!info.TransactionDataId.empty()) event.TransactionId = info.TransactionDataId;
    analytics.LogEvent(event);
}

std::string InventoryPurchaseHandler::GetFormattedPrice(const economy::Purchase& purchase) const {
    return L::FormatNumber(priceOf(purchase));
}

Routine<CompletedPurchaseResult> InventoryPurchaseHandler::Purchase(std::shared_ptr<economy::Purchase> purchase,
                                                                    std::string analyticsTag) {
    const int price = priceOf(*purchase);
    if (price < 0) co_return CompletedPurchaseResult{};  // he would be paid for it
    const auto canAfford = [&] { return inventory.GetAmount(item) >= price; };
    const auto isAllowed = [&] {
        return (!purchase->isStillOffered || purchase->isStillOffered()) &&
               std::ranges::all_of(CanMakePurchase, [&](auto& agrees) { return agrees(*purchase); });
    };
    if (!isAllowed()) co_return CompletedPurchaseResult{};  // before he pays for coins that he can't spend on it
    if (!canAfford() && TryGetMore) co_await TryGetMore(price);
    if (!canAfford() || !isAllowed()) co_return CompletedPurchaseResult{};
    inventory.Consume(item, price, analyticsTag);
    co_return CompletedPurchaseResult{.Success = true};
}

}  // namespace economy
