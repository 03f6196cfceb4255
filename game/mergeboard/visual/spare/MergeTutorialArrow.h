#pragma once

// An arrow beside the words of a lesson.

#include "engine/base/Clock.h"
#include "engine/scene/Curve.h"
#include "game/ui/Sprite.h"

namespace mergeboard {

class COMPONENT() MergeTutorialArrow : public engine::Component {
public:
    enum class Direction { Left, Right, Up, Down };
    FIELD() engine::Handle<ui::UISprite> arrowIcon;  // its picture points to the right
    FIELD() Direction direction = Direction::Right;
    FIELD() engine::Curve pointingAnimation;  // how far it pushes ahead, by seconds, over and over; none: it rests

protected:
    void Started() override {
        if (!arrowIcon) return;
        static constexpr std::array angles{180.0f, 0.0f, 90.0f, -90.0f};
        auto& transform = arrowIcon->GetTransform();
        rest = transform.LocalPosition();
        transform.SetLocalAngles({0, 0, angles[static_cast<size_t>(direction)]});
        arrowIcon->MirroredVertically = direction == Direction::Left;  // or it would stand on its head
    }
    void Update() override {
        if (!arrowIcon || pointingAnimation.Length() <= 0) return;
        time = std::fmod(time + engine::Clock::FrameTime(), pointingAnimation.Length());
        auto& transform = arrowIcon->GetTransform();
        transform.SetLocalPosition(rest +
                                   transform.LocalRotation() * engine::Vec3(pointingAnimation.Evaluate(time), 0, 0));
    }

private:
    engine::Vec3 rest{0, 0, 0};
    float time = 0;
};

}  // namespace mergeboard
