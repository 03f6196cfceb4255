#include "game/tutorials/spare/Activation.h"

#include "engine/base/Clock.h"
#include "game/ui/Widget.h"

namespace tutorials {

using engine::Clock;

void TutorialElementActivator::SetupElement(const Stage& stage) {
    target = FindInView(stage.view, elementPathToChangeActivation);
    if (!target) return;
    wasActive = target->IsActive();
    target->SetActive(shouldActivate);
}

void TutorialElementActivator::Teardown() {
    if (target && shouldRevertActiveStateOnTeardown) target->SetActive(wasActive);
}

void TutorialElementDelayedActivator::SetupElement(const Stage&) {
    GetObject().SetActive(false);
    fiber.Start([](this auto, Handle<Object> object, float delay) -> Routine<> {
        co_await Wait{delay};
        if (object) object->SetActive(true);
    }(&GetObject(), delay));
}

void TutorialElementTimerSetActive::Update() {
    elapsed += Clock::FrameTime();
    if (elapsed >= timer && pivot && !pivot->IsActive()) pivot->SetActive(true);
}

bool TutorialElementWaitForTargetToBeVisible::IsVisible() const {
    return target->GetObject().IsActiveInHierarchy() && target->Alpha() > 0.5f;
}

void TutorialElementWaitForTargetToBeVisible::SetupElement(const Stage& stage) {
    auto* object = FindInView(stage.view, targetPath);
    target = object ? object->Get<ui::UIWidget>() : nullptr;
    if (target && objectToActivate && !IsVisible()) objectToActivate->SetActive(false);
}

void TutorialElementWaitForTargetToBeVisible::LateUpdate() {
    if (target && objectToActivate && !objectToActivate->IsActive() && IsVisible()) objectToActivate->SetActive(true);
}

}  // namespace tutorials
