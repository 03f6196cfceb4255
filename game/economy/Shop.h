#pragma once

// Everything that is bought, whatever the player pays with: coins, stars, a video, money, or nothing.
//
//     auto* item = catalog.GetCatalogItem(CatalogItemIdentifier::ExtraLives);
//     if (item && (co_await shop.Purchase(item->Purchase, "Lives")).Success) …      // the rewards are there
//
// Whoever has too few coins is offered some first: the purchase waits while he is in the shop. What a button says is
// shop.GetFormattedPrice(*item->Purchase); that is what will be charged.

#include <typeindex>

#include "game/analytics/Events.h"
#include "game/composition/SystemComposer.h"
#include "game/economy/GameItems.h"
#include "game/economy/Lives.h"
#include "game/foundation/Configuration.h"
#include "game/foundation/Routine.h"

namespace economy {

// ---- What is bought ----

// What is given, and by its kind how it is paid.
class Purchase {
public:
    virtual ~Purchase() = default;
    KEY("Rewards") std::vector<GameItem> Rewards;
    bool isGivenByBuyer = false;                       // what is paid for is no item: then there are no rewards
    std::function<bool()> isStillOffered;              // asked when he pays, maybe after a visit to the shop; none: yes
    virtual std::string PurchaseTypeName() const = 0;  // for statistics
    virtual std::shared_ptr<Purchase> Clone() const = 0;

    int Amount(const std::string& item) const {  // of the first such reward
        auto found = std::ranges::find(Rewards, item, &GameItem::ItemId);
        return found == Rewards.end() ? 0 : found->Amount;
    }
    std::shared_ptr<Purchase> With(std::vector<GameItem> rewards) const {  // the same for other rewards
        auto copy = Clone();
        copy->Rewards = std::move(rewards);
        return copy;
    }
};

class JSONTYPE("CoinPurchase") CoinPurchase : public Purchase {
public:
    KEY("CoinPrice") int CoinPrice = 0;
    std::string PurchaseTypeName() const override { return "Coin"; }
    std::shared_ptr<Purchase> Clone() const override { return std::make_shared<CoinPurchase>(*this); }
};
class JSONTYPE("StarPurchase") StarPurchase : public Purchase {
public:
    KEY("StarPrice") int StarPrice = 0;
    std::string PurchaseTypeName() const override { return "star"; }
    std::shared_ptr<Purchase> Clone() const override { return std::make_shared<StarPurchase>(*this); }
};
class JSONTYPE("IAPPurchase") IAPPurchase : public Purchase {
public:
    KEY("IAPIdentifier") std::string IAPIdentifier;  // of the store's product, without the game's own prefix
    bool isSoldOnce = false;                         // who will pay later for one is told so, and pays for no second
    std::string PurchaseTypeName() const override { return "IAP"; }
    std::shared_ptr<Purchase> Clone() const override { return std::make_shared<IAPPurchase>(*this); }
};
class JSONTYPE("RewardedVideoPurchase") RewardedVideoPurchase : public Purchase {
public:
    KEY("RewardedVideoContext") std::string RewardedVideoContext;  // where it is offered, such as "Shop"
    std::string PurchaseTypeName() const override { return "RewardedVideo"; }
    std::shared_ptr<Purchase> Clone() const override { return std::make_shared<RewardedVideoPurchase>(*this); }
};
class JSONTYPE("FreePurchase") FreePurchase : public Purchase {
public:
    std::string PurchaseTypeName() const override { return "Free"; }
    std::shared_ptr<Purchase> Clone() const override { return std::make_shared<FreePurchase>(*this); }
};

struct PurchaseResult {
    bool Success = false;
};

// What is sold for money, as statistics name it; nothing for all else.
struct StoreProduct {
    std::string Identifier;  // as the store knows it
    int PriceInCents = 0;    // as it is configured, whatever the player's store takes
};

class IShop {
public:
    virtual ~IShop() = default;
    // Payment and rewards come in the same frame. The tag says where it was bought, for statistics.
    virtual Routine<PurchaseResult> Purchase(std::shared_ptr<economy::Purchase> purchase, std::string analyticsTag) = 0;
    // As a button shows it: 90, or 4,99 €; "-" while the store has not told. Nothing for what costs nothing.
    virtual std::string GetFormattedPrice(const economy::Purchase&) const { return {}; }
    virtual StoreProduct GetProduct(const economy::Purchase&) const { return {}; }
};

// The screen with all that is for sale.
class IShopScreen {
public:
    virtual ~IShopScreen() = default;
    // Nothing happens while it is open. Whoever needs so many coins is brought back once he has them; 0: when he likes.
    virtual void Push(int coinsNeeded) = 0;
    virtual Routine<> PushAndWait(int coinsNeeded) = 0;
};

// ---- How it is paid ----

struct CompletedPurchaseResult {
    bool Success = false;
    std::string TransactionDataId, SessionId;  // of the store
    bool AreRewardsGiven = false;              // with the payment; else the shop gives them
};

// Takes the payment of one kind of purchase.
class IPurchaseHandler {
public:
    virtual ~IPurchaseHandler() = default;
    virtual Routine<CompletedPurchaseResult> Purchase(std::shared_ptr<economy::Purchase> purchase,
                                                      std::string analyticsTag) = 0;
    virtual float GetPrice(const economy::Purchase&) const { return 0; }
    virtual std::string GetFormattedPrice(const economy::Purchase&) const { return {}; }
    virtual bool IsOffered(const economy::Purchase&) const { return true; }  // now
    virtual StoreProduct GetProduct(const economy::Purchase&) const { return {}; }
};

struct EVENT() ShopPurchaseEvent {
    std::string Tag, Reward, CurrencyType;
};
// This event is sent when a shop purchase is started.
struct EVENT("shopPurchaseStarted", "Shop") ShopPurchaseStartedEvent : ShopPurchaseEvent {};
// This event is sent when a shop purchase has completed.
struct EVENT("shopPurchaseCompleted", "Shop") ShopPurchaseCompletedEvent : ShopPurchaseEvent {
    bool DeferredPurchase = false;  // paid in an earlier run, or after the player had gone on
    std::optional<std::string> PurchaseSessionId, TransactionId;
    std::optional<std::string> IAPIdentifier;  // stays empty: the transaction names the product
};

class Shop final : public IShop {
public:
    Shop(GameItemsDistributor& items, analytics::IAnalytics& analytics) : items(items), analytics(analytics) {}

    template <class P> void RegisterPurchaseHandler(IPurchaseHandler& handler) {
        if (!handlers.emplace(typeid(P), &handler).second)
            throw std::invalid_argument(fmt::format("A purchase handler with currency type `{}` has already been added",
                                                    P().PurchaseTypeName()));
    }
    Routine<PurchaseResult> Purchase(std::shared_ptr<economy::Purchase> purchase, std::string analyticsTag) override;
    std::string GetFormattedPrice(const economy::Purchase& purchase) const override;
    // With its sign, so that nobody takes coins for money: "[C] 90".
    std::string GetPriceWithSign(const economy::Purchase& purchase) const;
    StoreProduct GetProduct(const economy::Purchase& purchase) const override;
    float GetPrice(const economy::Purchase& purchase) const;
    float GetPricePerItem(const economy::Purchase& purchase) const;
    bool IsOffered(const economy::Purchase& purchase) const;

    void LogPurchaseCompleted(const economy::Purchase& purchase, const PurchaseInfoDto& info, bool isDeferred) const;

private:
    IPurchaseHandler* Find(const economy::Purchase& purchase) const;
    GameItemsDistributor& items;
    analytics::IAnalytics& analytics;
    std::unordered_map<std::type_index, IPurchaseHandler*> handlers;
};

// Paid with what the player owns. Whoever has too little of it is offered more, and then asked again.
class InventoryPurchaseHandler final : public IPurchaseHandler {
public:
    using PriceOf = std::function<int(const economy::Purchase&)>;
    InventoryPurchaseHandler(InventoryService& inventory, std::string item, PriceOf priceOf)
        : inventory(inventory), item(std::move(item)), priceOf(std::move(priceOf)) {}

    std::function<Routine<>(int price)> TryGetMore;                              // none: then he can't buy it
    std::vector<std::function<bool(const economy::Purchase&)>> CanMakePurchase;  // all have to agree

    Routine<CompletedPurchaseResult> Purchase(std::shared_ptr<economy::Purchase> purchase,
                                              std::string analyticsTag) override;
    float GetPrice(const economy::Purchase& purchase) const override { return static_cast<float>(priceOf(purchase)); }
    std::string GetFormattedPrice(const economy::Purchase& purchase) const override;

private:
    InventoryService& inventory;
    const std::string item;
    const PriceOf priceOf;
};

struct FreePurchaseHandler final : IPurchaseHandler {
    Routine<CompletedPurchaseResult> Purchase(std::shared_ptr<economy::Purchase>, std::string) override {
        co_return CompletedPurchaseResult{.Success = true};
    }
};

struct PurchasingSystem : composition::SystemComposer {
    struct Needs {
        InventoryService& inventory;
        GameItemsDistributor& items;
        analytics::IAnalytics& analytics;
        LivesManager& lives;
    } needs;
    PROVIDES Shop shop{needs.items, needs.analytics};
    InventoryPurchaseHandler coins{needs.inventory, InventoryItem::Coin, [](auto& purchase) {
                                       return dynamic_cast<const CoinPurchase&>(purchase).CoinPrice;
                                   }};
    InventoryPurchaseHandler stars{needs.inventory, InventoryItem::Star, [](auto& purchase) {
                                       return dynamic_cast<const StarPurchase&>(purchase).StarPrice;
                                   }};
    FreePurchaseHandler free;
    composition::Step handlers{[this] {
        shop.RegisterPurchaseHandler<CoinPurchase>(coins);
        shop.RegisterPurchaseHandler<StarPurchase>(stars);
        shop.RegisterPurchaseHandler<FreePurchase>(free);
        coins.CanMakePurchase.push_back([this](auto& purchase) {  // more lives are of no use while none is lost
            return purchase.Amount(InventoryItem::ExtraLives) == 0 || !needs.lives.HasUnlimitedLives();
        });
    }};
};

// ---- What is always for sale ----

struct CatalogItemIdentifier {
    static constexpr auto Continue = "ShopItemContinue", ExtraLives = "ShopItemExtraLives";
    static std::string RestoreDailyProgress(int days) {
        return fmt::format("DailyRewardRestoreProgress{}Day{}", days, days == 1 ? "" : "s");
    }
};
struct CatalogItem {
    KEY("Identifier") std::string Identifier;
    KEY("Category") std::string Category;
    KEY("Purchase") std::shared_ptr<economy::Purchase> Purchase;

    int CoinPrice() const {  // 0 where it is not paid in coins
        auto* coins = dynamic_cast<const CoinPurchase*>(Purchase.get());
        return coins ? coins->CoinPrice : 0;
    }
};
struct CONFIG("ShopCatalogConfig") ShopCatalogConfig {
    KEY("CatalogItems") std::vector<CatalogItem> CatalogItems;
};

class ShopCatalog {
public:
    explicit ShopCatalog(ConfigGetter<ShopCatalogConfig> config) : config(config) {}
    // None if it isn't for sale, or only to later versions, who can pay in other ways.
    const CatalogItem* GetCatalogItem(const std::string& identifier) const {
        auto& items = config->CatalogItems;
        auto found = std::ranges::find(items, identifier, &CatalogItem::Identifier);
        return found == items.end() || !found->Purchase ? nullptr : &*found;
    }

private:
    const ConfigGetter<ShopCatalogConfig> config;
};
using IShopCatalog = ShopCatalog;

struct ShopCatalogSystem : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
    } needs;
    PROVIDES ShopCatalog shopCatalog{needs.configuration.GetConfiguration<ShopCatalogConfig>()};
};

}  // namespace economy
