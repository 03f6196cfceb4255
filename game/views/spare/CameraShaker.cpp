#include "game/views/spare/CameraShaker.h"

#include "engine/graphics/Device.h"
#include "game/foundation/FiberAnimation.h"
#include "game/ui/UICamera.h"

namespace views {

namespace {
// Where the cameras stand while nothing shakes: of the first shake, if several overlap.
std::vector<std::pair<Handle<UICamera>, Vec2>> homes;

Vec2 HomeOf(UICamera& camera) {
    auto known = std::ranges::find(homes, Handle<UICamera>(&camera), [](auto& entry) { return entry.first; });
    if (known != homes.end()) return known->second;
    return homes.emplace_back(&camera, Vec2(camera.GetTransform().LocalPosition())).second;
}
void Place(UICamera& camera, Vec2 place) {
    camera.GetTransform().SetLocalPosition({place, camera.GetTransform().LocalPosition().z});
}
}  // namespace

Routine<> CameraShaker::ShakeDecreasing(float duration, float amount, float tremor, float phase, bool reverse) {
    OnExit settle{[] {
        for (auto& [camera, home] : std::exchange(homes, {}))
            if (camera) Place(*camera, home);
    }};
    co_await FiberAnimation::Animate(duration, [=](float t) {
        const float k = reverse ? t : 1 - t;
        const Vec2 offset = Vec2(std::sin(tremor * k + phase), std::cos(tremor * k * 0.6f + phase)) * k * amount;
        for (auto* camera : UICamera::AllCameras()) {
            const float step = 2 * camera->GetCamera().orthographicSize / std::max(engine::Device::ScreenSize().x, 1.f);
            Place(*camera, HomeOf(*camera) + step * glm::roundEven(offset / step));
        }
    });
}

}  // namespace views
