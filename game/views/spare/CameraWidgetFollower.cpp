#include "game/views/spare/CameraWidgetFollower.h"

#include "engine/graphics/Device.h"
#include "game/ui/Element.h"
#include "game/ui/UICamera.h"
#include "game/ui/UIMath.h"

namespace views {

void UICameraWidgetFollower::Modify(MeshData& mesh) {
    auto* view = UICamera::FindCameraForLayer(GetObject().layer);
    if (!view || !TargetCamera) return;
    const Vec3 place = GetTransform().Position();
    const Vec2 half = GetElementSize(GetObject()) / 2.f;  // the mesh begins at the upper left
    UIBounds bounds = BoundsOfMesh(mesh);
    bounds = {bounds.min + Vec2(-half.x, half.y), bounds.max + Vec2(-half.x, half.y)};
    auto seen = [&](Vec2 corner) { return Vec2(view->GetCamera().WorldToViewport(place + Vec3(corner, 0))); };
    const Vec2 low = seen(bounds.min), size = seen(bounds.max) - low;
    TargetCamera->viewport = {low.x, low.y, size.x, size.y};
}

}  // namespace views
