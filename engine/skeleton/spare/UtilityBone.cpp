/*
 * Couples an object with a bone in either direction. While following, LateUpdate copies the bone's
 * place, and its angle and scale if wanted, to the object. In Override mode the subscription to
 * the figure's Posed event calls Drive instead, which writes the object's place and angle into the
 * bone.
 */
#include "engine/skeleton/spare/UtilityBone.h"

namespace engine {

void UtilityBone::Enabled() {
    if (!skeleton) skeleton = GetObject().FindAbove<SkeletalAnimation>();
}

void UtilityBone::SetMode(Mode to) {
    if (to == mode) return;
    mode = to;
    posed = mode == Mode::Override && skeleton
                ? On(skeleton->Posed, [this](SkeletalAnimation& figure) { Drive(figure); })
                : On();
}

void UtilityBone::LateUpdate() {
    if (!skeleton || !skeleton->IsValid() || mode == Mode::Override) return;
    auto* bone = skeleton->GetSkeleton().FindBone(boneName);
    if (!bone) return;
    const auto& figure = skeleton->GetTransform();
    GetTransform().SetPosition(figure.PointToWorld({bone->origin, 0}));
    if (followsRotation) GetTransform().SetRotation(figure.Rotation() * FromAngles({0, 0, bone->Angle()}));
    if (followsScale) GetTransform().SetLocalScale({glm::length(bone->axes[0]), glm::length(bone->axes[1]), 1});
}

void UtilityBone::Drive(SkeletalAnimation& figure) {
    auto& pose = figure.GetSkeleton();
    auto* bone = pose.FindBone(boneName);
    if (!bone) return;
    // The parent's world values must be fresh, since the place and the angle are made relative to
    // them below.
    pose.UpdateWorld();
    const Vec2 place(figure.GetTransform().PointFromWorld(GetTransform().Position()));
    const Bone* parent = bone->data->parent < 0 ? nullptr : &pose.bones[bone->data->parent];
    bone->position = parent ? parent->FromSkeleton(place) : place;
    if (followsRotation) {
        // Object at 90, figure at 30, parent bone at 20: the bone gets 40.
        const float angle = GetTransform().Angles().z - figure.GetTransform().Angles().z;
        bone->rotation = angle - (parent ? parent->Angle() : 0);
    }
}

}  // namespace engine
