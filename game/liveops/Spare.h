#pragma once

// Works, and no button of the map needs it yet.

#include "game/views/View.h"

namespace liveops {

// Slides its object in from a marked place beyond the edge of the screen.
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
