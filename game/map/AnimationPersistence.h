#pragma once

// Some things go on with what the story has last told them to play, also after a restart: a windsock still shows where the wind
// has turned to.
//
//     object Windsock 1100,0,-180 +ClipPlayer clips=[{"name":"East","clip":"VistelMap/East"}, …] +MapAnimationPersistable
//
// It belongs to the phone, like the camera's place.

#include "game/composition/ComponentLifecycle.h"
#include "game/composition/SystemComposer.h"
#include "game/map/Animatables.h"

namespace foundation {
class ILocalStorage;
}
namespace map {

class COMPONENT() REQUIRES(map::MapObjectID) REQUIRES(map::MapAnimationPlayer) MapAnimationPersistable
    : public Component {};

struct StoredMapAnimation {
    KEY("name") std::optional<std::string> ClipName;  // none: it was never told anything
};
struct MapAnimationPrefsState {
    KEY("sma") std::map<std::string, StoredMapAnimation> StoredMapAnimations;  // by the thing's id, on any map
};

struct MapAnimationPersistence : composition::SystemComposer {
    struct Needs {
        ILocalStorage& storage;
        Map& map;
    } needs;
    composition::OnComponent<MapAnimationPersistable> shown{composition::Timing::EnableDisable,
                                                            [this](auto& thing) { Restore(thing); }};

    void Save();  // of all that are on the map, once a task is done
    void Restore(MapAnimationPersistable& thing) const;

private:
    MapAnimationPrefsState Load() const;
};

}  // namespace map
