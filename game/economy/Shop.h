#pragma once

// Everything that is bought, whatever the player pays with:
//
//     auto* item = catalog.GetCatalogItem(CatalogItemIdentifier::ExtraLives);
//     if (item && (co_await shop.Purchase(item->Purchase, "Lives")).Success) …      // the rewards are there

#include "game/composition/SystemComposer.h"
#include "game/economy/GameItems.h"
#include "game/foundation/Configuration.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/Routine.h"

namespace economy {

using namespace foundation;

// What is given, and by its kind how it is paid.
class Purchase {
public:
    virtual ~Purchase() = default;
    KEY("Rewards") std::vector<GameItem> Rewards;
    virtual std::string PurchaseTypeName() const { return ""; }
    int Amount(const std::string& item) const {  // of the first such reward
        auto found = std::ranges::find(Rewards, item, &GameItem::ItemId);
        return found == Rewards.end() ? 0 : found->Amount;
    }
};
class JSONTYPE("CoinPurchase") CoinPurchase : public Purchase {
public:
    KEY("CoinPrice") int CoinPrice = 0;
    std::string PurchaseTypeName() const override { return "Coin"; }
};

class JSONTYPE("IAPPurchase") IAPPurchase : public Purchase {
public:
    KEY("IAPIdentifier") std::string IAPIdentifier;  // of the store's product
    std::string PurchaseTypeName() const override { return "IAP"; }
};

struct PurchaseResult {
    bool Success = false;
};

class IShop {
public:
    virtual ~IShop() = default;
    // Payment and rewards come in the same frame. The tag says where it was bought, for statistics.
    virtual Routine<PurchaseResult> Purchase(std::shared_ptr<economy::Purchase> purchase, std::string analyticsTag) = 0;
    virtual std::string GetFormattedPrice(const std::string& /*iapIdentifier*/) const { return {}; }  // of the store
};

struct CatalogItemIdentifier {
    static constexpr auto Continue = "ShopItemContinue", ExtraLives = "ShopItemExtraLives";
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
    const CatalogItem* GetCatalogItem(const std::string& identifier) const {  // none if it isn't for sale
        auto& items = config->CatalogItems;
        auto found = std::ranges::find(items, identifier, &CatalogItem::Identifier);
        return found == items.end() ? nullptr : &*found;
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
using ShopCatalogSystemBuilder = ShopCatalogSystem;

}  // namespace economy
