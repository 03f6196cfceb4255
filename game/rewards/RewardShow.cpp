/*
 * Shows the player his rewards, either in a BasicRewardView or as single items that pop up in the
 * world. A factory checks the reward data and wraps it in a flow, whose Run plays the show later.
 * The flows share ownership of the data but only refer to their factory or to QuickRewards, which
 * therefore have to outlive them.
 */
#include "game/rewards/RewardShow.h"

#include "engine/base/ClassName.h"
#include "game/economy/Inventory.h"

namespace rewards {

std::vector<ItemAmount> GetSortedRewards(std::vector<ItemAmount> rewards) {
    static constexpr std::array<std::string_view, 5> first{InventoryItem::Life, InventoryItem::UnlimitedLives,
                                                           InventoryItem::Coin, InventoryItem::Star,
                                                           InventoryItem::DoubleStars};
    // Sorts by the position in the list above. An item that isn't in it gets the end, which is
    // greater than all positions, and the stable sort keeps such items in their order: X, Star, Y,
    // Coin become Coin, Star, X, Y.
    std::ranges::stable_sort(rewards, {}, [](auto& item) { return std::ranges::find(first, item.ItemId); });
    return rewards;
}

// The parameters are taken by value because the coroutine still uses them after it was suspended,
// when a caller's temporaries may be gone.
Routine<> RewardShow::Run(std::shared_ptr<DefaultRewardData> data, BasicRewardView::Steps steps,
                          std::string viewTemplate) {
    auto gift = std::dynamic_pointer_cast<DefaultGiftRewardData>(data);
    if (data->Transaction->GetItems().empty()) {  // such as what only a later version knows
        // No view will be made to take over the gift's object, so it is removed here.
        // RewardFlowEnded isn't raised on this path.
        if (gift && gift->CustomVisualGift) gift->CustomVisualGift->GetSceneObject().Destroy();
        co_return;
    }
    auto& view = Create<BasicRewardView>(viewTemplate);
    view.BlockOtherViews = gift ? gift->BlockOtherViews : data->BlockOtherViews;
    const auto reward = data->Transaction;
    reward->BeginShow();
    // The gift is moved away here, so whatever is needed of it has to be read before, as
    // BlockOtherViews is.
    view.Initialize(inventory, visualInventory, GetSortedRewards(reward->GetItems()), std::move(gift), steps);
    views::ScopedView closes{&view};
    const std::any result = co_await views.ShowViewAndWait(view);
    // With a pointer, any_cast gives null for another type instead of throwing, so any other
    // result just ends the flow without the event.
    if (std::any_cast<BasicRewardView::HasShownAll>(&result)) RewardFlowEnded.Raise(data->Context);
}

// Refuses null, data of another type and data without a transaction. It is called when a flow is
// created, so the mistake shows up there and not in the middle of a show.
template <class T> static std::shared_ptr<T> As(const std::shared_ptr<IRewardData>& rewardData) {
    auto data = std::dynamic_pointer_cast<T>(rewardData);
    if (data && data->Transaction) return data;
    const IRewardData* given = rewardData.get();
    throw std::invalid_argument("Unexpected reward data type " + (given ? engine::ClassName(typeid(*given)) : ""));
}

std::shared_ptr<IRewardFlow> BasicRewardFlowFactory::CreateRewardFlow(std::shared_ptr<IRewardData> rewardData) {
    struct Flow : IRewardFlow {
        Flow(BasicRewardFlowFactory& factory, std::shared_ptr<DefaultRewardData> data)
            : factory(factory), data(std::move(data)) {}
        Routine<> Run() override { return factory.show.Run(data, factory.steps, factory.viewTemplate); }
        BasicRewardFlowFactory& factory;
        const std::shared_ptr<DefaultRewardData> data;
    };
    return std::make_shared<Flow>(*this, As<DefaultRewardData>(rewardData));
}

std::shared_ptr<IRewardFlow> QuickRewardFlowFactory::CreateRewardFlow(std::shared_ptr<IRewardData> rewardData) {
    struct Flow : IRewardFlow {
        Flow(QuickRewards& rewards, std::shared_ptr<QuickRewardData> data) : rewards(rewards), data(std::move(data)) {}
        Routine<> Run() override {
            const auto items = data->Transaction->GetItems();
            // A single item appears right at the spot. Three appear at (-25, 0), (25, -60) and
            // (-25, -120) from it, 0.3 seconds apart; the flow also waits that long after the
            // last.
            float side = items.size() > 1 ? -25 : 0, lower = 0;
            for (auto& item : items) {
                rewards.Spawn(item, data->WorldPos + Vec3(side, -lower, 0),
                              data->Layer < 1 ? std::nullopt : std::optional(data->Layer));
                side = -side;
                lower += 60;  // than the one before, which would cover it
                co_await Wait{0.3f};
            }
        }
        QuickRewards& rewards;
        const std::shared_ptr<QuickRewardData> data;
    };
    return std::make_shared<Flow>(quickRewards, As<QuickRewardData>(rewardData));
}

}  // namespace rewards
