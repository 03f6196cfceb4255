#pragma once

// Parts of the ground by their outlines, and such a part whose things are drawn on a layer of their own:
//
//     object Pond 120,0,-340 +MapAreaLayer Layer=19 vertices=[[0,0],[300,0],[200,150]]
//
//     for (auto* pond : map.AreasService.IterateComponents<MapAreaLayer>())
//         if (pond->IsObjectWithinArea(duck.Position())) duck.GetObject().SetLayerBelow(pond->Layer);

#include "engine/render/Renderer.h"
#include "game/map/Components.h"

namespace map {

class COMPONENT() MapPolygon : public MapComponent {
public:
    FIELD() std::vector<Vec2> vertices;  // x and z, from its object

    void SetBounds(
        const engine::Bounds& box);          // as large as the box is from above; its object moves to the lowest corner
    engine::Bounds GetBoundingBox() const;   // in the world
    bool Contains(const Vec3& place) const;  // of the world, at any height
};

class COMPONENT() MapAreaLayer : public MapPolygon {
public:
    FIELD() int Layer = 19;
    bool IsObjectWithinArea(const Vec3& position) const { return Contains(position); }
};

}  // namespace map
