/*
 * Opens and closes bubbles, and fits their box to the content, the view and the list around them.
 * One fiber runs either the opening or the closing, and `tooltipOpen` becomes true only when the
 * opening is through, so a bubble on its way is neither opened again nor closed by a press. Before
 * each opening Place moves the box, which is why the content and its width have to be set first.
 */
#include "game/views/Tooltips.h"

#include "engine/base/Clock.h"
#include "engine/input/Input.h"
#include "game/foundation/FiberAnimation.h"
#include "game/ui/Label.h"
#include "game/ui/ScrollPanel.h"
#include "game/ui/Sprite.h"
#include "game/ui/UICamera.h"

namespace views {

namespace {

constexpr Vec3 closed{0.01f, 0.01f, 0.01f}, open{1, 1, 1};

void RemoveChildren(Object& list) {
    while (!list.Children().empty()) {  // at once, so that the layout does not count them
        Object& old = *list.Children().back();
        old.SetParent(nullptr, Keep::Local);
        old.SetActive(false);
        old.Destroy();
    }
}

}  // namespace

void KeepInView(Object& box, const engine::Transform& explained) {
    const auto* view = box.FindAbove<UIView>();
    auto* arrow = box.FindChild("arrow");
    if (!view || !arrow) return;
    // Half the view less a margin of 8: a view 640 wide allows x from -312 to 312.
    const float edge = GetElementSize(view->GetObject()).x / 2 - 8;
    const auto inView = [&](Vec3 place) { return view->GetTransform().PointFromWorld(place).x; };
    const float pointed = inView(explained.Position());
    // How many units of the view one unit beside the explained thing covers; it turns sizes into
    // view units and the move back into local ones.
    const float scale = inView(explained.PointToWorld({1, 0, 0})) - pointed;
    // A box wider than the view gets a reach of 0 and stands in the middle.
    const float reach = std::max(0.f, edge - GetElementSize(box).x * scale / 2);
    // With an edge of 312, a box 110 wide at scale 1 may have its middle at 257 at most. For
    // something at 300 it moves by -43, and the arrow inside it by 43 the other way, so it still
    // points to 300.
    const float moved = (std::clamp(pointed, -reach, reach) - pointed) / scale;
    const auto moveTo = [](Object& object, float x) {
        const Vec3 place = object.transform.LocalPosition();
        object.transform.SetLocalPosition({x, place.y, place.z});
    };
    moveTo(box, moved);
    moveTo(*arrow, -moved);
}

bool ClosingPress::Closes(bool isOpen) {
    // Stands before the return, so that letting go is also noticed while nothing is open.
    if (!UICamera::AnyPointerHeld()) isHeld = false;
    if (!isOpen || !engine::Input::AnythingWentDown()) return false;
    isHeld = UICamera::AnyPointerHeld();
    return true;
}

void HideableTooltip::Show() {
    // Does nothing while the bubble is opening or closing, so repeated calls don't start it over.
    if (fiber.IsTerminated() && ReadyToShow() && !tooltipOpen && tooltipPivot) fiber.Start(ShowTooltip());
}

void HideableTooltip::ShowForDuration(float seconds) {
    if (fiber.IsTerminated() && ReadyToShow() && !tooltipOpen && tooltipPivot) fiber.Start(ShowAndHide(seconds));
}

Routine<> HideableTooltip::ShowAndHide(float seconds) {
    co_await ShowTooltip();
    const auto isTapped = [] { return engine::Input::AnythingWentDown() && !UICamera::InputDisabled(); };
    // The time counts from when the bubble is fully open. Update closes nothing while this fiber
    // runs, so the tap has to be watched for here; with `manualHide` only the time ends it.
    for (; seconds > 0 && (manualHide || !isTapped()); seconds -= engine::Clock::UnscaledFrameTime()) co_await Frame{};
    co_await HideTooltip();
}

Routine<> HideableTooltip::ShowTooltip() {
    Place();
    Shown.Raise();
    tooltipPivot->SetActive(true);
    co_await FiberAnimation::ScaleTransform(tooltipPivot, closed, open, tooltipCurve, tooltipTime);
    tooltipOpen = true;
}

Routine<> HideableTooltip::HideTooltip() {
    co_await FiberAnimation::ScaleTransform(tooltipPivot, open, closed, tooltipCurve, tooltipTime);
    // This terminates the very fiber that the closing runs on, so it comes last.
    HideInstantly();
}

// Both also while it is on its way: what is half open then would count as open, though nobody sees it.
void HideableTooltip::ShowInstantly() {
    fiber.Terminate();
    Place();
    if (tooltipPivot) {
        tooltipPivot->SetActive(true);
        // A bubble that was closed with its animation is still tiny, so the scale has to be set,
        // too.
        tooltipPivot->transform.SetLocalScale(open);
    }
    tooltipOpen = true;
    Shown.Raise();
}

void HideableTooltip::HideInstantly() {
    fiber.Terminate();
    if (tooltipPivot) tooltipPivot->SetActive(false);
    tooltipOpen = false;
    // Raised also when nothing was open, as after Initialize with items.
    Hidden.Raise();
}

bool HideableTooltip::MoveTo(Vec2 place) {
    const Vec3 before = GetTransform().Position();
    // Less than one unit away counts as the same place. While the press that closed the bubble is
    // held there, it isn't moved or freed for opening.
    if (closingPress.IsHeld() && glm::distance(Vec2(before), place) < 1) return false;
    HideInstantly();
    GetTransform().SetPosition({place, before.z});
    return true;
}

void HideableTooltip::Update() {
    if (closingPress.Closes(fiber.IsTerminated() && tooltipOpen && !manualHide)) fiber.Start(HideTooltip());
}

void HideableTooltip::Disabled() {
    // Not left half open, for when its view comes back.
    const bool wasMoving = !fiber.IsTerminated();
    // `wasMoving` has to be read before this, since a terminated fiber no longer tells that it was
    // on its way.
    fiber.Terminate();
    if (wasMoving || tooltipOpen) HideInstantly();
}

void RewardTooltip::Initialize(const std::vector<Item>& items) {
    initialized = true;
    if (tooltipLabel) tooltipLabel->GetObject().SetActive(false);
    if (rewardLayout) {
        Object& list = rewardLayout->GetObject();
        RemoveChildren(list);
        for (auto& item : items) {
            if (!rewardItemTemplate) break;
            Object& made = rewardItemTemplate->Create(&list);
            made.SetLayerBelow(list.layer);
            if (auto* sprite = made.FindBelow<UISprite>(engine::Inactive::Include)) sprite->SetSprite(item.sprite);
            if (auto* label = made.FindBelow<UILabel>(engine::Inactive::Include)) label->SetText(item.amount);
        }
        rewardLayout->Element().MarkNeedsLayout();
    }
    if (boxSprite && controlBoxSize) {
        constexpr float widest = 616;  // in a view on a phone
        // With the default widths 9 items take 5 + 9 * 50 = 455; 13 would take 655 and are held at
        // 616.
        const float width = std::min(widest, tooltipWidthBase + tooltipWidthPerItem * static_cast<float>(items.size()));
        boxSprite->SetSize({width, boxSprite->Size().y});
        if (controlXposition) boxSprite->SetLocalPosition({-width / 2 - 10, 0});
    }
    // Ends an opening that is under way, too. Otherwise Show would be refused, and the box would
    // keep the place worked out for its old width.
    HideInstantly();
}

void RewardTooltip::Initialize(const std::vector<Item>& items, int progress, int total) {
    Initialize(items);
    // Progress beyond the goal is cut: 7 of 5 reads "5/5".
    if (progressLabel) progressLabel->SetText(fmt::format("{}/{}", std::min(progress, total), total));
}

void RewardTooltip::Initialize(const std::string& text) {
    initialized = true;
    if (rewardLayout) RemoveChildren(rewardLayout->GetObject());
    if (!tooltipLabel) return;
    tooltipLabel->GetObject().SetActive(true);
    tooltipLabel->SetText(text);
    // Measured after the text is set, since the width follows the label.
    if (boxSprite)
        boxSprite->SetSize({tooltipWidthForText + tooltipLabel->Size().x + tooltipWidthBase, boxSprite->Size().y});
}

void RewardTooltip::Place() {
    if (!boxSprite) return;
    KeepInView(boxSprite->GetObject(), GetTransform());
    KeepInList();
}

// Above one of the first rows it would be cut off.
void RewardTooltip::KeepInList() {
    auto* list = GetObject().FindAbove<ui::UIScrollablePanel>();
    if (!list || !boxSprite->GetObject().FindChild("arrow")) return;
    // Back to the template's side first, so that each opening is judged anew, wherever the last
    // one ended.
    if (isTurned) Turn();
    const Rect room = GetElement(list->GetObject())->GetRectInWorldPos();
    // The height in the world of the box's upper edge for 1 and of its lower edge for -1.
    const auto edge = [&](float side) {
        return GetTransform().PointToWorld({0, boxSprite->LocalPosition().y + side * boxSprite->Size().y / 2, 0}).y;
    };
    const float cutAbove = edge(1) - room.Top();
    if (cutAbove <= 0) return;
    Turn();
    if (room.y - edge(-1) > cutAbove) Turn();  // there is even less room below
}

void RewardTooltip::Turn() {
    isTurned = !isTurned;
    Object& box = boxSprite->GetObject();
    const auto moveTo = [](Object& part, float y) {
        const Vec3 place = part.transform.LocalPosition();
        part.transform.SetLocalPosition({place.x, y, place.z});
    };
    // Mirrors the box at the origin of the tooltip's parent. With the tooltip at 30 and the box at
    // 76 it stands at 106; the new 76 is -76 - 60 = -136, which gives -106. A second turn brings
    // back 76.
    moveTo(box, -box.transform.LocalPosition().y - 2 * GetTransform().LocalPosition().y);
    Object& arrow = *box.FindChild("arrow");
    moveTo(arrow, -arrow.transform.LocalPosition().y);
    arrow.transform.SetLocalAngles({0, 0, isTurned ? 180 : 0});
}

std::vector<UILabel*> RewardTooltip::Amounts() const {
    return rewardLayout ? rewardLayout->GetObject().FindAllBelow<UILabel>(Inactive::Include) : std::vector<UILabel*>();
}
void RewardTooltip::SetColor(const Color& color) {
    for (auto* label : Amounts()) label->SetColor(color);
}
void RewardTooltip::SetNewLabelAmounts(const std::vector<Item>& items) {
    const auto labels = Amounts();
    // Amounts go to labels by order, which relies on one label per item. Labels or items left over
    // are ignored.
    for (size_t i = 0; i < std::min(labels.size(), items.size()); ++i) labels[i]->SetText(items[i].amount);
}

}  // namespace views
