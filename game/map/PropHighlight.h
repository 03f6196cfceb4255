#pragma once

#include "engine/render/Renderer.h"
#include "game/foundation/Routine.h"
#include "game/map/Pictures.h"
#include "game/map/Props.h"

namespace map {

// Lifts one prop out of the map: all else lies under a veil, a halo runs round its outline, and it glows and fades. What lies
// on the ground stays there, and of a room, which is large enough, only the glow is seen.
class PropHighlight {
public:
    PropHighlight(float strength, float speed) : strength(strength), speed(speed) {}
    ~PropHighlight() { Restore(); }
    void Show(MapProp& prop);
    void Restore();
    void Leave();  // the same, but the veil goes softly

private:
    struct Raised {
        Handle<MapProjectedImage> picture;
        MapZLayer layer;
        Handle<Object> halo;
    };
    void Raise(Raised& one);
    void Cover(MapProp& prop);
    Routine<> Glow();

    const float strength, speed;
    std::vector<Raised> raised;
    std::vector<std::unique_ptr<engine::Material>> materials;
    Handle<Object> veil;
    float shownFor = 0;  // seconds, whatever it has shown
    Fiber glow;
};

}  // namespace map
