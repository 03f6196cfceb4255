#pragma once

// What people do while no story needs them: they go from one thing to another, and talk to whom they meet.
//
//     spot Roses 1113,0,-380 IdlePointTag="Odrin Belinda" IdlePointActions=[Water] lookAt=FlowerBed
//     person Odrin 1100,0,-560 greeting=Wave
//     pet Cat 860,0,-480 home=260
//
// While Map::IsStoryPlaying they stand still, and go on from where the story leaves them.

#include "engine/scene/Template.h"
#include "game/map/Figures.h"
#include "game/map/Touches.h"

namespace map {

// A place with something to do. Only while its object is active: what lies in a locked part of the map waits.
class COMPONENT() MapIdlepoint : public MapComponent {
public:
    FIELD() std::string IdlePointTag;                   // for whom, in words; empty: for all people
    FIELD() std::vector<std::string> IdlePointActions;  // animations, one after the other; none: his own pastimes
    FIELD() std::string lookAt;                         // an id; empty: at us
    bool IsFor(const std::string& id) const;
};

class COMPONENT() REQUIRES(map::MapMoveable) REQUIRES(map::Map3DModel) MapResident : public MapComponent,
                                                                                     public IMapClickableListener {
public:
    FIELD() std::string comesWith;              // a task of the story: before that nobody has met him
    FIELD() std::string greeting;               // animation when it is tapped
    FIELD() Handle<engine::Template> answer;    // comes with it, and is heard
    FIELD() std::vector<std::string> pastimes;  // what it does where nothing else is to be done
    FIELD() float home = 0;                     // if set it stays within so much of its first place, and knows no spots

    MapComponentInitializationOrder IntializationOrder() const override {
        return MapComponentInitializationOrder::Second;
    }
    void OnClicked() override;

protected:
    void Initialized() override;
    void Update() override;
    void Disabled() override { StandStill(); }

private:
    enum class Doing { Walks, Rests, Listens };
    Routine<> Live();
    Routine<> GoTo(Vec3 place, Vec3 look);
    Routine<> Do(std::string animation, float seconds);
    Routine<> Visit(Handle<MapIdlepoint> next);
    Routine<> Stroll();
    Routine<> TalkTo(Handle<MapResident> other);
    MapIdlepoint* ChooseSpot() const;
    MapResident* FindCompany() const;
    Vec3 Place() const { return moveable->Position(); }
    void StandStill();

    Handle<MapMoveable> moveable;
    Handle<Map3DModel> model;
    Handle<MapIdlepoint> spot;  // where it is, or is going
    Vec3 start{0, 0, 0}, goal{0, 0, 0};
    Doing doing = Doing::Rests;
    Fiber day{FiberBucket::Manual};
};

}  // namespace map
