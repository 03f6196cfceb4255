#include "game/views/SpareStrands.h"

#include "engine/base/Clock.h"
#include "engine/base/Random.h"

namespace views {

template <class V> static V Unit(const V& v) {
    const float size = glm::length(v);
    return size > 0.00001f ? v / size : V(0);
}

// ---- Ribbon ----

void SplineMesh::Created() { randomStartV = engine::GlobalRandom::Float() * randomV; }

void SplineMesh::UpdateMesh() {
    std::vector<Vec3> points = nodePositions;
    if (points.size() < 2) {
        points.clear();
        for (auto& source : sourcePositions)
            if (source) points.push_back(GetTransform().PointFromWorld(source->transform.Position()));
    }
    if (points.size() >= 2) CreateSplineMesh(points);
}

void SplineMesh::CreateSplineMesh(const std::vector<Vec3>& points) {
    Spline2 left, right;
    for (size_t i = 0; i < points.size(); ++i) {
        const Vec3 before = i > 0 ? Unit(points[i] - points[i - 1]) : Vec3(0);
        const Vec3 after = i + 1 < points.size() ? Unit(points[i + 1] - points[i]) : Vec3(0);
        const Vec2 along = Unit(Vec2(before + after));
        const Vec2 aside = Vec2(along.y, -along.x) * width;
        left.Nodes.push_back(Vec2(points[i]) + aside);
        right.Nodes.push_back(Vec2(points[i]) - aside);
    }
    CreateMesh(left, right);
    MeshUpdated.Raise(left, right);
}

void SplineMesh::CreateMesh(Spline2& left, Spline2& right) {
    constexpr float mostRows = 10000;  // two corners each, and indices have 16 bits
    engine::Mesh& mesh = GetObject().Get<engine::MeshRenderer>()->mesh;
    mesh.Clear();
    const float leftLength = left.FullLength(), rightLength = right.FullLength();
    const float wanted = std::ceil(std::max(leftLength, rightLength) * length / segmentEvery);
    if (!(wanted >= 1) || leftLength <= 0) return;
    const int rows = static_cast<int>(std::min(wanted, mostRows));
    for (int i = 0; i <= rows; ++i) {
        const float part = static_cast<float>(i) / static_cast<float>(rows);
        const float at = leftLength * (length * part + position);
        const engine::Pixel shade = engine::Premultiplied({1, 1, 1, alphaCurve.Evaluate(part)});
        const float v = randomStartV + static_cast<float>(i);
        mesh.vertices.push_back({Vec3(left.Evaluate(at), 0), shade, {startU, v}});
        mesh.vertices.push_back({Vec3(right.Evaluate(at * rightLength / leftLength), 0), shade, {endU, v}});
        if (i == rows) break;
        for (int corner : {0, 2, 1, 2, 3, 1}) mesh.indices.push_back(static_cast<uint16_t>(2 * i + corner));
    }
}

// ---- Rope ----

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
