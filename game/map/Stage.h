#pragma once

// Where on a map somebody can stand so that we see his face: on free ground, and not behind a tree or whatever a thing there
// may look like. The build asks it, and so finds places for those who talk.
//
//     Stage garden;                                  // gets all of its areas
//     if (auto place = garden.FindPlace({.wish = besideTheWell, .thing = well, .front = beforeTheWell})) …

#include "game/map/Navigation.h"
#include "game/map/Pictures.h"

namespace map {

class Stage {
public:
    static constexpr float usualNeck = 79;
    void SetGround(std::vector<Vec2> corners) { ground = std::move(corners); }  // of the map, x and z
    void AddArea(std::shared_ptr<engine::Bundle> bundle, const Object& area);
    std::unique_ptr<MapCollisionsAsset> Collisions() const;  // the ground, and what is in the way there

    struct Scene {
        Vec3 wish{0, 0, 0};
        Vec3 front{0, 0, 0};       // he can walk there from here, without going round a wall
        Rect thing;                // what it is about, on the map's pictures; he does not stand before it
        Rect frame;                // what we see of the map then; his face shall not be below it
        std::vector<Vec3> others;  // who stand there already
        float neck = usualNeck;    // how high his is; that of a child is lower
    };
    std::optional<Vec3> FindPlace(const Scene& scene) const;       // the nearest one; none within a few steps
    bool IsSeen(const Vec3& place, float neck = usualNeck) const;  // the face of who stands there

private:
    bool IsHidden(Vec2 onPicture, float distance) const;
    float HiddenPart(const Rect& onPicture, float distance) const;
    const MapNavigationMesh& Ways() const;

    std::vector<std::shared_ptr<engine::Bundle>> bundles;  // keep the pictures
    std::vector<Handle<MapProjectedImage>> scenery;
    std::vector<Vec2> ground;
    std::vector<MapCollisionData> obstacles;
    mutable std::unique_ptr<MapNavigationMesh> ways;
};

}  // namespace map
