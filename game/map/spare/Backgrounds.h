#pragma once

// Ground that fades into what lies below it, and floors that are made of several pictures:
//
//     object Meadow 120,0,-340 +MapBackground texture=VistelMap/Grass outline=[[0,0],[300,0],[200,150]]
//     object Hall +MapBackgroundFloor textures=[VistelMap/HallLeft,VistelMap/HallRight]

#include "engine/render/Renderer.h"
#include "game/foundation/Names.h"

namespace map {

class COMPONENT() MapBackground : public engine::Renderer {
public:
    FIELD() std::vector<Vec2> outline;  // x and z, from its object
    FIELD() Handle<engine::Texture> texture;
    FIELD() Vec2 textureSize{1024, 1024};  // of the ground, until the picture comes again
    FIELD() float edgeSize = 10;           // outside of the outline, where it fades

    void Collect(std::vector<engine::Submesh>& submeshes) override;

private:
    engine::Mesh mesh;
    engine::Material material;
};

// Row by row, from its object to the right and down.
class COMPONENT() MapBackgroundFloor : public engine::Renderer {
public:
    FIELD() int texturesAcross = 2;
    FIELD() std::vector<Handle<engine::Texture>> textures;

    void Collect(std::vector<engine::Submesh>& submeshes) override;

private:
    struct Plane {
        engine::Mesh mesh;
        engine::Material material;
    };
    std::list<Plane> planes;
    engine::Matrix toWorld{1};
};

}  // namespace map
