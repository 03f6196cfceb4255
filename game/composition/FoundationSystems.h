#pragma once

// The systems of the foundation, as the container builds them.

#include "game/composition/Container.h"
#include "game/composition/Prerequisites.h"
#include "game/foundation/FlowStack.h"
#include "game/foundation/FullScreenManager.h"

namespace composition {

struct FlowStackSystem : SystemComposer {
    PROVIDES FlowStack flowStack;
};
using FlowStackSystemBuilder = FlowStackSystem;

struct FullScreenSystem : SystemComposer {
    struct Needs {
        IFullScreenTransition& transition;
    } needs;
    PROVIDES FullScreenManager fullScreenManager{needs.transition};
};
using FullScreenSystemBuilder = FullScreenSystem;

struct PrerequisitesSystem : SystemComposer {
    PROVIDES Prerequisites prerequisites;
};
using PrerequisitesSystemBuilder = PrerequisitesSystem;

struct PrerequisiteClientSystem : SystemComposer {
    struct Needs {
        IPrerequisites& prerequisites;
        IApplicationLifeCycleEvents& life;
    } needs;
    PrerequisiteResolvement resolvement{needs.prerequisites, needs.life};
};
using PrerequisiteClientSystemBuilder = PrerequisiteClientSystem;

}  // namespace composition
