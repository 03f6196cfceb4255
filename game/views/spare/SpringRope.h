#pragma once

// A rope on springs between two things.

#include "engine/base/Event.h"
#include "game/views/Splines.h"

namespace views {

// Hangs between its object and the anchor, and draws itself as a ribbon, which comes out of nothing towards the anchor if it has
// no alphaCurve.
class COMPONENT() REQUIRES(views::CurvedMesh) SpringSegmentPath : public engine::Component {
public:
    FIELD() int numSegments = 10;
    FIELD() Handle<Object> otherAnchor;
    FIELD() Vec2 gravity{0, 0};
    FIELD() float springCoefficient = 10;
    FIELD() float dampening = 0.1f;
    FIELD() float maxParticleVelocity = 5000;
    FIELD() bool physicsActive = true;

    Event<> OnPathBuilt;
    void BuildPath();                          // straight and at rest; nothing without an anchor
    std::vector<Vec3> GetPoints();             // in the world
    void AddForce(Vec2 center, float amount);  // pushes away, less with the distance

protected:
    void Started() override;
    void Update() override;

private:
    struct Particle {
        Vec2 pos, vel{0, 0};
    };
    void UpdateParticles();
    void SatisfyConstraint(Particle& p1, Particle& p2) const;

    std::vector<Particle> particles;
    float segmentLength = 0;
};

}  // namespace views
