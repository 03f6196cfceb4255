#pragma once

// Hearts that fly on a curve to where lives are counted, in place of pictures of the item (FlyingItems.h).

#include "engine/scene/Curve.h"
#include "game/economy/FlyingItems.h"
#include "game/ui/Names.h"

namespace engine {
class ParticleSystem;
class Template;
}  // namespace engine

namespace levelplay {

// On the template of one heart.
class COMPONENT() FlyingLifeIcon : public engine::Component {
public:
    FIELD() float rotationAngle = 0;  // degrees, on its way
    FIELD() Handle<engine::ParticleSystem> trailEffect;
    FIELD() Handle<engine::ParticleSystem> impactEffect;
    FIELD() Vec2 startTangent{0, 0};
    FIELD() Vec2 endTangent{0, 0};
    FIELD() float flyDuration = 0.6f;
    FIELD() Curve movementCurve;
    FIELD() Curve scaleCurve;
    FIELD() float endDelay = 0;
    FIELD() Handle<ui::UILabel> customText;

    Routine<> Animate(Vec3 from, Vec3 to);  // and then it goes
};

class COMPONENT() LifeIconFlyingItemAnimator : public engine::Component, public economy::IFlyingItemsAnimator {
public:
    FIELD() Handle<engine::Template> flyingLifeIconTemplate;
    FIELD() std::string customTextOnTemplate;

    Routine<> AnimateFlyingItems(std::string item, int layer, Vec3 from, Vec3 to, int visibleItems) override;
};

}  // namespace levelplay
