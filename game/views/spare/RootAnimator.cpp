#include "game/views/spare/RootAnimator.h"

namespace views {

Routine<> RootAnimator::Animate() {
    if (!animator || !animator->Play(animationNameToUse)) co_return;
    auto* state = animator->Find(animationNameToUse);
    state->time = 0;
    animator->Sample();
    co_await Wait{state->Length()};  // also if it begins again then
}

}  // namespace views
