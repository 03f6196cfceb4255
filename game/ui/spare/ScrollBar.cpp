/*
 * Couples a thumb and a list in both directions on every update. While the thumb is pressed, the
 * pointer sets the scroll; otherwise the list's offset places the thumb.
 */
#include "game/ui/spare/ScrollBar.h"

#include "engine/input/Input.h"
#include "engine/render/Camera.h"

namespace ui {

void ScrollBar::Update() {
    if (!scrollThumb || !listPanel) return;
    const float height = GetElement(GetObject())->Size().y, content = std::max(listPanel->TotalContentSize.y, 1.f);
    float part = -listPanel->ActualScrollOffset().y / content;  // from the bottom
    auto* camera = listPanel->ViewCamera();
    const bool isDragged = scrollThumb->IsPressed() && camera;
    if (isDragged) {
        const Vec3 pointer = camera->ScreenToWorld({engine::Input::MousePosition(), 0});
        // The bar's position counts as its middle, hence the added half.
        part = (pointer.y - GetTransform().Position().y) / height + 0.5f;
    }
    part = std::clamp(part, 0.f, 1.f);
    if (isDragged) listPanel->SetScroll(-listPanel->TotalContentSize * part);
    auto& thumb = scrollThumb->GetTransform();
    const Vec3 place = thumb.LocalPosition();
    // With a height of 200, a part of 0.75 puts the thumb 50 above the middle.
    thumb.SetLocalPosition({isDragged ? place.x : 0, height * (part - 0.5f), place.z});
}

}  // namespace ui
