#include "game/features/games/wheel/spare/FigureLesson.h"

#include "engine/scene/Application.h"
#include "engine/scene/Object.h"

namespace features::wheel {

TEST(FigureLessonTest, WhatHasMadeRoomStandsInItsPlaceAgainHoweverSoonHeGoes) {
    auto& view = engine::Object::Create("view");
    auto& lesson = view.Add<WheelOfFortuneMainViewTutorialComponent>();
    lesson.odrin = &engine::Object::Create("Odrin", &view);
    lesson.odrin->SetActive(false);
    lesson.componentsToMove = {&engine::Object::Create("wheel", &view)};
    lesson.componentsDisplacement = 40;
    const auto stands = [&](const Handle<engine::Object>& object) {
        return std::lround(object->transform.Position().x);
    };
    const auto wait = [](int frames) {
        while (frames-- > 0) engine::Application::Step(0.05f);
    };
    for (const int frames : {20, 5}) {
        lesson.ComeIn();
        EXPECT_EQ(stands(lesson.odrin), 300);
        wait(frames);
        EXPECT_EQ(stands(lesson.odrin) == 0, frames == 20);
        EXPECT_EQ(stands(lesson.componentsToMove[0]) == 40, frames == 20);
        lesson.GoOut();
        wait(20);
        EXPECT_FALSE(lesson.odrin->IsActive());
        EXPECT_EQ(stands(lesson.componentsToMove[0]), 0);
    }
    view.DestroyNow();
}

}  // namespace features::wheel
