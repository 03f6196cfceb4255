#include "game/views/spare/TeamsDialogFrame.h"

namespace views {

void TeamsDialogFrame::SetUsesHeaderVariant(bool uses) {
    if (!HasHeader()) return;
    if (headerDefault) headerDefault->SetActive(!uses);
    if (headerVariant) headerVariant->SetActive(uses);
}

float TeamsDialogFrame::BottomSizeMultiplier() const {
    if (!bottomBar || !bottomBarReference || !bottomBar->GetObject().IsActive()) return 0;
    const float whole = bottomBarReference->Size().y;
    return whole == 0 ? 0 : bottomBar->Size().y / whole;
}

void TeamsDialogFrame::SetBottomSizeMultiplier(float part) {
    constexpr float least = 0.4f;
    if (!bottomBar || !bottomBarReference) return;
    bottomBar->GetObject().SetActive(part >= least);
    if (part < least) return;
    const float whole = bottomBarReference->Size().y;
    bottomBar->SetSize({bottomBar->Size().x, whole * part});
    bottomBar->SetLocalPosition(bottomBarReference->LocalPosition() + Vec2(0, (bottomBar->Size().y - whole) / 2));
}

}  // namespace views
