#pragma once

// Gifts that are told of among the sales of the shop, for nothing. Their feature gives them itself, with a show of its own.
//
//     GiftSales sales{needs.items, needs.shop};
//     sales.Tell(gifts, "ClaimSeasonPassReward");

#include "game/economy/Shop.h"

namespace features {

using namespace economy;

class GiftSales final : public ISupportedGameItems {
public:
    GiftSales(GameItemsDistributor& items, IShop& shop) : shop(shop) { items.RegisterSupportedGameItems(*this); }

    void Tell(const std::vector<ItemAmount>& gifts, std::string tag) {
        if (gifts.empty()) return;
        auto sale = std::make_shared<FreePurchase>();
        for (auto& gift : gifts) sale->Rewards.push_back({given, gift.ItemId, gift.Amount});
        telling.Start([](this auto, IShop& shop, std::shared_ptr<Purchase> sale, std::string tag) -> Routine<> {
            co_await shop.Purchase(std::move(sale), std::move(tag));
        }(shop, sale, std::move(tag)));
    }

    bool IsItemSupported(const GameItem& item) const override { return item.ItemType == given; }
    void GiveItems(const std::vector<GameItem>&, const PurchaseInfoDto&) override {}

private:
    static constexpr auto given = "Given";
    IShop& shop;
    Fiber telling;
};

}  // namespace features
