#pragma once

// Ties an object to a bone of a figure: it follows the bone, or the bone follows it. Nothing in the game needs it yet.
//
//     {"class": "UtilityBone", "skeleton": "/figure", "boneName": "Hand"}

#include "engine/skeleton/SkeletalAnimation.h"

namespace engine {

class COMPONENT() UtilityBone : public Component {
public:
    enum class Mode { Follow, Override };
    FIELD() Handle<SkeletalAnimation> skeleton;  // the nearest above, if none is set
    FIELD() std::string boneName;                // may be changed at any time
    FIELD() bool followsRotation = true;
    FIELD() bool followsScale = false;

    Mode GetMode() const { return mode; }
    void SetMode(Mode to);

protected:
    void Enabled() override;
    void Disabled() override { SetMode(Mode::Follow); }
    void LateUpdate() override;

private:
    void Drive(SkeletalAnimation& figure);
    Mode mode = Mode::Follow;
    On posed;
};

}  // namespace engine
