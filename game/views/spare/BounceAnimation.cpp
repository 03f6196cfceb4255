#include "game/views/spare/BounceAnimation.h"

#include "engine/base/Clock.h"
#include "engine/base/Random.h"

namespace views {

using engine::Clock;
using engine::GlobalRandom;

constexpr float turn = 2 * std::numbers::pi_v<float>;

void BounceAnimation::Started() {
    if (inheritLocalPos) orgPos = GetTransform().LocalPosition();
    if (randomPhase) bouncesLeft += GlobalRandom::Float();
}

void BounceAnimation::Update() {
    if (frequency <= 0) return;
    if (delay > 0) {
        delay -= Clock::FrameTime();
        return;
    }
    if (bouncesLeft <= 0 && !endless) return;
    const Vec3 place = GetTransform().Position();
    const float offset = phasePerPos ? place.x + place.y : 0;
    const float height = std::pow(0.5f - 0.5f * std::cos(offset + turn * bouncesLeft), bias);
    bouncesLeft -= Clock::FrameTime() * frequency;
    const bool isOver = bouncesLeft <= 0 && !endless;
    if (isOver) bouncesLeft = 0;
    GetTransform().SetLocalPosition(isOver ? orgPos : orgPos + GetTransform().LocalRotation() * (axis * height));
}

}  // namespace views
