#pragma once

// Elements of a lesson that show and hide things: of the view, or their own, after a while or when something else is there.

#include "game/tutorials/Elements.h"

namespace tutorials {

class COMPONENT() TutorialElementActivator : public TutorialElement {
public:
    FIELD() bool shouldActivate = false;
    FIELD() bool shouldRevertActiveStateOnTeardown = false;
    FIELD() std::string elementPathToChangeActivation;
    void SetupElement(const Stage& stage) override;
    void Teardown() override;

private:
    Handle<Object> target;
    bool wasActive = false;
};

class COMPONENT() TutorialElementDelayedActivator : public TutorialElement {
public:
    FIELD() float delay = 0;
    void SetupElement(const Stage& stage) override;
    void Teardown() override { fiber.Terminate(); }

private:
    Fiber fiber;
};

class COMPONENT() TutorialElementTimerSetActive : public TutorialElement {
public:
    FIELD() float timer = 0;
    FIELD() Handle<Object> pivot;

protected:
    void Update() override;

private:
    float elapsed = 0;
    bool hasCome = false;
};

class COMPONENT() TutorialElementWaitForTargetToBeVisible : public TutorialElement {
public:
    FIELD() std::string targetPath;
    FIELD() Handle<Object> objectToActivate;
    void SetupElement(const Stage& stage) override;

protected:
    void LateUpdate() override;

private:
    Handle<ui::UIWidget> target;
};

}  // namespace tutorials
