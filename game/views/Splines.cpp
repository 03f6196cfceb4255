#include "game/views/Splines.h"

#include "engine/base/Clock.h"
#include "game/foundation/Geometry.h"

namespace views {

namespace {
constexpr float tiny = 0.00001f;
Vec2 Unit(Vec2 v) {
    const float length = glm::length(v);
    return length > tiny ? v / length : Vec2(0);
}
}  // namespace

Vec2 Spline2::Curve::At(float t) const {
    const float u = 1 - t;
    return u * u * u * Start + 3 * u * u * t * StartTangent + 3 * u * t * t * EndTangent + t * t * t * End;
}

void Spline2::MakeDirty() {
    isDirty = true;
    WasMadeDirty.Raise(*this);
}

void Spline2::CalculateSpline() {
    if (!std::exchange(isDirty, false)) return;
    curves.clear();
    samples.clear();
    fullLength = realLength = 0;
    const int n = static_cast<int>(Nodes.size()), count = Cyclic ? n : n - 1;
    auto node = [&](int i) { return Nodes[(i % n + n) % n]; };
    for (int k = 0; k < count; ++k) {
        const Vec2 from = node(k), to = node(k + 1), way = to - from, direction = Unit(way);
        const float length = glm::length(way);
        Curve curve{from, from + way / 3.f, to, to - way / 3.f, length};
        if (Cyclic || k > 0) curve.StartTangent = from + Unit(Unit(from - node(k - 1)) + direction) * length / 3.f;
        if (Cyclic || k < count - 1) curve.EndTangent = to + Unit(Unit(to - node(k + 2)) - direction) * length / 3.f;
        curves.push_back(curve);
        fullLength += length;
    }
    if (curves.empty()) return;
    constexpr int precision = 60;
    for (int i = 0; i < precision; ++i)
        samples.push_back(Evaluate(fullLength * static_cast<float>(i) / (precision - 1)));
    for (int i = 1; i < precision; ++i) realLength += glm::distance(samples[i - 1], samples[i]);
}

float Spline2::FullLength() {
    CalculateSpline();
    return fullLength;
}
float Spline2::RealLength() {
    CalculateSpline();
    return realLength;
}
const std::vector<Spline2::Curve>& Spline2::Curves() {
    CalculateSpline();
    return curves;
}

Spline2::SplineInfo Spline2::EvaluateWithInfo(float position) {
    CalculateSpline();
    if (curves.empty()) return {};
    int index = 0;
    const int last = static_cast<int>(curves.size()) - 1;
    for (position = std::clamp(position, 0.f, fullLength); index < last && position >= curves[index].Length; ++index)
        position -= curves[index].Length;
    const float t = curves[index].Length > 0 ? std::min(position / curves[index].Length, 1.f) : 1;
    return {curves[index].At(t), index, t};
}

Vec2 Spline2::Direction(float position) {
    const SplineInfo info = EvaluateWithInfo(position);
    return info.curveIndex < 0 ? Vec2(0) : Unit(curves[info.curveIndex].At(info.alpha + 0.001f) - info.position);
}

Vec2 Spline2::GetLinearPosition(float position) {
    CalculateSpline();
    if (samples.empty()) return {0, 0};
    for (size_t i = 1; i < samples.size(); ++i) {
        const float length = glm::distance(samples[i - 1], samples[i]);
        if (position <= length)
            return samples[i - 1] + (samples[i] - samples[i - 1]) * (length > 0 ? std::max(position / length, 0.f) : 0);
        position -= length;
    }
    return samples.back();
}

void CurvedMesh::DrawMesh(std::vector<Vec2> along) {
    points = std::move(along);
    Build(0);
}

Vec2 CurvedMesh::PointAt(int index) const { return index >= 0 && index < std::ssize(points) ? points[index] : Vec2(0); }

Vec2 CurvedMesh::DirectionAt(int index, int reach) const {
    const bool isWithin = index >= reach && index + reach < std::ssize(points);
    return isWithin ? Unit(points[index + reach] - points[index - reach]) : Vec2(0);
}

void CurvedMesh::Build(int removed) {
    mesh.Clear();
    const int count = static_cast<int>(points.size());
    for (int i = 0; i < count && count > 1; ++i) {
        const Vec2 before = i > 0 ? Unit(points[i] - points[i - 1]) : Vec2(0);
        const Vec2 after = i + 1 < count ? Unit(points[i + 1] - points[i]) : Vec2(0);
        const Vec2 side = GetNormal(before + after) * thickness;
        const float part = static_cast<float>(i) / static_cast<float>(count - 1);
        const engine::Pixel shade = engine::Premultiplied({1, 1, 1, alphaCurve.Evaluate(part, 1)});
        mesh.vertices.push_back({Vec3(points[i] - side, 0), shade, {startV + part * length, startU}});
        mesh.vertices.push_back({Vec3(points[i] + side, 0), shade, {startV + part * length, endU}});
        if (i == 0) continue;
        for (int corner : {-2, -1, 0, -1, 1, 0}) mesh.indices.push_back(static_cast<uint16_t>(2 * i + corner));
    }
    if (count > 1)
        MeshUpdated.Raise({Vec3(points.back(), 0), Vec3(Unit(points.back() - points[count - 2]), 0), removed});
}

Routine<> CurvedMesh::ReverseAnimateMesh(int steps, float duration) {
    int removed = 0;
    for (float elapsed = 0; removed < steps && !points.empty() && duration > 0;) {
        elapsed += engine::Clock::FrameTime();
        const float part = std::min(elapsed / duration, 1.f);
        const float wanted = part < 1 && reverseAnimationVelocityCurve.KeyCount() > 0
                                 ? reverseAnimationVelocityCurve.Evaluate(part)
                                 : part;
        const int now = std::min(static_cast<int>(std::nearbyint(wanted * static_cast<float>(steps))) - removed,
                                 static_cast<int>(points.size()));
        if (now > 0) {
            points.resize(points.size() - now);
            removed += now;
            Build(now);
        }
        co_await Frame{};
    }
}

void CurvedMesh::Disabled() {
    Renderer::Disabled();
    mesh.Clear();
}

void CurvedMesh::Collect(std::vector<engine::Submesh>& submeshes) { submeshes.push_back({&mesh, material}); }

}  // namespace views
