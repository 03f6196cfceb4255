/*
 * Builds a slot for each goal of a level and counts down as pieces arrive. The counts are kept
 * here and the slots merely show them, so progress goes on even if a slot has been destroyed.
 */
#include "game/mergeboard/visual/spare/GoalPanel.h"

#include "engine/assets/Resources.h"
#include "game/ui/Sprite.h"

namespace mergeboard {

GoalPanel::GoalPanel(Object& area, const PieceSet& pieces, const MergeLevelGoals& wanted) : area(&area) {
    for (auto& goal : wanted.Goals) {
        auto& slot = engine::Create<match3::CollectGoalSlot>("Board/GoalSlot", &area);
        slot.GetObject().SetLayerBelow(area.layer);
        slot.picture->SetAtlas(engine::Resources::Load<ui::UIAtlas>("Atlases/Merge"));
        slot.picture->SetSprite(pieces.Get(goal.PieceId).Icon());
        // A goal to clear all starts from how many lie on the board, any other from its own
        // number.
        const int left = goal.IsClearAllGoal ? goal.OnBoardCount : goal.PieceGoal;
        slot.UpdateUI(left);
        goals.push_back({goal.PieceId, left, &slot});
    }
}

void GoalPanel::Collect(const std::string& piece, int amount) {
    const auto goal = std::ranges::find(goals, piece, &Goal::piece);
    if (goal == goals.end()) return;
    // Stops at 0 when more arrive than are wanted: 1 left and 3 arriving leave 0.
    goal->left = std::max(goal->left - amount, 0);
    if (!goal->slot) return;
    goal->slot->UpdateUI(goal->left);
    goal->slot->StartHit();
}

Vec3 GoalPanel::PlaceOf(const std::string& piece) const {
    const auto goal = std::ranges::find(goals, piece, &Goal::piece);
    if (goal != goals.end() && goal->slot) return goal->slot->picture->GetTransform().Position();
    return area ? area->transform.Position() : Vec3(0);
}

bool GoalPanel::IsComplete() const {
    // all_of is true for an empty list, so a panel without goals is ruled out first.
    return !goals.empty() && std::ranges::all_of(goals, [](auto& goal) { return goal.left < 1; });
}

}  // namespace mergeboard
