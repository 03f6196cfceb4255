#include "game/views/spare/SpringRope.h"

#include "engine/base/Clock.h"

namespace views {

using engine::Clock;

void SpringSegmentPath::BuildPath() {
    particles.clear();
    if (otherAnchor && numSegments > 0) {
        const Vec2 from = GetTransform().Position();
        const Vec2 step = (Vec2(otherAnchor->transform.Position()) - from) / static_cast<float>(numSegments);
        segmentLength = glm::length(step);
        for (int i = 0; i <= numSegments; ++i) particles.push_back({from + step * static_cast<float>(i)});
    }
    OnPathBuilt.Raise();
}

std::vector<Vec3> SpringSegmentPath::GetPoints() {
    if (particles.empty()) BuildPath();
    std::vector<Vec3> points;
    for (auto& particle : particles) points.emplace_back(particle.pos, 0);
    return points;
}

void SpringSegmentPath::AddForce(Vec2 center, float amount) {
    if (particles.size() < 2) return;
    for (auto& particle : particles) {
        const Vec2 away = particle.pos - center;
        const float distance = glm::length(away);
        if (distance >= 1) particle.vel += away / (distance * distance) * amount;
    }
}

void SpringSegmentPath::Started() {
    auto& ribbon = *GetObject().Get<CurvedMesh>();
    if (ribbon.alphaCurve.KeyCount() == 0) ribbon.alphaCurve = engine::Curve::EaseInOut();
}

void SpringSegmentPath::Update() {
    if (!otherAnchor || std::ssize(particles) != numSegments + 1)
        particles.clear();
    else if (physicsActive)
        UpdateParticles();
    std::vector<Vec2> along;
    for (auto& point : GetPoints()) along.emplace_back(GetTransform().PointFromWorld(point));
    GetObject().Get<CurvedMesh>()->DrawMesh(std::move(along));
}

void SpringSegmentPath::UpdateParticles() {
    if (particles.size() < 2) return;
    const float seconds = std::clamp(engine::Clock::FrameTime(), 0.f, 0.016f);
    const Vec2 pull = gravity * seconds / std::max(static_cast<float>(particles.size()) - 2, 1.f);
    for (size_t i = 0; i + 1 < particles.size(); ++i) {
        Particle& particle = particles[i];
        particle.vel += pull;
        const float speed = glm::length(particle.vel);
        if (speed > maxParticleVelocity) particle.vel *= maxParticleVelocity / speed;
        particle.vel *= 1 - dampening;
        particle.pos += particle.vel * seconds;
        SatisfyConstraint(particle, particles[i + 1]);
    }
    particles.front() = {GetTransform().Position()};
    particles.back() = {otherAnchor->transform.Position()};
}

void SpringSegmentPath::SatisfyConstraint(Particle& p1, Particle& p2) const {
    const Vec2 between = p2.pos - p1.pos;
    const float distance = glm::length(between);
    if (distance <= 0) return;  // in no direction
    const Vec2 force = between * (1 - segmentLength / distance) * springCoefficient;
    p1.vel += force;
    p2.vel -= force;
}

}  // namespace views
