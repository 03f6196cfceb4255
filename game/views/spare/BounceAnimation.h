#pragma once

// A thing that bounces while it is enabled.

#include "game/views/View.h"

namespace views {

class COMPONENT() BounceAnimation : public Component {
public:
    FIELD() bool phasePerPos = false;  // neighbours bounce one after the other
    FIELD() bool randomPhase = false;
    FIELD() bool inheritLocalPos = true;
    FIELD() float delay = 0;
    FIELD() float bouncesLeft = 2;
    FIELD() bool endless = true;
    FIELD() Vec3 axis{0, 1, 0};
    FIELD() float frequency = 1;  // a second
    FIELD() float bias = 1;
    FIELD() Vec3 orgPos{0, 0, 0};

protected:
    void Started() override;
    void Update() override;
};

}  // namespace views
