#pragma once

// How the player is shown what he has got. Features don't come here: they ask a RewardGiver (game/feature), and the
// composition decides who gets which factory (game/app/Bindings.cpp). All but the quick one play the same show, in which
// some steps are left out:
//
//     gift appears, [tap], opens, things come out, counters appear, [tap], things fly to the counters, pause

#include "game/composition/SystemComposer.h"
#include "game/economy/QuickRewards.h"
#include "game/rewards/RewardView.h"
#include "game/views/Presentation.h"

namespace rewards {

// Lives, coins and stars first, then the others as they come.
std::vector<ItemAmount> GetSortedRewards(std::vector<ItemAmount> rewards);

class RewardShow {
public:
    RewardShow(const InventoryService& inventory, VisualInventory& visualInventory, views::IViewPresentation& views)
        : inventory(inventory), visualInventory(visualInventory), views(views) {}

    Event<const std::string&> RewardFlowEnded;  // with the record's context; not if it was cut short

    // A gift opens first if it is a DefaultGiftRewardData. The template has a BasicRewardView.
    Routine<> Run(std::shared_ptr<DefaultRewardData> data, BasicRewardView::Steps steps, std::string viewTemplate);

private:
    const InventoryService& inventory;
    VisualInventory& visualInventory;
    views::IViewPresentation& views;
};

// Whoever gives rewards on a screen of his own makes one with another template.
class BasicRewardFlowFactory : public IRewardFlowFactory {
public:
    explicit BasicRewardFlowFactory(RewardShow& show) : BasicRewardFlowFactory(show, {}) {}
    BasicRewardFlowFactory(RewardShow& show, BasicRewardView::Steps steps,
                           std::string viewTemplate = "CustomRewardFlows/BasicRewardView")
        : show(show), steps(steps), viewTemplate(std::move(viewTemplate)) {}
    std::shared_ptr<IRewardFlow> CreateRewardFlow(std::shared_ptr<IRewardData> rewardData) override;

private:
    RewardShow& show;
    const BasicRewardView::Steps steps;
    const std::string viewTemplate;
};

// Nothing to tap, but for the gift.
class DefaultGiftRewardFlowFactory final : public BasicRewardFlowFactory {
public:
    explicit DefaultGiftRewardFlowFactory(RewardShow& show)
        : BasicRewardFlowFactory(show, {.tapToOpen = true, .tapToContinue = false, .pauseAtTheEnd = 0.7f}) {}
};

// Each thing pops up where it was earned, now left, now right of it. Only for QuickRewardData.
class QuickRewardFlowFactory final : public IRewardFlowFactory {
public:
    explicit QuickRewardFlowFactory(QuickRewards& quickRewards) : quickRewards(quickRewards) {}
    std::shared_ptr<IRewardFlow> CreateRewardFlow(std::shared_ptr<IRewardData> rewardData) override;

private:
    QuickRewards& quickRewards;
};

// For features that do both.
class MixedRewardFlowFactory final : public IRewardFlowFactory {
public:
    MixedRewardFlowFactory(IRewardFlowFactory& quickRewardFlowFactory, IRewardFlowFactory& basicRewardFlowFactory)
        : quick(quickRewardFlowFactory), basic(basicRewardFlowFactory) {}
    std::shared_ptr<IRewardFlow> CreateRewardFlow(std::shared_ptr<IRewardData> rewardData) override {
        auto& factory = std::dynamic_pointer_cast<QuickRewardData>(rewardData) ? quick : basic;
        return factory.CreateRewardFlow(std::move(rewardData));
    }

private:
    IRewardFlowFactory &quick, &basic;
};

struct RewardShowSystem : composition::SystemComposer {
    struct Needs {
        InventoryService& inventory;
        VisualInventory& visualInventory;
        views::IViewPresentation& views;
    } needs;
    PROVIDES RewardShow show{needs.inventory, needs.visualInventory, needs.views};
};

}  // namespace rewards
