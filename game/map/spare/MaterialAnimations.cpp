/*
 * Lends a thing a copy of the source material that carries the thing's own picture, lets a
 * subclass move its values, and then puts the old look back.
 */
#include "game/map/spare/MaterialAnimations.h"

#include "game/foundation/FiberAnimation.h"
#include "game/map/Pictures.h"

namespace map {

Routine<> PropMaterialAnimation::Animate(Handle<Object> target) {
    const Handle<MapProjectedImage> picture = target->FindBelow<MapProjectedImage>();
    // A projected picture goes first; a mesh is looked for only without one.
    const Handle<engine::MeshRenderer> mesh = picture ? nullptr : target->FindBelow<engine::MeshRenderer>();
    const auto before = mesh ? mesh->material : nullptr;
    if (!sourceMaterial || !(before || (picture && picture->Picture()))) co_return;
    engine::Material effect = *sourceMaterial;
    effect.texture = picture ? picture->Picture() : before->texture;
    // Set up before the look changes, so that it is also undone if the routine is dropped midway.
    OnExit restored{[&] {
        if (picture) picture->effect = nullptr;
        if (mesh) mesh->material = before;
    }};
    if (picture) picture->effect = effect;
    if (mesh) mesh->material = effect;
    co_await Animate(effect);
}

Routine<> PropMaterialProgressAnimation::Animate(engine::Material& material) {
    // Each value of the curve goes into the one named float.
    co_await foundation::FiberAnimation::Animate(0, progressAnimationCurve,
                                                 [&](float value) { material.floats[progressParameterName] = value; });
}

}  // namespace map
