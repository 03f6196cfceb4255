#pragma once

// Fits what was designed for one size into the parent, whole.

#include "game/views/View.h"

namespace views {

using namespace ui;

class COMPONENT() ScaleTransformByParentUISize : public Component {
public:
    FIELD() Vec2 referenceSize{100, 100};

protected:
    void Update() override;

private:
    Vec2 lastParentSize{0, 0};
};

}  // namespace views
