#pragma once

// Where one can walk on the map, and how to get from one place to another: around all that stands on the ground.
//
//     if (auto way = map.Navigation.GetPath(bench, pond)) …                       // none if there is no way
//
// What is in the way is found when the game is built, and the mesh is made of it there and then (Baking.h).

#include "engine/base/Asset.h"
#include "engine/base/Math.h"
#include "engine/base/Threads.h"
#include "engine/scene/Object.h"
#include "game/foundation/Routine.h"

namespace map {

using engine::Component;

// What nobody walks through though it does not stand there: water. Or with a layerIndex, what he would rather go round.
class COMPONENT() MapObstacle : public Component {
public:
    FIELD() std::vector<Vec2> outline;  // x and z, from its object
    FIELD() int layerIndex = 0;         // this and the cost as below
    FIELD() float traversalCost = 1;
    std::vector<Vec2> Outline() const;  // in the world
};

// Something in the way, or ground of another kind than what lies around it, such as a bed of flowers. What a kind costs, the
// last of it says.
struct MapCollisionData {
    FIELD() std::vector<Vec2> outline;  // x and z, without a crossing
    FIELD() int layerIndex = 0;         // the kind of ground, 1 to 15; 0: in the way
    FIELD() float traversalCost = 1;    // a step on such ground counts as so many, at least one

    bool IsNavigable() const { return layerIndex > 0 && layerIndex < 16; }
    friend bool operator==(const MapCollisionData&, const MapCollisionData&) = default;
};

class ASSET() MapCollisionsAsset : public engine::DataAsset {
public:
    FIELD() std::vector<Vec2> ground;  // the corners of the map's ground
    FIELD() std::vector<MapCollisionData> AllData;
    FIELD() std::string mesh;  // MapNavigationMesh::Pack; without it the map's is made on another thread while it loads
};

class MapNavigationMesh {
public:
    using Path = std::vector<Vec3>;  // corners, from the start to the destination

    void Load(const MapCollisionsAsset& collisions);
    static std::string Pack(const MapCollisionsAsset& collisions);
    void Unload();
    bool IsBuildingMesh() const { return building && !building->IsDone(); }

    std::optional<Path> GetPath(const Vec3& start, const Vec3& destination) const {
        return GetPath(start, destination, ~0u);
    }
    // Only over some kinds of ground: 1 << layerIndex for each, and 1 for all that is of no kind.
    std::optional<Path> GetPath(const Vec3& start, const Vec3& destination, unsigned areaMask) const;
    // The nearest place where one can walk.
    std::optional<Vec3> FindClosestPosition(const Vec3& to) const;

    // Walks there: each frame it tells the new place and direction, and the length of the way and of what lies behind.
    // Where no way leads it is the straight line. Waits for the mesh if that is being made.
    struct Walk {
        Vec3 start{0, 0, 0}, destination{0, 0, 0};
        std::optional<Vec3> targetDirection;  // to look at the end
        bool isStraight = false;
        std::function<float()> speed;  // units a second, asked each frame
        std::function<void(const Vec3& position, const Vec3& direction)> moved;
        std::function<void(float length, float walked)> progressed;
    };
    Routine<> PathFind(Walk walk) const;

private:
    struct Mesh;
    Mesh* Ready() const { return building && building->IsDone() ? mesh.get() : nullptr; }
    std::shared_ptr<Mesh> mesh;
    std::shared_ptr<engine::Background> building;
};

}  // namespace map
