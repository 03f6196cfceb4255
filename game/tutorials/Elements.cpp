/*
 * Finds objects and buttons of a view by path, and gives the usual step elements their behaviour:
 * triggers that end a step, a stop for scrolling, a hole in the darkness, and a bubble with a
 * hand. SetupElement has to come first, because it turns paths into handles and subscribes to
 * clicks; the waiting routines and LateUpdate work from those handles. They are tested again
 * later, since the view can lose its objects while a step runs.
 */
#include "game/tutorials/Elements.h"

#include "engine/base/Clock.h"
#include "engine/input/Input.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Logging.h"
#include "game/ui/Button.h"
#include "game/ui/UICamera.h"

namespace tutorials {

using engine::Clock;
using engine::Inactive;
using engine::Input;

// What was made from a template is also found by the template's name.
static bool IsNamed(const Object& object, std::string_view name) {
    std::string_view own = object.name;
    // The ending is cut only from a name longer than the one sought, so a path that itself says
    // "play(Clone)" still matches.
    if (own.size() > name.size() && own.ends_with("(Clone)")) own.remove_suffix(std::string_view("(Clone)").size());
    return own == name;
}

static Object* FindPath(const Object& parent, std::string_view path, bool startsAnywhere) {
    // Without a slash this is npos, and substr then yields the whole path as the last name.
    const size_t slash = path.find('/');
    for (auto& child : parent.Children()) {
        if (IsNamed(*child, path.substr(0, slash))) {
            if (slash == path.npos) return child.get();
            // If this "panel" has no "play" in it, the search goes on with its siblings, so a
            // second "panel" can still match.
            if (auto* found = FindPath(*child, path.substr(slash + 1), false)) return found;
        }
        // Depth first: a match deep in an earlier child wins over one in a later child.
        if (startsAnywhere)
            if (auto* found = FindPath(*child, path, true)) return found;
    }
    return nullptr;
}

Object* FindInView(const UIView& view, const std::string& path) {
    if (path.empty()) return nullptr;
    // The exact path from the root comes first, or else a namesake deeper in an earlier branch
    // could be taken for it.
    auto* fromItsRoot = FindPath(view.GetObject(), path, false);
    return fromItsRoot ? fromItsRoot : FindPath(view.GetObject(), path, true);
}

std::vector<Handle<ui::UIButton>> FindButtons(const UIView& view, const std::string& path, Inactive inactive) {
    std::vector<Handle<ui::UIButton>> buttons;
    if (auto* target = FindInView(view, path))
        for (auto* button : target->FindAllBelow<ui::UIButton>(inactive)) buttons.emplace_back(button);
    return buttons;
}

// ---- Triggers ----

namespace {
Routine<> WaitForAnyInput(bool isIgnoredByOthers) {
    std::optional<ui::InputLock> lock;
    if (isIgnoredByOthers) lock.emplace();
    while (!Input::AnythingWentDown()) co_await Frame{};
    // The lock outlasts the press by a frame, so that the press is over for the others before they
    // get input again.
    co_await Frame{};
}
}  // namespace

Routine<> TutorialCompleteStepOnAnyPress::WaitForCompleteStepCondition() { return WaitForAnyInput(shouldIgnoreInput); }

void TutorialCompleteStepOnElement::SetupElement(const Stage& stage) {
    const auto inactive = includeHiddenButtons ? Inactive::Include : Inactive::Skip;
    buttons = FindButtons(stage.view, triggerStepCompleteViewElementPath, inactive);
    for (auto& button : buttons) {
        // The curtain has switched the view's buttons off before this runs; without this line the
        // awaited click could not come.
        button->SetEnabled(true);
        clicks.emplace_back(button->Clicked, [this] { wasClicked = true; });
    }
}

bool TutorialCompleteStepOnElement::CanStillComplete() const {
    // A click may destroy its own button, so the click is asked for first. With no buttons from
    // the start any press will do, and nothing can be lost.
    return wasClicked || buttons.empty() || std::ranges::any_of(buttons, &Handle<ui::UIButton>::operator bool);
}

Routine<> TutorialCompleteStepOnElement::WaitForCompleteStepCondition() {
    // After Teardown has emptied the clicks, the loop below ends too, even without a click.
    if (clicks.empty()) co_await WaitForAnyInput(true);
    while (!wasClicked && !clicks.empty()) co_await Frame{};
}

// ---- The view ----

void TutorialElementDisableScroller::SetupElement(const Stage& stage) {
    for (auto* panel : stage.view.GetObject().FindAllBelow<ui::UIScrollablePanel>()) {
        auto* collider = panel->GetObject().Get<engine::BoxCollider>();
        // A collider that is off already is not noted, so Teardown does not switch on what others
        // had switched off.
        if (!collider || !collider->IsEnabled()) continue;
        collider->SetEnabled(false);
        if (enableOnTeardown) stopped.emplace_back(collider);
    }
}
void TutorialElementDisableScroller::Teardown() {
    for (auto& collider : std::exchange(stopped, {}))
        if (collider) collider->SetEnabled(true);
}

// ---- The content ----

void TutorialElementHighlight::SetupElement(const Stage& stage) {
    auto* object = FindInView(stage.view, elementPathToHighlight);
    // Without a target, Place falls back to this object's own place and scale.
    target = object ? ui::GetElement(*object) : nullptr;
    hole = stage.darkness.AddCutout();
    Place();
}

void TutorialElementHighlight::Place() {
    const Object& lit = target ? target->GetObject() : GetObject();
    const Vec3 place = lit.transform.Position();
    // An element of 100x40 at scale 1.5 gives a hole of 150x60.
    const Vec2 size = target ? target->Size() * Vec2(lit.transform.Scale()) : Vec2(lit.transform.Scale());
    // Runs each frame from LateUpdate; the hole is shaped anew only when something has moved or
    // changed its size.
    if (place == lastPlace && size == lastSize) return;
    lastPlace = place, lastSize = size;
    GetTransform().SetPosition({Vec2(place), GetTransform().Position().z});
    highlightShape == HighlightShape::Oval ? hole->SetOvalFromSceneObject(lit, size)
                                           : hole->SetRectFromSceneObject(lit, size);
}
void TutorialElementHighlight::LateUpdate() {
    // There is no hole before SetupElement. A frozen one stays where SetupElement has put it.
    if (hole && !freezePosition) Place();
}

void TutorialMessage::SetupElement(const Stage& stage) {
    auto* object = FindInView(stage.view, target);
    lit = object ? ui::GetElement(*object) : nullptr;
    if (hand) hand->SetActive(bool(lit));
    LateUpdate();
}

void TutorialMessage::LateUpdate() {
    // Once what is lit has gone, bubble and hand stay at their last place.
    if (!lit) return;
    const Vec2 place(lit->GetTransform().Position());
    // On the lower right of it, so that one sees what it is.
    if (hand) {
        // A quarter of the size, at most 30 each way: 80x200 gives 20 to the right and 30 down.
        const Vec2 aside = glm::min(lit->Size() / 4.0f, Vec2(30));
        constexpr float size = 90;
        const float lowest = GetTransform().Position().y - ui::GetElementSize(GetObject()).y / 2 + size;
        const float tip = std::max(place.y - aside.y, lowest);  // at the screen's lower edge, too, it is a hand
        hand->transform.SetPosition({place.x + aside.x, tip, hand->transform.Position().z});
    }
    if (!bubble) return;
    const float away = lit->Size().y / 2 + distance;
    constexpr float lowest = -300;  // for the bubble's middle; titles stand above what is lit
    // With distance 150 and an element 100 high, away is 200. At y 0 the bubble goes below, to
    // -200; at y -150 that would be -350, so it goes above, to 50.
    const bool fitsBelow = place.y - away > lowest;
    bubble->transform.SetLocalPosition(
        {0, fitsBelow ? place.y - away : place.y + away, bubble->transform.LocalPosition().z});
}

}  // namespace tutorials
