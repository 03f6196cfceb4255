#include "game/views/spare/SpinIn.h"

#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/ui/UIMath.h"

namespace views {

Routine<> ViewAnimatorSpinIn::AnimateIn() {
    if (!curve) co_return;
    Handle<Object> object = &Animated();
    object->transform.SetLocalScale(0);
    co_await BringButtonsIn();
    co_await FiberHelper::RunParallel(
        FiberAnimation::Animate(0, curve->In,
                                [object, turns = numberOfRotations](float t) {
                                    if (object)
                                        object->transform.SetLocalAngles(
                                            {0, 0, Clamp01(t) * 360 * static_cast<float>(turns)});
                                }),
        FiberAnimation::ScaleTransform(object, Vec3(0), Vec3(1), curve->InScale, 0));
}

}  // namespace views
