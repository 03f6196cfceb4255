#pragma once

// The stars that the player pays fly from their counter to what he has chosen, in a wide arc, and burst there.

#include "engine/scene/Curve.h"
#include "game/economy/VisualInventory.h"

namespace engine {
class ParticleSystem;
}

namespace story {

class COMPONENT() TaskFlyingStar : public engine::Component {
public:
    FIELD() float rotationAngle = 360;  // degrees on its whole way
    FIELD() Handle<engine::ParticleSystem> trailEffect;
    FIELD() Handle<Object> impactEffect;  // appears where it lands
    FIELD() Vec2 startTangent{0, 0};      // how it leaves,
    FIELD() Vec2 endTangent{0, 0};        // and from where it comes
    FIELD() float flyDuration = 0.7f;
    FIELD() engine::Curve movementCurve;
    FIELD() engine::Curve scaleCurve;
    FIELD() float endDelay = 0.3f;  // for its effects
    FIELD() float delayBetweenStars = 0.12f;

    Routine<> Animate(Vec3 from, Vec3 to, float delay, std::function<void()> started);
};

class TaskStarFlyingItemAnimator final : public economy::IFlyingItemsAnimator {
public:
    static constexpr int MAX_NUMBER_OF_FLYING_STARS = 5;
    Routine<> AnimateFlyingItems(std::string item, int layer, Vec3 source, Vec3 destination, int visibleItems) override;
};

}  // namespace story
