#pragma once

// Boxes that rays hit. Transforms count as they stand at the call. Of two hits at one distance the object later in the
// hierarchy wins: the one drawn on top.

#include "engine/scene/Object.h"

namespace engine {

class COMPONENT() BoxCollider : public Component {
public:
    FIELD() Vec3 center{0, 0, 0};
    FIELD() Vec3 size{1, 1, 1};

protected:
    void Enabled() override;
    void Disabled() override;
};

struct RayHit {
    Handle<Object> object;
    float distance = 0;
    Vec3 point{0, 0, 0};
    explicit operator bool() const { return static_cast<bool>(object); }
};

class Rays {
public:
    static RayHit Nearest(const Vec3& origin, const Vec3& direction, float length, int layerMask = -1);
    // Nearest first.
    static std::vector<RayHit> All(const Vec3& origin, const Vec3& direction, float length, int layerMask = -1);
};

}  // namespace engine
