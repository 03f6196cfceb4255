#pragma once

// Early in the game, the first time a player has no lives left, he gets an hour of unlimited ones.

#include "game/economy/LivesViews.h"
#include "game/levelplay/MainLevels.h"

namespace levelplay {

class COMPONENT() OutOfLivesTutorialView : public views::UIView {
public:
    FIELD() Handle<Object> gift;  // flies to the lives
    BUTTON(ClaimFreeUnlimitedLives) Event<> ClaimedFreeUnlimitedLives;
};

class FreeLivesTutorialFlow final : public economy::IFreeLivesFlow {
public:
    FreeLivesTutorialFlow(economy::InventoryService& inventory, economy::VisualInventory& visualInventory,
                          views::IViewPresentation& views, MainLevelsManager& levels)
        : inventory(inventory), visualInventory(visualInventory), views(views), levels(levels) {}

    std::string Id() override { return "FreeLivesTutorialFlow"; }
    bool CouldBeShown() override;
    Routine<bool> Run() override;

private:
    economy::InventoryService& inventory;
    economy::VisualInventory& visualInventory;
    views::IViewPresentation& views;
    MainLevelsManager& levels;
};

struct OutOfLivesTutorialSystemComposer : composition::SystemComposer {
    struct Needs {
        economy::InventoryService& inventory;
        economy::VisualInventory& visualInventory;
        economy::FreeLivesFlowRegistry& freeLives;
        views::IViewPresentation& views;
        MainLevelsManager& levels;
    } needs;
    FreeLivesTutorialFlow flow{needs.inventory, needs.visualInventory, needs.views, needs.levels};
    composition::Step registerFlow{[this] { needs.freeLives.RegisterFreeLivesFlow(flow); }};
};

}  // namespace levelplay
