#pragma once

// What a merge board that is played for goals still wants (LevelAttempt.h): a slot for each, which is ticked off in the end.
//
//     GoalPanel panel(area, game.Pieces(), *level.GetData<MergeLevelGoals>("mGoals"));
//     co_await board.FlyAway(piece, panel.PlaceOf("Rose3"));
//     panel.Collect("Rose3");                                    // once it is there

#include "game/match3/visual/CollectGoals.h"
#include "game/mergeboard/visual/VisualMergeBoard.h"

namespace mergeboard {

class GoalPanel {
public:
    GoalPanel(Object& area, const PieceSet& pieces, const MergeLevelGoals& goals);
    void Collect(const std::string& piece, int amount = 1);
    Vec3 PlaceOf(const std::string& piece) const;  // in the world; of what nobody wants, the panel's
    bool IsComplete() const;

private:
    struct Goal {
        std::string piece;
        int left;
        Handle<match3::CollectGoalSlot> slot;
    };
    Handle<Object> area;
    std::vector<Goal> goals;
};

}  // namespace mergeboard
