#pragma once

// What the game needs and nobody has built yet. Each of these serves only while no other class offers the same, so who
// builds the real one just deletes it here. `garden --list-services` shows which are in use.

#include "game/composition/Container.h"
#include "game/economy/Inventory.h"
#include "game/economy/Rewards.h"
#include "game/economy/Shop.h"
#include "game/foundation/Localization.h"
#include "game/views/Presentation.h"

namespace standins {

using composition::StandIn;

class COMPONENT() NotEnoughCoinsView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> text;
};

// Sells what is paid in coins. Who has too few coins is told so, and offered none.
class Shop : public StandIn, public economy::IShop {
public:
    Shop(economy::InventoryService& inventory, economy::GameItemsDistributor& items, views::IViewPresentation& views)
        : inventory(inventory), items(items), views(views) {}

    Routine<economy::PurchaseResult> Purchase(std::shared_ptr<economy::Purchase> purchase, std::string tag) override {
        auto* price = dynamic_cast<economy::CoinPurchase*>(purchase.get());
        if (!price) throw std::invalid_argument("Purchase handler could not be found");
        const int missing = price->CoinPrice - inventory.Coins();
        if (missing > 0) {
            auto& view =
                engine::Resources::Load<engine::Template>("Shop/NotEnoughCoinsView")->Create<NotEnoughCoinsView>();
            view.text->SetText(L::Format("You need {0} more coins. Win levels to earn some!", missing));
            co_await views.ShowViewAndWait(view);
            co_return economy::PurchaseResult{false};
        }
        inventory.Consume(economy::InventoryItem::Coin, price->CoinPrice, tag);
        items.GiveItems(purchase->Rewards, {.AnalyticsTag = tag});
        co_return economy::PurchaseResult{true};
    }

private:
    economy::InventoryService& inventory;
    economy::GameItemsDistributor& items;
    views::IViewPresentation& views;
};

// Rewards come out in the middle of the screen and fly to their counters.
class PlainRewardFlowFactory : public StandIn, public economy::IRewardFlowFactory {
public:
    std::shared_ptr<economy::IRewardFlow> CreateRewardFlow(std::shared_ptr<economy::IRewardData> rewardData) override {
        struct Flow : economy::IRewardFlow {
            explicit Flow(std::shared_ptr<economy::IRewardData> data) : data(std::move(data)) {}
            Routine<> Run() override {
                return data->Transaction->Animate([](auto&) { return Vec3(0); });
            }
            const std::shared_ptr<economy::IRewardData> data;
        };
        return std::make_shared<Flow>(std::move(rewardData));
    }
};

}  // namespace standins
