#pragma once

// Widgets that flicker while it is enabled.

#include "game/ui/Widget.h"
#include "game/views/View.h"

namespace views {

class COMPONENT() FlickeringLight : public Component {
public:
    FIELD() float min = 0;
    FIELD() float max = 1;
    FIELD() float minDuration = 0.1f;
    FIELD() float maxDuration = 2;
    FIELD() std::vector<Handle<UIWidget>> widgets;

protected:
    void Update() override;

private:
    float phase = 1, period = 1;
};

}  // namespace views
