#pragma once

// Where animals that the player owns may live: parts of a place, drawn on its ground.
//
//     object Lawn 1240,0,-640 +MapPetArea outline=[[-160,-90],[150,-120],[170,100],[-140,130]]
//         piece Brambles 20,0,0 +MapPetAreaBlocker              # no animal comes as long as they are there

#include "game/map/Components.h"

namespace map {

class COMPONENT() MapPetAreaBlocker : public MapComponent {
public:
    void UpdateState(bool isLocked) { GetObject().SetActive(isLocked); }
    bool IsAreaLocked() const { return GetObject().IsActive(); }
};

// Its ground, also when the place itself has been unloaded.
struct PetAreaGeometry {
    Vec3 Position{0, 0, 0};
    std::vector<Vec3> corners;  // from there
    Vec3 GetRandomPosition() const;
};

class COMPONENT() MapPetArea : public MapComponent {
public:
    static constexpr int MaxCapacity = 2;
    FIELD() std::vector<Vec2> outline;  // x and z, from its object
    int RemainingCapacity = MaxCapacity;

    std::string OwnerArea() const;  // the name of its place
    PetAreaGeometry Geometry() const;
    MapPetAreaBlocker* Blocker() const;  // may be none
    Rect SeenAt() const;                 // on the map's pictures
    bool IsOffered() const;              // its place is open, and nothing blocks it
};

}  // namespace map
