#pragma once

// Something elsewhere in the scene stands where the element does, and keeps its depth.

#include "game/views/View.h"

namespace views {

class COMPONENT() UIElementTransformFollower : public Component {
public:
    FIELD() Handle<Object> Target;

protected:
    void LateUpdate() override;
};

}  // namespace views
