#pragma once

// Wheels that turn as far as their cart has moved:
//
//     object Barrow 1580,0,-828 +MapObjectID +MapMoveable +SpinningWheels wheels=["./wheel"] radius=18
//         piece cart 0,0,0 sprite=Barrow
//         piece wheel -62,17,-2 sprite=BarrowWheel facesUs=false       # as it is seen from its side

#include "engine/scene/Component.h"
#include "game/foundation/Names.h"

namespace map {

class COMPONENT() SpinningWheels : public engine::Component {
public:
    FIELD() Handle<engine::Object> movementTransform;  // none: its own object
    FIELD() std::vector<Handle<engine::Object>> wheels;
    FIELD() float radius = 20;  // units
    FIELD() float movementToRotationSpeedRatio = 1;

protected:
    void Update() override;

private:
    std::optional<Vec3> before;
    std::deque<float> samples;  // a cart that is pushed along jerks; its wheels don't
};

}  // namespace map
