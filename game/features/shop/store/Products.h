#pragma once

// What is sold for money: configured here, priced by the phone's store. Until the store has told a product's price it
// can't be bought.

#include "game/foundation/Configuration.h"
#include "game/foundation/JsonSerializer.h"

namespace features::store {

struct InAppProductSaleInfo {
    KEY("Amount") int Amount = 0;
    KEY("PercentageOff") int PercentageOff = 0;
};
struct InAppProductCorvaneInfo {
    KEY("Identifier") std::string Identifier;  // "c1"; the store knows it as com.garden.rose.iap.c1
    KEY("Title") std::string Title;
    KEY("Price") double Price = 0;  // for statistics; the player pays what the store says
    KEY("CurrencyCode") std::string CurrencyCode;
    KEY("Description") std::string Description;
    KEY("FormattedPrice") std::string FormattedPrice;  // out of moves, this is shown until the store has told its own
    KEY("Amount") int Amount = 0;
    KEY("OnSale") std::optional<InAppProductSaleInfo> OnSale;
    KEY("ProductType") std::string ProductType = "Consumable";  // or Non-Consumable, Auto-Renewable Subscription

    static std::string FullIdentifier(const std::string& identifier);  // as the store knows it; none for none
    std::string FullIdentifier() const { return FullIdentifier(Identifier); }
    int RealAmount() const { return OnSale ? OnSale->Amount : Amount; }
    int PriceInCents() const { return static_cast<int>(std::lround(Price * 100)); }
};
struct CONFIG("IAPConfig") IAPConfig {
    KEY("InAppProducts") std::vector<InAppProductCorvaneInfo> InAppProducts;
};

// The app's package without a last part that names its store, and ".iap.".
std::string GetIdentifierPrefix(const std::string& bundleIdentifier, const std::string& store);

struct ProductStoreInfo {
    std::string ProductIdentifier, Title, CurrencyCode, FormattedPrice;
    double Price = 0;  // in that currency
};

struct InAppProduct {
    InAppProductCorvaneInfo CorvaneInfo;
    std::optional<ProductStoreInfo> StoreInfo;
    std::string Identifier() const { return CorvaneInfo.FullIdentifier(); }
    const std::string& Title() const {  // in the player's language, once the store has told it
        return StoreInfo && !StoreInfo->Title.empty() ? StoreInfo->Title : CorvaneInfo.Title;
    }
};

class Products {
public:
    Event<> StoreProductsUpdated;

    void UpdateFromConfig(const IAPConfig& config);  // an empty list changes nothing
    void UpdateFromStoreInfo(const std::vector<ProductStoreInfo>& infos);

    // False until the store has answered for what is configured now, with a price for all that it sells.
    bool HasStoreReadyProducts() const { return isUpToDate; }
    const InAppProduct* Find(const std::string& full) const;                      // maybe without a price
    const InAppProduct* GetProductFromIdentifier(const std::string& full) const;  // none without a price
    std::string GetFormattedPrice(const std::string& full) const;  // the store's, else the configured one, else "-"
    const std::vector<InAppProduct>& GetConfigDefinedProducts() const { return products; }

private:
    std::vector<InAppProduct> products;
    std::vector<InAppProduct> dropped;  // no longer configured; who sees one can buy it until the store tells anew
    bool isUpToDate = false;
};

}  // namespace features::store
