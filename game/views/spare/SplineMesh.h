#pragma once

// A ribbon along a way, whose sides are smooth ways of their own.

#include "engine/base/Event.h"
#include "engine/scene/Curve.h"
#include "game/views/Splines.h"

namespace views {

// Fades along its length by alphaCurve. The texture repeats with every row.
class COMPONENT() REQUIRES(engine::MeshRenderer) SplineMesh : public engine::Component {
public:
    FIELD() float width = 4;  // half of it
    FIELD() float startU = 0;
    FIELD() float endU = 3.005f;
    FIELD() float segmentEvery = 50;   // length of a row
    FIELD() engine::Curve alphaCurve;  // none: invisible
    FIELD() float position = 0;        // where it begins, and how much it covers: parts of the whole way
    FIELD() float length = 0;
    FIELD() float randomV = 0;                            // how far the texture may be shifted
    FIELD() bool update = false;                          // follow the points in each frame
    FIELD() std::vector<Handle<Object>> sourcePositions;  // the way's points …
    FIELD() std::vector<Vec3> nodePositions;              // … or, from two on, these in this object's space

    Event<Spline2&, Spline2&> MeshUpdated;  // the two sides

    void UpdateMesh();  // less than two points leave it as it is
    void CreateSplineMesh(const std::vector<Vec3>& points);

protected:
    void Created() override;
    void Update() override {
        if (update) UpdateMesh();
    }

private:
    void CreateMesh(Spline2& left, Spline2& right);
    float randomStartV = 0;
};

}  // namespace views
