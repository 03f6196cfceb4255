#pragma once

// A way for a button to come and go: it slides in from a marked place beyond the edge of the screen. None does so yet.

#include "game/views/View.h"

namespace liveops {

class COMPONENT() ButtonAreaAnimator : public views::UIViewAnimator {
public:
    FIELD() Handle<Object> InvisiblePosition;
    FIELD() bool SetPositionOnCreate = false;
    FIELD() float AnimationDuration = 0.15f;
    Routine<> AnimateIn() override { return Move(true); }
    Routine<> AnimateOut() override { return Move(false); }

protected:
    void Created() override;

private:
    Routine<> Move(bool in);
    void SetPositions();
    std::optional<Vec3> startPosition, invisiblePosition;
};

}  // namespace liveops
