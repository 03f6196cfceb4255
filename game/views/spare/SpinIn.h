#pragma once

// A view, or a part of it, turns as it comes.

#include "game/views/ViewAnimators.h"

namespace views {

class COMPONENT() ViewAnimatorSpinIn : public UIViewPartAnimator {
public:
    FIELD() int numberOfRotations = 1;
    Routine<> AnimateIn() override;
    Routine<> AnimateOut() override { co_return; }
};

}  // namespace views
