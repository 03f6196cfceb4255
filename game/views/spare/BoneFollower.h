#pragma once

// What follows a part of a figure with bones:
//
//     {"class": "BoneFollower", "skeletonRenderer": "/figure", "boneName": "Lamp", "widget": "/glow"}

#include "engine/skeleton/SkeletalAnimation.h"
#include "game/ui/Instantiator.h"
#include "game/ui/Widget.h"
#include "game/views/View.h"

namespace views {

// Things that fade with a slot of the figure, are there while it shows a picture, or grow with its bone.
class COMPONENT() BoneFollower : public Component {
public:
    FIELD() Handle<engine::SkeletalAnimation> skeletonRenderer;
    FIELD() std::string boneName;                   // of the slot, for the size of the bone
    FIELD() Handle<UIWidget> widget;                // fades
    FIELD() Handle<Object> particleSystemRoot;      // all particles below it fade
    FIELD() Handle<ui::Instantiator> instantiator;  // what this has made fades, with its particles
    FIELD() Handle<Object> objectToDisable;         // while the slot shows nothing
    FIELD() bool followsScale = false;              // this object

protected:
    void Started() override;
    void LateUpdate() override;
};

}  // namespace views
