/*
 * Copies what a skeleton's animation does to one slot and bone, both found by the same name, onto
 * scene objects. The slot's alpha goes to a widget, a made instance and particles, and its
 * attachment switches another object on or off. The bone's scale goes to this object's own
 * transform.
 */
#include "game/views/spare/BoneFollower.h"

#include "engine/particles/ParticleSystem.h"

namespace views {

// What fades may be off in the template, so that nobody sees it before it has its alpha.
void BoneFollower::Started() {
    LateUpdate();
    for (auto& part : {particleSystemRoot, Handle<Object>(instantiator ? instantiator->GetInstance() : nullptr)})
        if (part) part->SetActive(true);
}

void BoneFollower::LateUpdate() {
    if (!skeletonRenderer || !skeletonRenderer->IsValid() || boneName.empty()) return;
    auto& skeleton = skeletonRenderer->GetSkeleton();
    if (auto* slot = skeleton.FindSlot(boneName)) {
        const float alpha = slot->color.a;
        if (widget && widget->Alpha() != alpha) widget->SetAlpha(alpha);
        Object* const made = instantiator ? instantiator->GetInstance() : nullptr;
        if (auto* picture = made ? made->Get<UIWidget>() : nullptr; picture && picture->Alpha() != alpha)
            picture->SetAlpha(alpha);
        // Inactive systems count too, because Started calls this before it turns the roots on.
        // Both ends of the start colour get the same alpha, so no range is left between them.
        for (const Object* root : {particleSystemRoot.Get(), made})
            if (root)
                for (auto* system : root->FindAllBelow<engine::ParticleSystem>(engine::Inactive::Include))
                    system->startColor.from.a = system->startColor.to.a = alpha;
        if (objectToDisable) objectToDisable->SetActive(slot->attachment != nullptr);
    }
    auto* bone = followsScale ? skeleton.FindBone(boneName) : nullptr;
    if (bone) GetTransform().SetLocalScale({bone->scale, 1});
}

}  // namespace views
