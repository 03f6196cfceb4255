#pragma once

// Cuts what lies below its object at the edges of a rectangle: beyond them nothing is drawn, and nothing is hit. For
// lists and other windows onto more than they can show. A crop below another one is cut by both.

#include "engine/scene/Object.h"

namespace engine {

class COMPONENT() Crop : public Component {
public:
    FIELD() Vec2 size{0, 0};  // with the object in its middle; it does not turn with it

    // Where something on this object can be seen, in the world; none: everywhere.
    static std::optional<Rect> Around(const Object& object);

protected:
    void Enabled() override;
    void Disabled() override;
};

}  // namespace engine
