#pragma once

// An animal on the map: it goes where it is sent, around whoever is near, has a pastime there and waits.
//
//     pet Rabbit movementSpeed=90 idleAnimations=[Sniff]          # a template; Map3DModel has its figure

#include "engine/scene/Template.h"
#include "game/map/Figures.h"
#include "game/map/PetAreas.h"
#include "game/map/Touches.h"

namespace features::pets {

// Of 32 directions the one that leads nearer to the destination, but not into others.
Vec3 Steer(const Vec3& from, const Vec3& destination, std::span<const Vec3> others);

class COMPONENT() REQUIRES(map::MapMoveable) REQUIRES(map::Map3DModel) MapPet : public map::MapComponent,
                                                                                public map::IMapClickableListener {
public:
    static constexpr float spacing = 70;  // that animals leave to others

    FIELD() Handle<engine::Template> answer;          // when it is tapped
    FIELD() std::vector<std::string> idleAnimations;  // each once, then all of them again in another order

    map::PetAreaGeometry AssignedAreaGeometry;
    Handle<map::MapPetAreaBlocker> AssignedAreaBlocker;

    bool IsReadyForInstructions() const { return action.IsTerminated(); }
    void SetPath(std::vector<Vec3> waypoints, float secondsToWait);
    void Wait(float seconds) { SetPath({}, seconds); }
    void WarpTo(const Vec3& position);
    void StepIntoSight();  // where nobody stands beside it, and nothing before it
    Vec3 Position() const { return GetTransform().Position(); }
    void OnClicked() override;

protected:
    void Update() override;
    void Disabled() override { action.Terminate(); }

private:
    Routine<> Run(std::vector<Vec3> waypoints, float secondsToWait);
    Routine<> Walk(std::vector<Vec3> waypoints);
    Routine<> PlayRandomIdleAnimation();
    std::vector<Vec3> OthersNearby();
    bool IsHidden() const;  // by a bush, for instance
    map::MapMoveable& Moveable() const { return *GetObject().Get<map::MapMoveable>(); }

    std::vector<Handle<map::MapMoveable>> others;
    double othersKnownAt = -10;
    std::vector<std::string> pastimes;  // still to come in this round
    Fiber action{FiberBucket::Manual};
};

}  // namespace features::pets
