#include "game/views/spare/SplineMesh.h"

#include "engine/base/Random.h"

namespace views {

using engine::GlobalRandom;

template <class V> static V Unit(const V& v) {
    const float size = glm::length(v);
    return size > 0.00001f ? v / size : V(0);
}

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

}  // namespace views
