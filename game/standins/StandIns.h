#pragma once

// What the game needs and nobody has built yet. Each of these serves only while no other class offers the same, so who
// builds the real one just deletes it here. `garden --list-services` shows which are in use.

#include "game/composition/SystemComposer.h"
#include "game/economy/Inventory.h"
#include "game/economy/QuickRewards.h"
#include "game/economy/Rewards.h"
#include "game/views/Presentation.h"

namespace standins {

using composition::StandIn;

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
