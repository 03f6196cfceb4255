#pragma once

// Smooth ways through points, and ribbons drawn along them.
//
//     Spline2 way{{{0, 0}, {10, 0}, {10, 10}}};
//     for (float at = 0; at < way.FullLength(); at += step) Place(way.Evaluate(at));
//     way.Nodes.push_back({0, 10}), way.MakeDirty();

#include "engine/render/Renderer.h"
#include "engine/scene/Curve.h"
#include "game/foundation/Routine.h"

namespace views {

// Places along it count in the straight distances between the nodes.
class Spline2 {
public:
    FIELD() std::vector<Vec2> Nodes;
    FIELD() bool Cyclic = false;

    Spline2() = default;
    Spline2(std::vector<Vec2> nodes, bool cyclic = false) : Nodes(std::move(nodes)), Cyclic(cyclic) {}

    Event<Spline2&> WasMadeDirty;
    void MakeDirty();  // after the nodes have changed

    struct Curve {
        Vec2 Start, StartTangent, End, EndTangent;  // the tangents are places
        float Length;
        Vec2 At(float t) const;
    };
    struct SplineInfo {
        Vec2 position{0, 0};
        int curveIndex = -1;
        float alpha = 0;  // within the curve
    };

    float FullLength();
    float RealLength();  // of the way itself
    Vec2 Evaluate(float position) { return EvaluateWithInfo(position).position; }
    SplineInfo EvaluateWithInfo(float position);
    Vec2 Direction(float position);
    // At an even speed: `position` runs from 0 to RealLength.
    Vec2 GetLinearPosition(float position);
    const std::vector<Curve>& Curves();

private:
    void CalculateSpline();
    bool isDirty = true;
    std::vector<Curve> curves;
    float fullLength = 0, realLength = 0;
    std::vector<Vec2> samples;
};

// A flat band along points. Can be drawn back from its end.
class COMPONENT() CurvedMesh : public engine::Renderer {
public:
    FIELD() Handle<engine::Material> material;
    FIELD() float thickness = 4;       // half of its width
    FIELD() engine::Curve alphaCurve;  // along it; none: opaque
    FIELD() engine::Curve reverseAnimationVelocityCurve;
    FIELD() float length = 1;  // of the texture, along the whole
    FIELD() float startV = 0;  // where that begins in the texture
    FIELD() float startU = 0;  // what of the texture lies across: from here
    FIELD() float endU = 1;    // to here

    struct MeshInfo {
        Vec3 CurveEndPoint{0, 0, 0}, CurveEndPointDirection{0, 0, 0};
        int PointsRemoved = 0;
    };
    Event<const MeshInfo&> MeshUpdated;

    void DrawMesh(std::vector<Vec2> along);  // in this object's space
    void ClearMesh() { DrawMesh({}); }
    // For what lies on the band: the place of one of its points, and the way there, from so many before it to as many after.
    Vec2 PointAt(int index) const;
    Vec2 DirectionAt(int index, int reach = 1) const;
    Routine<> ReverseAnimateMesh(int steps, float duration);
    void Collect(std::vector<engine::Submesh>& submeshes) override;

protected:
    void Disabled() override;  // it comes back empty, and its owner draws it anew

private:
    void Build(int removed);
    std::vector<Vec2> points;
    engine::Mesh mesh;
};

}  // namespace views
