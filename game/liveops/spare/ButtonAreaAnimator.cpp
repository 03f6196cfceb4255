#include "game/liveops/spare/ButtonAreaAnimator.h"

#include "game/foundation/FiberAnimation.h"

namespace liveops {

void ButtonAreaAnimator::Created() {
    startPosition.reset();
    if (SetPositionOnCreate) SetPositions();
}

void ButtonAreaAnimator::SetPositions() {
    if (startPosition) return;
    startPosition = GetTransform().Position();
    invisiblePosition = InvisiblePosition ? InvisiblePosition->transform.Position() : *startPosition;
}

Routine<> ButtonAreaAnimator::Move(bool in) {
    SetPositions();
    return FiberAnimation::MoveTransform(&GetObject(), in ? *invisiblePosition : *startPosition,
                                         in ? *startPosition : *invisiblePosition, {}, AnimationDuration);
}

}  // namespace liveops
