#pragma once

// What darkens all below a view that blocks others. It has a camera of its own, since it fades longer than its view takes to
// go, and is there while the view's pictures are still to come.

#include "engine/base/Handle.h"
#include "game/foundation/Routine.h"

namespace engine {
class Camera;
class Object;
}  // namespace engine

namespace views {

class BackFill {
public:
    BackFill(engine::Object& layer, float alpha);
    ~BackFill();
    BackFill(const BackFill&) = delete;

    void FadeTo(float target);
    bool IsFading() const { return !fading.IsTerminated(); }
    void LieBelow(const engine::Camera& view);
    static float DepthBelow(float view) { return view - 0.1f; }

    float alpha;
    engine::Handle<engine::Object> object;
    engine::Handle<engine::Camera> camera;

private:
    void Draw() const;
    engine::On drawn;
    Fiber fading;
};

}  // namespace views
