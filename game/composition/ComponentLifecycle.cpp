#include "game/composition/ComponentLifecycle.h"

#include "engine/scene/Scene.h"

namespace composition {

using engine::Scene;

Event<Component&>& ComponentsBegin(Timing timing) {
    return timing == Timing::Created ? Scene::ComponentCreated
           : timing == Timing::Start ? Scene::ComponentStarted
                                     : Scene::ComponentEnabled;
}

Event<Component&>& ComponentsEnd(Timing timing) {
    return timing == Timing::EnableDisable ? Scene::ComponentDisabled : Scene::ComponentDestroyed;
}

}  // namespace composition
