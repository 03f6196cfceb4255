#include "game/views/BackFill.h"

#include "engine/graphics/Graphics.h"
#include "engine/render/Camera.h"
#include "engine/scene/Object.h"
#include "game/foundation/FiberAnimation.h"

namespace views {

using engine::Camera;
using engine::Object;

BackFill::BackFill(Object& layer, float alpha) : alpha(alpha) {
    object = Object::Create("[BackFill]", &layer);
    camera = &object->Add<Camera>();
    camera->cullingMask = 0;
    camera->orthographicSize = 1;
    camera->clear = engine::Clear::Nothing;
    drawn = engine::On(camera->Drawn, [this](Camera&) { Draw(); });
}

BackFill::~BackFill() {
    if (object) object->Destroy();
}

void BackFill::FadeTo(float target) {
    constexpr float seconds = 0.3f;
    fading.Start(foundation::FiberAnimation::Animate(
        seconds, [this, from = alpha, target](float part) { alpha = from + (target - from) * part; }));
}

void BackFill::LieBelow(const Camera& view) {
    camera->depth = DepthBelow(view.depth);
    camera->viewport = view.viewport;
}

void BackFill::Draw() const {
    static const engine::Material* material = new engine::Material();
    const engine::Vec2 size = camera->TargetSize() * engine::Vec2(camera->viewport.width, camera->viewport.height);
    const float wide = size.x / std::max(size.y, 1.f);
    engine::Mesh quad;
    quad.AddQuad({-wide, -1, 2 * wide, 2}, {0, 0, 1, 1}, engine::Premultiplied({0, 0, 0, alpha}));
    if (alpha > 0) camera->DrawMesh(quad, *material, engine::Matrix(1));
}

}  // namespace views
