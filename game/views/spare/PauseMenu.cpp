#include "game/views/spare/PauseMenu.h"

#include "game/ui/Button.h"
#include "game/ui/Widget.h"

namespace views {

void PauseMenu::Enabled() {
    if (view)
        subscriptions.emplace_back(view->OnClosed, [this] {
            if (!wasClosedByQuitButton) Play(closeAnimation);
        });
    if (quitButton)
        subscriptions.emplace_back(quitButton->Clicked, [this] {
            wasClosedByQuitButton = true;
            Play(quitAnimation);
        });
    for (auto& pivot : pivots)
        if (pivot.transform)
            for (auto* button : pivot.transform->FindAllBelow<UIButton>(engine::Inactive::Include))
                subscriptions.emplace_back(button->Clicked, [this, &pivot] { Play(pivot.changedAnimation); });
}

void PauseMenu::Play(const std::string& animation) const {
    if (skeletonAnimation && !animation.empty()) skeletonAnimation->GetTracks().Set(0, animation, false);
}

int PauseMenu::Follow(const Pivot& pivot) const {
    auto& skeleton = skeletonAnimation->GetSkeleton();
    if (!pivot.transform || !skeleton.FindSlot(pivot.slotName) || !skeleton.FindBone(pivot.boneName)) return 0;
    Vec3 place =
        skeletonAnimation->GetTransform().PointToWorld(Vec3(skeletonAnimation->BonePosition(pivot.boneName), 0));
    place.z = pivot.transform->transform.Position().z;
    pivot.transform->transform.SetPosition(place);
    bool isOn = false;
    for (auto* widget : pivot.transform->FindAllBelow<UIWidget>(engine::Inactive::Include)) {
        widget->SetAlpha(0);  // the figure shows the menu
        isOn |= widget->GetObject().name == pivot.onName && widget->GetObject().IsActive();
    }
    return isOn ? pivot.binaryMask : 0;
}

void PauseMenu::LateUpdate() {
    if (!skeletonAnimation || pivots.empty()) return;
    int mask = 0;
    for (auto& pivot : pivots) mask += Follow(pivot);
    if (std::exchange(previousMask, mask) != mask) skeletonAnimation->GetSkeleton().SetSkin(std::to_string(mask));
}

}  // namespace views
