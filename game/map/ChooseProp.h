#pragma once

// The player chooses how a prop looks: he holds it for a moment, or a task asks him.
//
//     co_await map.GetChoosePropController()->ChooseProp({.prop = fountain, .isForced = true, .contextId = taskId});
//
// What he points at is shown on the prop at once; only what he confirms is kept.

#include "game/foundation/HookList.h"
#include "game/map/Props.h"

namespace map {

struct PropSelectedInfo {
    Handle<MapProp> Prop;
    bool FirstPick = false;  // a task asked for it
    bool ConfirmedChoice = false;
    std::string ContextId;  // whose choice it is, such as the task's id
};

struct ChoosePropRequest {
    Handle<MapProp> prop;  // if it is not there, the one of this id gets the first look that fits:
    std::string propId;
    bool isForced = false;  // he can't say no
    std::string contextId;
    MapProp::Predicate accepts;                                     // further variations to offer
    std::function<void(const MapPropVariation&)> variationChanged;  // he points at another one
    bool waitForAnimation = true;
};

class ChoosePropController {
public:
    virtual ~ChoosePropController() = default;
    Event<MapProp&> ChoosePropStarted;
    Event<const PropSelectedInfo&> OnPropSelected;
    virtual Routine<> ChooseProp(ChoosePropRequest request) = 0;
};

}  // namespace map
