#include "game/views/spare/BoneFollower.h"

#include "engine/particles/ParticleSystem.h"

namespace views {

void BoneFollower::LateUpdate() {
    if (!skeletonRenderer || !skeletonRenderer->IsValid() || boneName.empty()) return;
    auto& skeleton = skeletonRenderer->GetSkeleton();
    if (auto* slot = skeleton.FindSlot(boneName)) {
        const float alpha = slot->color.a;
        if (widget && widget->Alpha() != alpha) widget->SetAlpha(alpha);
        Object* const made = instantiator ? instantiator->GetInstance() : nullptr;
        if (auto* picture = made ? made->Get<UIWidget>() : nullptr; picture && picture->Alpha() != alpha)
            picture->SetAlpha(alpha);
        for (const Object* root : {particleSystemRoot.Get(), made})
            if (root)
                for (auto* system : root->FindAllBelow<engine::ParticleSystem>())
                    system->startColor.from.a = system->startColor.to.a = alpha;
        if (objectToDisable) objectToDisable->SetActive(slot->attachment != nullptr);
    }
    auto* bone = followsScale ? skeleton.FindBone(boneName) : nullptr;
    if (bone) GetTransform().SetLocalScale({bone->scale, 1});
}

}  // namespace views
