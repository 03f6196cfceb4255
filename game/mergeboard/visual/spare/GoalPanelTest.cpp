/*
 * Feeds a panel with two goals, one with a fixed number and one to clear all, and compares the
 * slots with what is left. The slots are expected in the order of the goals.
 */
#include <gtest/gtest.h>

#include "engine/scene/Scene.h"
#include "game/mergeboard/Content.h"
#include "game/mergeboard/visual/spare/GoalPanel.h"

namespace mergeboard {

TEST(GoalPanelTest, ItCountsWhatHasArrivedAndIsDoneWithTheLastOne) {
    const auto content = MergeContent::FromFolder("assets/resources/MergeBoard");
    MergeLevelGoals wanted;
    wanted.Goals = {{.PieceId = "Rose3", .PieceGoal = 2},
                    {.PieceId = "Tea1", .IsClearAllGoal = true, .OnBoardCount = 3}};
    Object& area = Object::Create("goals");
    GoalPanel panel(area, content.Pieces, wanted);
    const auto slots = area.FindAllBelow<match3::CollectGoalSlot>();
    ASSERT_EQ(slots.size(), 2u);
    const auto isTicked = [&](size_t slot) { return slots[slot]->goalCompletePivot->IsActive(); };

    panel.Collect("Honey1");  // nobody wants it
    panel.Collect("Rose3");
    // All 3 at once tick the second slot, while the rose still lacks one of its 2, so the panel as
    // a whole isn't complete.
    panel.Collect("Tea1", 3);
    EXPECT_EQ(slots[0]->ShownAmount(), 1);
    EXPECT_TRUE(isTicked(1) && !isTicked(0) && !panel.IsComplete());
    panel.Collect("Rose3");
    EXPECT_TRUE(isTicked(0) && panel.IsComplete());
    engine::Scene::Clear();
}

}  // namespace mergeboard
