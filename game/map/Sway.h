#pragma once

// Small movements without end, which make the garden live: a butterfly strays, a boat bobs, a fire flickers.
//
//     piece Butterfly 1110,0,-516 order=400 +MapSway way=[40,24] seconds=9 flap=0.5
//
// Each begins at another moment. What nobody sees stands still.

#include "game/map/Pictures.h"

namespace map {

class COMPONENT() REQUIRES(map::MapProjectedImage) MapSway : public Component {
public:
    FIELD() Vec2 way{0, 0};     // how far it strays, to each side
    FIELD() float seconds = 4;  // for a round
    FIELD() float flap = 0;     // part of its width that goes with each beat of its wings
    FIELD() float flicker = 0;  // brighter by up to so much of itself

protected:
    void Created() override;
    void Update() override;

private:
    Vec2 middle{0, 0};
    Vec3 scale{1, 1, 1};
};

}  // namespace map
