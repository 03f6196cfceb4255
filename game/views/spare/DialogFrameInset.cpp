#include "game/views/spare/DialogFrameInset.h"

namespace views {

void DialogFrameInset::SetInsetSize(float part) {
    if (!inset || !insetContainer) return;
    insetSize = part;
    const Vec2 whole = insetContainer->Size();
    inset->SetSizeAndDoLayout({whole.x, whole.y * part});
    inset->SetLocalPosition({inset->LocalPosition().x, whole.y * 0.5f * (1 - part)});
    if (!frameBackground) return;
    frameBackground->FillCenter = enableCenterOnSize < whole.y - inset->Size().y;
    frameBackground->MarkAsChanged();
}

}  // namespace views
