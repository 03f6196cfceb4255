#pragma once

// A shop of coin packs alone, those of the catalogue, for a game that has configured no other (ShopScreen.h):
//
//     co_await CoinPackShop({…}).Run(900);                       // closes by itself once he has 900 coins

#include "game/feature/BoughtItems.h"
#include "game/feature/FeatureBundle.h"
#include "game/features/shop/screen/ShopView.h"
#include "game/features/shop/store/Store.h"

namespace features::shop {

class CoinPackShop {
public:
    static constexpr auto Category = "CoinPack";
    struct Services {
        ConfigGetter<ShopCatalogConfig> catalog;
        Shop& shop;
        store::Store& store;
        const InventoryService& inventory;
        const BoughtItems& bought;
        const FeatureBundle& assets;  // those of the shop
        views::IViewPresentation& views;
    };
    explicit CoinPackShop(Services services) : services(services) {}
    Routine<> Run(int coinsNeeded);

private:
    Routine<> WaitForStore();
    const CatalogItem& Find(const std::string& id) const;
    ShopViewItem* Create(const std::string& id) const;
    Routine<> Buy(std::string id, int coinsNeeded);

    const Services services;
    std::vector<CatalogItem> packs;  // as they were when he came
    Handle<ShopView> view;
    Fiber purchase;
};

}  // namespace features::shop
