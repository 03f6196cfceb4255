/*
 * Carries out the further elements of a step: triggers that wait for a long press or a span of
 * time, and elements that switch, scroll, lift, follow, delay or reword something. What they need
 * from the view is looked up by path in SetupElement. Handles kept for later are tested before
 * use, because the objects may go during the step.
 */
#include "game/tutorials/Spare.h"

#include "engine/base/Clock.h"
#include "game/foundation/Logging.h"
#include "game/ui/Button.h"
#include "game/ui/UICamera.h"

namespace tutorials {

using engine::Clock;

Routine<> TutorialCompleteOnPressAndHold::WaitForCompleteStepCondition() {
    ui::InputLock lock;
    // Only an unbroken press counts: with a duration of 1, letting go at 0.9 starts again from 0.
    // A duration of 0 or less is done at once.
    for (float held = 0; held < holdDuration; held = ui::UICamera::AnyPointerHeld() ? held + Clock::FrameTime() : 0)
        co_await Frame{};
}

Routine<> TutorialCompleteStepOnTimeout::WaitForCompleteStepCondition() {
    const auto* extension = GetObject().Get<IExtension>();
    co_await Wait{extension ? extension->GetWaitTime() : waitTime};
}

void TutorialElementActivator::SetupElement(const Stage& stage) {
    target = FindInView(stage.view, elementPathToChangeActivation);
    if (!target) return;
    // Has to be read before the switch below, or Teardown would restore the new state.
    wasActive = target->IsActive();
    target->SetActive(shouldActivate);
}

void TutorialElementActivator::Teardown() {
    if (target && shouldRevertActiveStateOnTeardown) target->SetActive(wasActive);
}

void TutorialElementEnableButtons::SetupElement(const Stage& stage) {
    // Hidden buttons are skipped here. There is no Teardown: the curtain decides what is on after
    // the step.
    for (auto& button : FindButtons(stage.view, enableButtonsViewElementPath)) button->SetEnabled(true);
}

namespace {
// The arguments are taken by value, since the routine goes on after SetupElement has returned.
Routine<> ScrollThrough(Handle<ui::UIListPanelBase> list, std::vector<TutorialScrollData> moves, float delay) {
    co_await Wait{delay};
    for (auto& move : moves) {
        // The list may have gone during any of the waits, so it is tested before each move.
        if (!list) co_return;
        co_await list->AnimateScrollToItem(move.indexToScroll, move.scrollDuration, move.animationCurve);
        co_await Wait{move.delayAfterScroll};
    }
}
}  // namespace

void TutorialElementScroller::SetupElement(const Stage& stage) {
    auto* target = FindInView(stage.view, scrollTutorialViewElementPath);
    auto* list = target ? target->Get<ui::UIListPanelBase>() : nullptr;
    if (!list) return Log::Error("Tutorials", "There is no list '{}' to scroll", scrollTutorialViewElementPath);
    auto* extension = GetObject().Get<IExtension>();
    // Runs in the shared pool and not in a fiber of this element, so it ends with its last move or
    // with the list.
    FiberCtrl::Pool.Run(
        ScrollThrough(list, extension ? extension->GetScrollDefinition() : scrollDefinitions, delayBeforeStart), true);
}

void TutorialElementLayerChanger::SetupElement(const Stage& stage) {
    view = stage.view;
    target = FindInView(stage.view, elementPathToChangeLayer);
    if (target) target->SetLayerBelow(GetObject().layer);
}

void TutorialElementLayerChanger::Teardown() {
    // The former layer is not noted: the view's own stands for it, or 0 once the view has gone.
    if (target) target->SetLayerBelow(view ? view->GetObject().layer : 0);
}

void TutorialElementFollower::SetupElement(const Stage& stage) {
    target = FindInView(stage.view, followTutorialViewElementPath);
    // Takes its place at once, without waiting for the next LateUpdate.
    LateUpdate();
}

void TutorialElementFollower::LateUpdate() {
    if (target) GetTransform().SetPosition(target->transform.Position());
}

void TutorialElementDelayedActivator::SetupElement(const Stage&) {
    GetObject().SetActive(false);
    // Object and delay are parameters, not captures, and the object is a handle, as it may be
    // destroyed before the delay is over.
    fiber.Start([](this auto, Handle<Object> object, float delay) -> Routine<> {
        co_await Wait{delay};
        if (object) object->SetActive(true);
    }(&GetObject(), delay));
}

void TutorialElementTimerSetActive::Update() {
    elapsed += Clock::FrameTime();
    // If something switches the pivot off after the time has come, the next Update switches it on
    // again.
    if (elapsed >= timer && pivot && !pivot->IsActive()) pivot->SetActive(true);
}

bool TutorialElementWaitForTargetToBeVisible::IsVisible() const {
    return target->GetObject().IsActiveInHierarchy() && target->Alpha() > 0.5f;
}

void TutorialElementWaitForTargetToBeVisible::SetupElement(const Stage& stage) {
    auto* object = FindInView(stage.view, targetPath);
    target = object ? object->Get<ui::UIWidget>() : nullptr;
    // Without a target the object is left as it is, or it would never appear.
    if (target && objectToActivate && !IsVisible()) objectToActivate->SetActive(false);
}

void TutorialElementWaitForTargetToBeVisible::LateUpdate() {
    if (target && objectToActivate && !objectToActivate->IsActive() && IsVisible()) objectToActivate->SetActive(true);
}

void TutorialElementKeywordReplacer::SetupElement(const Stage&) {
    auto* extension = GetObject().Get<IExtension>();
    if (!label || !extension) return;
    std::string text = label->text;
    for (auto& [keyword, value] : extension->GetKeywordReplacements()) {
        const std::string mark = "{" + keyword + "}";
        // Goes on behind the inserted value, so a value that contains its own mark does not loop
        // forever. Marks of later keywords in it are still replaced.
        for (size_t at = 0; (at = text.find(mark, at)) != text.npos; at += value.size())
            text.replace(at, mark.size(), value);
    }
    label->SetText(text);
}

}  // namespace tutorials
