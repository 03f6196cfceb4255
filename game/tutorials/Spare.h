/*
 * Declares more triggers and elements for a step, each set up by fields in the template.
 * SetupElement reads those fields, and Teardown takes back a change where the class defines it.
 * Three of them look for an IExtension on their own object: for the timeout and the scroller it
 * takes the place of the fields, and the keyword replacer does nothing without it.
 */
#pragma once

// More elements for the template of a tutorial's step (Elements.h). They work, and no step needs them yet.

#include "game/tutorials/Elements.h"
#include "game/ui/Label.h"
#include "game/ui/ListPanels.h"

namespace tutorials {

class COMPONENT() TutorialCompleteOnPressAndHold : public TutorialTrigger {
public:
    // To be held in one piece; letting go starts the count again.
    FIELD() float holdDuration = 1;
    Routine<> WaitForCompleteStepCondition() override;
};

class COMPONENT() TutorialCompleteStepOnTimeout : public TutorialTrigger {
public:
    // This interface alone does not make it an ITutorialDataProviderElement, so it has to know its
    // time without a registered provider.
    class IExtension {  // beside it
    public:
        virtual ~IExtension() = default;
        virtual float GetWaitTime() const = 0;
    };
    // Counts only if no extension is there.
    FIELD() float waitTime = 0;
    Routine<> WaitForCompleteStepCondition() override;
};

class COMPONENT() TutorialElementActivator : public TutorialElement {
public:
    FIELD() bool shouldActivate = false;
    // If false, what was switched stays so after the step.
    FIELD() bool shouldRevertActiveStateOnTeardown = false;
    FIELD() std::string elementPathToChangeActivation;
    void SetupElement(const Stage& stage) override;
    void Teardown() override;

private:
    Handle<Object> target;
    // Holds a real state only if the target was found.
    bool wasActive = false;
};

class COMPONENT() TutorialElementEnableButtons : public TutorialElement {
public:
    FIELD() std::string enableButtonsViewElementPath;
    void SetupElement(const Stage& stage) override;
};

struct TutorialScrollData {
    FIELD() int indexToScroll = 0;
    FIELD() float scrollDuration = 0;
    // Waited after the last move, too, where nothing follows.
    FIELD() float delayAfterScroll = 0;
    FIELD() engine::Curve animationCurve;
};

class COMPONENT() TutorialElementScroller : public TutorialElement {
public:
    // Filled by its provider before SetupElement asks it for the moves.
    class IExtension : public ITutorialDataProviderElement {
    public:
        virtual std::vector<TutorialScrollData> GetScrollDefinition() const = 0;
    };
    FIELD() std::string scrollTutorialViewElementPath;
    // Ignored as soon as an extension is there.
    FIELD() std::vector<TutorialScrollData> scrollDefinitions;
    // Comes once, before the first move.
    FIELD() float delayBeforeStart = 0;
    void SetupElement(const Stage& stage) override;
};

// Lifts a part of the view above the darkness.
class COMPONENT() TutorialElementLayerChanger : public TutorialElement {
public:
    // What lies there gets the layer of this element's own object, with all below it.
    FIELD() std::string elementPathToChangeLayer;
    void SetupElement(const Stage& stage) override;
    void Teardown() override;

private:
    Handle<Object> target;
    // Kept for Teardown, which gives the target this view's layer back.
    Handle<UIView> view;
};

class COMPONENT() TutorialElementFollower : public TutorialElement {
public:
    FIELD() std::string followTutorialViewElementPath;
    void SetupElement(const Stage& stage) override;

protected:
    void LateUpdate() override;

private:
    Handle<Object> target;
};

class COMPONENT() TutorialElementDelayedActivator : public TutorialElement {
public:
    FIELD() float delay = 0;
    void SetupElement(const Stage& stage) override;
    void Teardown() override { fiber.Terminate(); }

private:
    // Ended by Teardown, so nothing is switched on after the step.
    Fiber fiber;
};

class COMPONENT() TutorialElementTimerSetActive : public TutorialElement {
public:
    // Measured in frame time from this component's first Update, not from SetupElement.
    FIELD() float timer = 0;
    FIELD() Handle<Object> pivot;

protected:
    void Update() override;

private:
    float elapsed = 0;
};

class COMPONENT() TutorialElementWaitForTargetToBeVisible : public TutorialElement {
public:
    FIELD() std::string targetPath;
    // Switched on once the target shows; it is not hidden again if the target fades later.
    FIELD() Handle<Object> objectToActivate;
    void SetupElement(const Stage& stage) override;

protected:
    void LateUpdate() override;

private:
    // Uses the target without a test, so callers must test it first. An alpha of exactly 0.5 still
    // counts as hidden.
    bool IsVisible() const;
    Handle<ui::UIWidget> target;
};

// "{name}" in a label's text.
class COMPONENT() TutorialElementKeywordReplacer : public TutorialElement {
public:
    // The keys come without braces: "name" stands for "{name}" in the text.
    class IExtension : public ITutorialDataProviderElement {
    public:
        virtual std::map<std::string, std::string> GetKeywordReplacements() const = 0;
    };
    FIELD() Handle<ui::UILabel> label;
    void SetupElement(const Stage& stage) override;
};

}  // namespace tutorials
