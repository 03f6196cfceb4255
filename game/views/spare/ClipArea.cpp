#include "game/views/spare/ClipArea.h"

#include "engine/graphics/Device.h"
#include "engine/render/Renderer.h"
#include "game/ui/Element.h"
#include "game/ui/UICamera.h"

namespace views {

void UIClipAreaTempRenderTarget::LateUpdate() {
    auto* shown = GetObject().Get<engine::Renderer>();
    const Vec2 size = GetElementSize(GetObject());
    if (!clipAreaCamera || !shown || size.x < 1 || size.y < 1) return;
    auto* view = UICamera::FindCameraForLayer(GetObject().layer);
    if (!view) return;
    view->eventReceiverMask |= 1 << layerToRenderTo;  // what is shown can be tapped
    for (auto& object : cameraObjects)
        if (object) MoveToLayer(*object);

    auto& camera = *clipAreaCamera;
    camera.cullingMask = 1 << layerToRenderTo;
    camera.background = {0, 0, 0, 0};  // what lies below the area shows through
    camera.orthographicSize = HalfHeight(size);
    camera.aspect = size.x / size.y;
    const float pixelsPerUnit = engine::Device::ScreenSize().y / (2 * view->GetCamera().orthographicSize);
    const Vec2 pixels = glm::clamp(glm::floor(size * pixelsPerUnit), Vec2(1), engine::Device::ScreenSize());
    camera.target = engine::FrameTarget(static_cast<int>(pixels.x), static_cast<int>(pixels.y));
    if (!shown->block) shown->block.emplace();
    shown->block->textures["_MainTex"] = camera.target;
}

// A tall area shows less of them, and larger.
float UIClipAreaTempRenderTarget::HalfHeight(Vec2 size) const { return std::ceil(std::min(size.x, size.y) / 2); }

void UIClipAreaTempRenderTarget::MoveToLayer(Object& object) const {
    auto* ignorer = object.Get<UIClipAreaTempRenderTargetIgnorer>();
    if (ignorer && ignorer->ShouldIgnoreAreaRender(layerToRenderTo)) return;
    object.layer = layerToRenderTo;
    for (auto& child : object.Children()) MoveToLayer(*child);
}

}  // namespace views
