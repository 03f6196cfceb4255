#include "game/tutorials/spare/Completion.h"

#include "engine/base/Clock.h"
#include "engine/input/Input.h"
#include "game/ui/UICamera.h"

namespace tutorials {

using engine::Clock;
using engine::Input;

static bool IsAnythingHeld() {
    for (int key = 0; key < static_cast<int>(engine::Key::Count); ++key)
        if (Input::KeyHeld(static_cast<engine::Key>(key))) return true;
    return ui::UICamera::AnyPointerHeld();
}

Routine<> TutorialCompleteOnPressAndHold::WaitForCompleteStepCondition() {
    ui::InputLock lock;
    for (float held = 0; held < holdDuration; held = IsAnythingHeld() ? held + Clock::FrameTime() : 0) co_await Frame{};
}

Routine<> TutorialCompleteStepOnTimeout::WaitForCompleteStepCondition() {
    const auto* extension = GetObject().Get<IExtension>();
    co_await Wait{extension ? extension->GetWaitTime() : waitTime};
}

}  // namespace tutorials
