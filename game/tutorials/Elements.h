#pragma once

// What the template of a tutorial's step is made of. Its root says when the step is done; the others change the view
// below for the length of the step. Paths begin at the view's root ("panel/play"), or anywhere in it ("play").
//
//     area Step 640x960 +TutorialStepContent +TutorialCompleteStepOnElement triggerStepCompleteViewElementPath=panel/play
//         object hole +TutorialElementHighlight elementPathToHighlight=panel/play
//         text words "Let's pick some fruit!" 0,200
//
// The content lies above the darkness, and its places are those of the view.

#include "engine/scene/Colliders.h"
#include "game/ui/ListPanels.h"
#include "game/views/MaskOverlay.h"

namespace tutorials {

using views::UIView;

// What surrounds a step while it runs.
struct Stage {
    UIView& view;  // of the step
    views::MaskOverlay& darkness;
};

// "a/b", from the view's root or from anywhere in it. What was made from a template goes by its name, too.
Object* FindInView(const UIView& view, const std::string& path);
// The buttons at the path, and below it.
std::vector<Handle<ui::UIButton>> FindButtons(const UIView& view, const std::string& path,
                                              engine::Inactive inactive = engine::Inactive::Skip);

class TutorialElement : public engine::Component {
public:
    virtual void SetupElement(const Stage&) {}
    virtual void Teardown() {}
};

// On an element that a feature fills with what it knows.
class ITutorialDataProviderElement {
public:
    virtual ~ITutorialDataProviderElement() = default;
    virtual std::string GetID() const = 0;  // of the provider
};
using DataProvider = std::function<void(ITutorialDataProviderElement& element)>;

class COMPONENT() TutorialStepContent : public TutorialElement {
public:
    enum class RequiredCompletedConditions { Any = 0, All = 1 };
    FIELD() RequiredCompletedConditions conditionType = RequiredCompletedConditions::Any;
};

// Views that may lie above a tutorial's view without hiding it, and views that say themselves when they are ready.
class COMPONENT() TutorialIgnoreViewStackQuery : public engine::Component {};
class COMPONENT() TutorialViewReady : public engine::Component {
public:
    static inline Event<> OnViewReady;
};

// ---- When the step is done: on its root ----

class TutorialTrigger : public TutorialElement {
public:
    virtual Routine<> WaitForCompleteStepCondition() = 0;
    virtual bool CanStillComplete() const { return true; }  // false: what it waits for has gone, and so has the step
};

class COMPONENT() TutorialCompleteStepOnAnyPress : public TutorialTrigger {
public:
    FIELD() bool shouldIgnoreInput = true;  // nobody else hears of the press
    Routine<> WaitForCompleteStepCondition() override;
};

// A button of the view; if there is none, any press.
class COMPONENT() TutorialCompleteStepOnElement : public TutorialTrigger {
public:
    FIELD() std::string triggerStepCompleteViewElementPath;
    FIELD() bool includeHiddenButtons = false;
    void SetupElement(const Stage& stage) override;
    void Teardown() override { clicks.clear(); }
    Routine<> WaitForCompleteStepCondition() override;
    bool CanStillComplete() const override;

private:
    std::vector<Handle<ui::UIButton>> buttons;
    std::vector<On> clicks;
    bool wasClicked = false;
};

// ---- What changes in the view ----

class COMPONENT() TutorialElementDisableScroller : public TutorialElement {
public:
    FIELD() bool enableOnTeardown = true;
    void SetupElement(const Stage& stage) override;
    void Teardown() override;

private:
    std::vector<Handle<engine::BoxCollider>> stopped;
};

// ---- What the content shows ----

enum class HighlightShape { Square = 0, Oval = 1 };
class COMPONENT() TutorialElementHighlight : public TutorialElement {
public:
    FIELD() std::string elementPathToHighlight;  // none: where it stands itself, as large as its scale
    FIELD() HighlightShape highlightShape = HighlightShape::Square;
    FIELD() bool freezePosition = false;
    void SetupElement(const Stage& stage) override;

protected:
    void LateUpdate() override;

private:
    void Place();
    Handle<ui::UIElement> target;
    Handle<views::MaskOverlayCutout> hole;
    Vec3 lastPlace{0, 0, 0};
    Vec2 lastSize{0, 0};
};

// The usual content: a figure with a bubble beside what is lit, and a hand on it.
class COMPONENT() TutorialMessage : public TutorialElement {
public:
    FIELD() Handle<Object> bubble;
    FIELD() Handle<ui::UILabel> label;
    FIELD() Handle<Object> hand;
    FIELD() float distance = 150;  // of the bubble's middle from the edge of what is lit
    std::string target;
    void SetupElement(const Stage& stage) override;

protected:
    void LateUpdate() override;  // what is lit moves when the window changes

private:
    Handle<ui::UIElement> lit;
};

}  // namespace tutorials
