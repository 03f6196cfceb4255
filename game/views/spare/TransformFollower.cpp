#include "game/views/spare/TransformFollower.h"

#include "engine/graphics/Device.h"

namespace views {

void UIElementTransformFollower::LateUpdate() {
    if (Target) Target->transform.SetPosition({Vec2(GetTransform().Position()), Target->transform.Position().z});
}

}  // namespace views
