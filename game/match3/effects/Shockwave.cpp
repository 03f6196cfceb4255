/*
 * Draws shockwaves by bending one camera's picture. Each effect keeps its Ring in its own
 * coroutine and lends a pointer to the one Bending they share, which turns the rings into material
 * values whenever Prepare is called. The Bending is made for the first ring and goes with the
 * last.
 */
#include "game/match3/effects/Shockwave.h"

#include "engine/base/Clock.h"
#include "engine/render/CameraPicture.h"
#include "game/foundation/FiberAnimation.h"
#include "game/ui/UICamera.h"

namespace match3 {

namespace {

struct Ring {
    Vec3 place{0, 0, 0};
    float radius = 0, strength = 0;  // in the world
};

// While there are rings, the camera's picture comes to the screen bent.
class Bending {
public:
    explicit Bending(engine::Camera& camera) : picture(camera, engine::Material("Hidden/Shockwave")) {
        picture.Prepare = [this] { Place(); };
    }
    bool IsFor(const engine::Camera& other) const { return picture.camera == &other; }

    std::vector<const Ring*> rings;

private:
    void Place() {
        const engine::Camera& camera = *picture.camera;
        picture.material.floats["_Aspect"] = camera.TargetSize().x / camera.TargetSize().y;
        // Slots without a ring are written as zeros, or the material would keep the values of one
        // that has ended.
        for (size_t i = 0; i < ShockwaveEffect::MAX_CONCURRENT_EFFECTS - 1; ++i) {
            Vec4 seen{0, 0, 0, 0};
            if (i < rings.size()) {
                const Vec3 middle = camera.WorldToViewport(rings[i]->place);
                // One world unit upwards in viewport heights: if the view is ten units high it is
                // 0.1, and a radius of 2 becomes 0.2.
                const float unit = camera.WorldToViewport(rings[i]->place + Vec3(0, 1, 0)).y - middle.y;
                seen = {middle.x, middle.y, rings[i]->radius * unit, rings[i]->strength * unit};
            }
            picture.material.vectors[fmt::format("_Ring{}", i)] = seen;
        }
    }

    engine::CameraPicture picture;
};

std::unique_ptr<Bending> bending;

}  // namespace

int ShockwaveEffect::Shown() { return bending ? static_cast<int>(bending->rings.size()) : 0; }

Routine<> ShockwaveEffect::AnimationLogic(EffectParameters) {
    ++numEffectsRunning;
    OnExit fewer([] { --numEffectsRunning; });
    // It has counted itself already: with three running, a fourth makes it 4, leaves at once, and
    // OnExit puts it back to 3.
    if (numEffectsRunning >= MAX_CONCURRENT_EFFECTS) co_return;
    co_await Wait{delay};
    if (engine::Clock::FrameTime() > 1 / 40.0f) co_return;  // it draws all once more: a slow phone is spared that
    auto* view = ui::UICamera::FindCameraForLayer(GetObject().layer);
    if (!view) co_return;
    if (!bending || !bending->IsFor(view->GetCamera())) bending = std::make_unique<Bending>(view->GetCamera());
    const float scale = GetTransform().Scale().x;
    Ring ring{GetTransform().Position()};
    bending->rings.push_back(&ring);
    // Declared after ring, so it runs before the ring is destroyed and no pointer stays behind. If
    // a Bending for another camera has taken over, erase finds nothing and leaves that one alone.
    OnExit calm([&ring] {
        if (bending && std::erase(bending->rings, &ring) > 0 && bending->rings.empty()) bending = nullptr;
    });
    co_await FiberAnimation::Animate(strengthCurve.Length(), [&](float part) {
        ring.radius = FiberAnimation::EvaluateNormalized(scaleCurve, part) * scale;
        ring.strength = FiberAnimation::EvaluateNormalized(strengthCurve, part) * scale;
    });
}

}  // namespace match3
