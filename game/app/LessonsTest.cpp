#include "engine/assets/Resources.h"
#include "game/feature/testing/TestGame.h"
#include "game/tutorials/Tutorials.h"

// Or it never comes.
TEST(LessonsTest, EachWaitsForAConditionThatAFeatureHasAdded) {
    features::TestGame game;
    game.GetAll();
    auto& tutorials = game.Get<tutorials::Tutorials>();
    for (auto& lesson : engine::Resources::Load<tutorials::TutorialsDatabase>("TutorialsDatabase")->tutorialDefinitions)
        EXPECT_TRUE(lesson.tutorialConditionId.empty() || tutorials.HasCondition(lesson.tutorialConditionId))
            << lesson.name << ": nobody calls AddCondition(\"" << lesson.tutorialConditionId << "\", …)";
}
