#pragma once

// What a screen with the map offers to those who play something on it, or put something before it.

#include "game/foundation/Routine.h"

namespace engine {
class Camera;
}

namespace map {

class Map;
class IChoosePropController;

// What stands on the screen before the map: buttons and counters.
class IMapUI {
public:
    virtual ~IMapUI() = default;
    virtual Routine<> HideUI() = 0;
    virtual Routine<> ShowUI() = 0;
    virtual engine::Camera* UICamera() const = 0;  // none while there are no buttons
};

// The map with what stands before it, for those who play something on it.
class IMapController {
public:
    virtual ~IMapController() = default;
    virtual Map& GetMap() = 0;
    virtual IMapUI& GetUI() = 0;
    virtual IChoosePropController* GetChoosePropController() = 0;  // none while another screen is shown
    Event<float> Stepped;                                          // each frame of the map, with its seconds
};

}  // namespace map
