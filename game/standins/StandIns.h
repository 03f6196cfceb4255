#pragma once

// What the game needs and nobody has built yet. Each of these serves only while no other class offers the same, so who
// builds the real one just deletes it here. `garden --list-services` shows which are in use.

#include "engine/device/Plugin.h"
#include "game/composition/SystemComposer.h"
#include "game/economy/Inventory.h"
#include "game/economy/QuickRewards.h"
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

// Sells what is paid in coins, or in the phone's store. Who has too few coins is told so, and offered none; a purchase
// that the store completes later is lost.
class Shop : public StandIn, public economy::IShop {
public:
    Shop(economy::InventoryService& inventory, economy::GameItemsDistributor& items, views::IViewPresentation& views)
        : inventory(inventory), items(items), views(views) {}

    std::string GetFormattedPrice(const std::string& iapIdentifier) const override {
        auto& billing = *engine::Plugin::Find("Billing");
        for (auto& product : billing.Invoke("products", {}).Items())
            if (product["id"].Text() == iapIdentifier) return product["formattedPrice"].Text();
        billing.Call("fetchProducts", Json(Json::Array{Json::Object{{"id", iapIdentifier}, {"type", "consumable"}}}));
        return {};
    }

    Routine<economy::PurchaseResult> Purchase(std::shared_ptr<economy::Purchase> purchase, std::string tag) override {
        if (auto inStore = std::dynamic_pointer_cast<economy::IAPPurchase>(purchase))
            co_return co_await PurchaseInStore(inStore, tag);
        auto* price = dynamic_cast<economy::CoinPurchase*>(purchase.get());
        if (!price) throw std::invalid_argument("Purchase handler could not be found");
        const int missing = price->CoinPrice - inventory.Coins();
        if (missing > 0) {
            auto& view = Create<NotEnoughCoinsView>("Shop/NotEnoughCoinsView");
            view.text->SetText(L::Format("You need {0} more coins. Win levels to earn some!", missing));
            co_await views.ShowViewAndWait(view);
            co_return economy::PurchaseResult{false};
        }
        inventory.Consume(economy::InventoryItem::Coin, price->CoinPrice, tag);
        items.GiveItems(purchase->Rewards, {.AnalyticsTag = tag});
        co_return economy::PurchaseResult{true};
    }

private:
    Routine<economy::PurchaseResult> PurchaseInStore(std::shared_ptr<economy::IAPPurchase> purchase, std::string tag) {
        auto& billing = *engine::Plugin::Find("Billing");
        std::string order;
        bool isOver = false;
        On told{billing.Told, [&](const std::string& what, const Json& data) {
                    if (data["productId"].Text() != purchase->IAPIdentifier || what == "purchaseConfirmed") return;
                    if (what == "purchasePending") order = data["transactionId"].Text();
                    isOver = true;
                }};
        billing.Call("purchase", purchase->IAPIdentifier);
        while (!isOver) co_await Frame{};
        if (order.empty()) co_return economy::PurchaseResult{false};
        items.GiveItems(purchase->Rewards, {.AnalyticsTag = tag, .TransactionDataId = order, .SessionId = order});
        billing.Call("confirm", order);
        co_return economy::PurchaseResult{true};
    }

    economy::InventoryService& inventory;
    economy::GameItemsDistributor& items;
    views::IViewPresentation& views;
};

class COMPONENT() PlainRewardView : public views::UIView {
public:
    FIELD() Handle<economy::RewardGrid> grid;
};

// Shows what there is for a moment, or until a tap; then it flies to the counters.
class PlainRewardFlowFactory : public StandIn, public economy::IRewardFlowFactory {
public:
    PlainRewardFlowFactory(economy::InventoryService& inventory, economy::QuickRewards& quickRewards,
                           views::IViewPresentation& views)
        : inventory(inventory), quickRewards(quickRewards), views(views) {}

    std::shared_ptr<economy::IRewardFlow> CreateRewardFlow(std::shared_ptr<economy::IRewardData> rewardData) override {
        struct Flow : economy::IRewardFlow {
            Flow(PlainRewardFlowFactory& factory, std::shared_ptr<economy::IRewardData> data)
                : factory(factory), data(std::move(data)) {}
            Routine<> Run() override {
                auto quick = std::dynamic_pointer_cast<economy::QuickRewardData>(data);
                return quick ? factory.ShowQuickly(quick) : factory.Show(data);
            }
            PlainRewardFlowFactory& factory;
            const std::shared_ptr<economy::IRewardData> data;
        };
        return std::make_shared<Flow>(*this, std::move(rewardData));
    }

private:
    Routine<> Show(std::shared_ptr<economy::IRewardData> data) {
        constexpr float seconds = 1.5f;
        const auto items = data->Transaction->GetItems();
        if (items.empty()) co_return;
        auto& made = Create<PlainRewardView>("CustomRewardFlows/PlainRewardView");
        Handle<PlainRewardView> view = &made;
        view->grid->Initialize(inventory, items, true);
        if (auto gift = std::dynamic_pointer_cast<economy::DefaultGiftRewardData>(data))
            view->BlockOtherViews = gift->BlockOtherViews;
        views.ShowView(*view);
        views::ScopedView closes{view};
        co_await Wait{seconds, true};
        co_await data->Transaction->Animate([view](const std::string& item) {
            if (!view) return Vec3(0);
            const Vec3 place = view->grid->GetSlotPosition(item);
            view->grid->RemoveSlotItem(item);
            return place;
        });
    }
    Routine<> ShowQuickly(std::shared_ptr<economy::QuickRewardData> data) {
        for (auto& item : data->Transaction->GetItems())
            co_await quickRewards.Show(item, data->WorldPos,
                                       data->Layer < 1 ? std::nullopt : std::optional(data->Layer));
    }
    economy::InventoryService& inventory;
    economy::QuickRewards& quickRewards;
    views::IViewPresentation& views;
};

}  // namespace standins
