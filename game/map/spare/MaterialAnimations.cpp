#include "game/map/spare/MaterialAnimations.h"

#include "game/foundation/FiberAnimation.h"

namespace map {

Routine<> PropMaterialAnimation::Animate(Handle<Object> target) {
    const Handle<engine::MeshRenderer> renderer = target->FindBelow<engine::MeshRenderer>();
    if (!renderer || !renderer->material || !sourceMaterial) co_return;
    const auto before = renderer->material;
    engine::Material effect = *sourceMaterial;
    effect.texture = before->texture;
    OnExit restored{[&] {
        if (renderer) renderer->material = before;
    }};
    renderer->material = effect;
    co_await Animate(effect);
}

Routine<> PropMaterialProgressAnimation::Animate(engine::Material& material) {
    co_await foundation::FiberAnimation::Animate(0, progressAnimationCurve,
                                                 [&](float value) { material.floats[progressParameterName] = value; });
}

}  // namespace map
