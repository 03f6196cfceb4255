#pragma once

#include "game/map/Map.h"
#include "game/story/ActionLogic.h"

namespace story::test {

// Takes a number of frames and tells of each.
class COMPONENT() MapActionCount : public MapAction {
public:
    FIELD() std::string name;
    FIELD() int frames = 1;
};
// The same while the player skips, in one step.
class COMPONENT() MapActionBuild : public MapActionCount {
public:
    bool IsAllowedWhenSkipping() const override { return true; }
};
// The player decides something.
class COMPONENT() MapActionAsk : public MapActionBuild {
public:
    bool ResetsSkipping() const override { return true; }
};

// For tasks that touch nothing.
struct NoMap : map::IMapController {
    map::IMap& GetMap() override { throw std::logic_error("no map"); }
    map::IMapUI& GetUI() override { throw std::logic_error("no buttons"); }
    map::IChoosePropController* GetChoosePropController() override { return nullptr; }
};

}  // namespace story::test
