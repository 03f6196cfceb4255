#include "game/views/SpareFollowers.h"

#include "engine/base/Clock.h"
#include "engine/graphics/Device.h"
#include "game/foundation/FiberAnimation.h"
#include "game/ui/UICamera.h"

namespace views {

namespace {

constexpr float turn = 2 * std::numbers::pi_v<float>;

// Of what a widget has filled, around its middle.
UIBounds BoundsOf(const MeshData& mesh, Vec2 size) {
    UIBounds bounds;
    for (auto& vertex : mesh.verts) bounds.Encapsulate(Vec2(vertex) + Vec2(-size.x, size.y) / 2.f);
    return mesh.IsEmpty() ? UIBounds{{0, 0}, {0, 0}} : bounds;
}

}  // namespace

void UICameraWidgetFollower::Modify(MeshData& mesh) {
    auto* view = UICamera::FindCameraForLayer(GetObject().layer);
    if (!view || !TargetCamera) return;
    const Vec3 place = GetTransform().Position();
    const UIBounds bounds = BoundsOf(mesh, GetElementSize(GetObject()));
    auto seen = [&](Vec2 corner) { return Vec2(view->GetCamera().WorldToViewport(place + Vec3(corner, 0))); };
    const Vec2 low = seen(bounds.min), size = seen(bounds.max) - low;
    TargetCamera->viewport = {low.x, low.y, size.x, size.y};
}

void UIElementTransformFollower::LateUpdate() {
    if (Target) Target->transform.SetPosition({Vec2(GetTransform().Position()), Target->transform.Position().z});
}

void UISizeModifier::Modify(MeshData& mesh) {
    if (TargetToScale) TargetToScale->SetSizeAndDoLayout(BoundsOf(mesh, {0, 0}).Size() + SizeModifier);
}

void ColorPulsator::Enabled() {
    elapsed = 0;
    if (auto* widget = GetObject().Get<UIWidget>()) own = widget->color;
}
void ColorPulsator::Disabled() {
    if (auto* widget = GetObject().Get<UIWidget>()) widget->SetColor(own);
}
void ColorPulsator::Update() {
    const float part = 0.5f + 0.5f * std::sin((elapsed * speed + phase) * turn);
    elapsed += engine::Clock::FrameTime();
    if (auto* widget = GetObject().Get<UIWidget>())
        widget->SetColor(engine::Mix(own, colorB, Clamp01(std::pow(part, bias))));
}

void DizzyStars::Initialize() {
    for (int i = 0; i < numStars; ++i) {
        Object& star = Object::Create(std::to_string(i), &GetObject());
        star.layer = GetObject().layer;
        star.Add<UIElement>().mSize = {spriteSize, spriteSize};
        auto& sprite = star.Add<UISprite>();
        sprite.SetAtlas(atlas);
        sprite.SetSprite(spriteName);
        sprites.push_back(&star);
    }
}

void DizzyStars::Update() {
    const Vec2 radius = GetElementSize(GetObject()) / 2.f;
    for (size_t i = 0; i < sprites.size(); ++i) {
        const float angle = speed * static_cast<float>(engine::Clock::SceneTime()) +
                            turn * static_cast<float>(i) / static_cast<float>(sprites.size());
        const Vec3 place{std::sin(angle) * radius.x, std::cos(angle) * radius.y, std::cos(angle) * 0.1f};
        if (sprites[i]) sprites[i]->transform.SetLocalPosition(place);
    }
}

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
            const float pixel =
                2 * camera->GetCamera().orthographicSize / std::max(engine::Device::ScreenSize().y, 1.f);
            Place(*camera, HomeOf(*camera) + pixel * glm::round(offset / pixel));
        }
    });
}

}  // namespace views
