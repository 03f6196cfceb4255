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
    if (hasCome) return;
    elapsed += Clock::FrameTime();
    hasCome = elapsed >= timer;
    if (hasCome && pivot) pivot->SetActive(true);
}

// A target that is just half visible changes nothing.
constexpr float half = 0.5f;

void TutorialElementWaitForTargetToBeVisible::SetupElement(const Stage& stage) {
    auto* object = FindInView(stage.view, targetPath);
    target = object ? object->Get<ui::UIWidget>() : nullptr;
    const bool isThere = target && target->GetObject().IsActiveInHierarchy() && target->Alpha() >= half;
    if (target && objectToActivate && !isThere) objectToActivate->SetActive(false);
}

void TutorialElementWaitForTargetToBeVisible::LateUpdate() {
    if (!target || !objectToActivate || objectToActivate->IsActive()) return;
    objectToActivate->SetActive(target->GetObject().IsActiveInHierarchy() && target->Alpha() > half);
}

}  // namespace tutorials
