#pragma once

// Shows a level's goals for a moment before play, and closes by itself. Not in this game: its goals stand on the start view.

#include "game/foundation/FiberHelper.h"
#include "game/levelplay/Levels.h"
#include "game/match3/visual/CollectGoals.h"
#include "game/views/View.h"

namespace levelplay {

class COMPONENT() LevelObjectiveView : public views::UIView {
public:
    FIELD() Handle<match3::ObjectiveGrid> objectiveGrid;
    FIELD() float displayDuration = 2;
    FIELD() float durationBeforeDismissActive = 0.5f;  // an early tap was meant for something else

    void Initialize(const LevelProxy& level) {
        if (const auto asset = level.GetLevelAsset(); asset && objectiveGrid) objectiveGrid->Initialize(*asset);
    }
    Routine<> Display() {
        co_await Wait{durationBeforeDismissActive};
        canBeDismissed = true;
        co_await FiberHelper::RunWhile(FiberHelper::Wait(displayDuration), [this] { return !isDismissed; });
        if (!IsClosing()) Close();
    }
    HANDLER void DismissClicked() { isDismissed = canBeDismissed; }

private:
    bool canBeDismissed = false, isDismissed = false;
};

}  // namespace levelplay
