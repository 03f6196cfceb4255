#pragma once

// "41/50": the fair's energy in any area of its category, on whatever screen. Today only the board shows it, with a counter of
// its own.

#include "game/economy/VisualInventory.h"
#include "game/feature/MapButton.h"
#include "game/features/fair/merge-board/MergeEnergy.h"
#include "game/ui/Label.h"
#include "game/views/Progress.h"

namespace features::merge_board {

struct MergeEnergyButton {
    const EnergyTracker& energy;
    VisualInventory& shown;
    ButtonAreaRegistration& buttons;
    MapButton button{buttons,
                     {.area = ButtonAreaCategory::MergeEnergy,
                      .look = "MergeBoard/MergeEnergyButton",
                      .created = [this](InventoryLabel& made) { Fill(made); }}};

private:
    void Fill(InventoryLabel& made) const {
        made.AmountChanged = [this, &made] {
            const int amount = shown.GetVisualAmount(InventoryItem::MergeBoardEnergy), most = energy.MaxEnergy();
            made.label->SetText(fmt::format("{}/{}", amount, most));
            made.GetObject().Get<views::AnimatedProgressBar>()->SetFillAmount(
                std::min(static_cast<float>(amount) / static_cast<float>(std::max(most, 1)), 1.0f));
        };
        made.StartListen(shown);
    }
};

}  // namespace features::merge_board
