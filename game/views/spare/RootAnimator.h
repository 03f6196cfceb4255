#pragma once

// Plays one clip, from its start to its end.

#include "engine/scene/Clip.h"
#include "game/views/View.h"

namespace views {

class COMPONENT() RootAnimator : public Component {
public:
    FIELD() Handle<engine::ClipPlayer> animator;
    FIELD() std::string animationNameToUse;
    Routine<> Animate();
};

}  // namespace views
