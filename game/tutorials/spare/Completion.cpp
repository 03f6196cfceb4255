#include "game/tutorials/spare/Completion.h"

#include "engine/base/Clock.h"
#include "game/ui/UICamera.h"

namespace tutorials {

using engine::Clock;

Routine<> TutorialCompleteOnPressAndHold::WaitForCompleteStepCondition() {
    ui::InputLock lock;
    for (float held = 0; held < holdDuration; held = ui::UICamera::AnyPointerHeld() ? held + Clock::FrameTime() : 0)
        co_await Frame{};
}

Routine<> TutorialCompleteStepOnTimeout::WaitForCompleteStepCondition() {
    const auto* extension = GetObject().Get<IExtension>();
    co_await Wait{extension ? extension->GetWaitTime() : waitTime};
}

}  // namespace tutorials
