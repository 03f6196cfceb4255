#include "game/ui/ScrollPanel.h"

#include "engine/base/Clock.h"
#include "engine/graphics/Device.h"
#include "engine/input/Input.h"
#include "game/ui/UICamera.h"

namespace ui {

using engine::Clock;
using engine::Input;

void UIScrollablePanel::Created() {
    if (!ScrollRoot) ScrollRoot = GetObject().FindChild("ScrollRoot");
    if (!ScrollRoot) ScrollRoot = Object::Create("ScrollRoot", &GetObject());
    arrangedSize = Size();
    SetActualScrollOffset(LowerLeft());
}

void UIScrollablePanel::CutAtEdges() {
    constexpr float uncut = 10000;
    const Vec2 size = Size();
    GetObject().Get<engine::Crop>()->size = {scrollAxis == ScrollAxis::Vertical ? uncut : size.x,
                                             scrollAxis == ScrollAxis::Horizontal ? uncut : size.y};
}

// What was at the start of the panel, or as far from it as the player has scrolled, is there again.
void UIScrollablePanel::UIElementSizeChanged() {
    if (!ScrollRoot) return;
    if (const Vec2 size = Size(); !NearlyEqual(size, arrangedSize)) {
        auto start = [this](Vec2 of) {
            return Vec2(-of.x / 2, startFromTop ? of.y / 2 - TotalContentSize.y : -of.y / 2);
        };
        const Vec2 scrolled = offset - start(arrangedSize);
        arrangedSize = size;
        CutAtEdges();
        Arrange();
        SetActualScrollOffset(start(size) + scrolled);
    }
    UpdateCellVisibility(forceVisibilityUpdate);
}

void UIScrollablePanel::Disabled() {
    if (!ScrollRoot || disableCellVisibility) return;  // nobody would show them again
    for (auto* cell : Cells()) {
        if (!ElementIsVisible(*cell)) continue;
        SetElementVisibility(*cell, false);
        OnCellDisappear.Raise(*cell);
    }
}

engine::Camera* UIScrollablePanel::ViewCamera() const {
    auto* camera = UICamera::FindCameraForLayer(GetObject().layer);
    return camera ? &camera->GetCamera() : nullptr;
}

std::vector<UIElement*> UIScrollablePanel::Cells() const {
    std::vector<UIElement*> cells;
    if (!ScrollRoot) return cells;
    for (auto& child : ScrollRoot->Children())
        if (auto* cell = GetElement(*child); cell && !child->IsGone()) cells.push_back(cell);
    return cells;
}

// ---- The finger ----

static Vec2 Along(const UIScrollablePanel& panel) {
    using enum UIScrollablePanel::ScrollAxis;
    return {panel.scrollAxis != Vertical, panel.scrollAxis != Horizontal};
}

// A list glides in equal steps, however long the frames are: else it would fly far on a slow phone.
static constexpr float step = 1 / 60.f;
static int StepsOfFrame() { return std::max(1, static_cast<int>(std::lround(Clock::FrameTime() / step))); }

constexpr float slowestWheel = 0.001f;  // units a step

Vec2 UIScrollablePanel::PointerInPanel() const {
    auto* camera = ViewCamera();
    if (!camera) return lastPosition;
    return Vec2(camera->ScreenToWorld({Input::MousePosition(), 0})) - Vec2(GetTransform().Position());
}

Handle<Object> UIScrollablePanel::ObjectBehind(Vec2 screenPosition) const {
    auto* camera = UICamera::FindCameraForLayer(GetObject().layer);
    if (!camera) return nullptr;
    return camera->RaycastPastObject(camera->GetCamera().ScreenRay(screenPosition), GetObject()).object;
}

void UIScrollablePanel::EndPress() {
    if (auto pressed = std::exchange(lastObjectPressed, nullptr)) pressed->Send("OnPress", false);
}

void UIScrollablePanel::OnPress(bool pressed) {
    if (!pressed) return EndPress();
    pressedAt = Input::MousePosition();
    if (dragging) return;
    constexpr float barely = 1;  // units a step
    const bool isByWheel = std::abs(std::exchange(scrollSpeed, 0.f)) > slowestWheel;
    onlyStops = !isByWheel && glm::length(speed) > barely;
    speed = {0, 0};
    if (onlyStops) return;
    lastObjectPressed = ObjectBehind(pressedAt);
    if (lastObjectPressed) lastObjectPressed->Send("OnPress", true);
}

void UIScrollablePanel::OnDrag(Vec2) {
    constexpr float dragThreshold = 15;  // pixels; less is a tap
    if (!canDrag || dragging || !ViewCamera()) return;
    if (glm::distance(Input::MousePosition(), pressedAt) <= dragThreshold) return;
    scrollSpeed = 0;
    speed = {0, 0};
    dragging = true;
    lastPosition = guardedPosition = PointerInPanel();
    guardedOffset = offset;
    EndPress();
}

void UIScrollablePanel::OnReleaseAtPos(Vec2 position) {
    const bool isTap = !dragging && !onlyStops && glm::length(speed) < 0.01f && !UICamera::IsCovered(GetObject());
    if (dragging) {  // on a slow phone most of a flick may lie in its last frame
        const Vec2 last = (PointerInPanel() - lastPosition) * Along(*this) / static_cast<float>(StepsOfFrame());
        if (glm::length(last) > glm::length(speed)) speed = last;
    }
    dragging = false;
    if (!isTap) return;
    auto behind = ObjectBehind(position);
    if (!behind) return;
    Handle<UIScrollablePanel> self = this;
    behind->Send("OnClick");
    if (self && behind) OnContentClicked.Raise(*behind);
}

void UIScrollablePanel::OnScroll(float wheel) {
    if (!isMouseScrollable) return;
    dragging = false;
    scrollSpeed = mouseScrollSpeed * wheel;
}

// ---- Movement ----

void UIScrollablePanel::Update() {
    // A finger lifted while input was locked, or over another view, is never reported.
    if (UICamera::InputDisabled() || !UICamera::AnyPointerHeld()) {
        dragging = false;
        EndPress();
    }
    const Vec2 before = offset;
    Vec2 next = offset;
    Edge vertical, horizontal;
    for (int i = dragging ? 1 : StepsOfFrame(); i > 0; --i) {
        DetectAndAdjustForEdges(next, vertical, horizontal);
        ScrollLogic(next, vertical, horizontal);
        offset = next;
    }
    if (NearlyEqual(next, before)) return void(offset = before);
    SetActualScrollOffset(next);
    UpdateCellVisibility(false);
    Scrolling();
}

UIScrollablePanel::Edge UIScrollablePanel::CalculateVerticalEdge() const {
    const float half = Size().y / 2, top = half - TotalContentSize.y;
    const float lower = startFromTop ? top : std::min(-half, top), upper = startFromTop ? std::max(top, -half) : -half;
    return offset.y > upper ? Edge(upper) : offset.y < lower ? Edge(lower) : std::nullopt;
}

UIScrollablePanel::Edge UIScrollablePanel::CalculateHorizontalEdge() const {
    const Rect bounds = GetOffsetBoundaries();
    const float highest = bounds.x, lowest = highest - std::max(TotalContentSize.x - bounds.width, 0.f);
    return offset.x < lowest ? Edge(lowest) : offset.x > highest ? Edge(highest) : std::nullopt;
}

void UIScrollablePanel::DetectAndAdjustForEdges(Vec2& next, Edge& vertical, Edge& horizontal) {
    const float pull = std::min(step * edgeSeekSpeed, 1.f);
    if (scrollAxis != ScrollAxis::Horizontal && (vertical = CalculateVerticalEdge())) {
        next.y += (*vertical - next.y) * pull;
        speed.y *= edgeDamping;
    }
    if (scrollAxis != ScrollAxis::Vertical && (horizontal = CalculateHorizontalEdge())) {
        next.x += (*horizontal - next.x) * pull;
        speed.x *= edgeDamping;
    }
}

namespace {
// A faster movement in the same direction counts at once, everything else by and by.
float Smoothed(float old, float now) {
    return (old > 0 && now > old) || (old <= 0 && now < old) ? now : old + (now - old) * 0.2f;
}
}  // namespace

void UIScrollablePanel::ScrollLogic(Vec2& next, Edge vertical, Edge horizontal) {
    auto follow = [&](Vec2 movement) { speed = {Smoothed(speed.x, movement.x), Smoothed(speed.y, movement.y)}; };
    const Vec2 along = Along(*this);
    if (dragging) {
        const Vec2 pointer = PointerInPanel(), movement = (pointer - lastPosition) * along;
        lastPosition = pointer;
        follow(movement / static_cast<float>(StepsOfFrame()));
        next += movement;
        const Vec2 stretched = guardedOffset + (pointer - guardedPosition) * edgeElasticity;
        if (vertical) next.y = stretched.y;
        if (horizontal) next.x = stretched.x;
        if (vertical || horizontal) return;
        guardedPosition = pointer;
        guardedOffset = next;
    } else if (std::abs(scrollSpeed) > slowestWheel) {
        follow(scrollSpeed * along);
        next += scrollSpeed * along;
        scrollSpeed *= damping;
    } else {
        next += speed;
        speed *= damping;
    }
}

float UIScrollablePanel::PixelSize() const {
    const float height = Device::ScreenSize().y;
    return pixelPerfectCamera && height > 0 ? 2 * pixelPerfectCamera->orthographicSize / height : 0;
}

void UIScrollablePanel::SetActualScrollOffset(Vec2 value) {
    if (!ScrollRoot) return;
    offset = value;
    Vec2 place = CustomScrollChecker ? CustomScrollChecker(value) : value;
    if (const float pixel = PixelSize(); pixel > 0) place = pixel * glm::floor(place / pixel);
    ScrollRoot->transform.SetLocalPosition({place, 0});
}

void UIScrollablePanel::SetContentOffset(Vec2 from) {
    speed = {0, 0};
    SetActualScrollOffset(LowerLeft() - from);
    UpdateCellVisibility(false);
}

void UIScrollablePanel::SetScrollInternal(Vec2 target, bool isJump) {
    speed = {0, 0};
    SetActualScrollOffset(target);
    const float y =
        scrollAxis == ScrollAxis::Vertical ? CalculateVerticalEdge().value_or(target.y) : -TotalContentSize.y / 2;
    const float x =
        scrollAxis == ScrollAxis::Horizontal ? CalculateHorizontalEdge().value_or(target.x) : -TotalContentSize.x / 2;
    SetActualScrollOffset({x, y});
    if (!isJump || !optimizedChecker) return UpdateCellVisibility(false);
    auto changed = [this](const Handle<UIElement>& cell, bool isInside) {
        if (cell && isInside != ElementIsVisible(*cell)) SetElementVisibility(*cell, isInside);
    };
    optimizedChecker->StartJump();
    UpdateCellVisibility(false);
    optimizedChecker->EndJump(changed);
}

void UIScrollablePanel::SetScrollAnimated(Vec2 target, float duration, engine::Curve curve) {
    scrollAnimationFiber.Start(ScrollWithAnimation(offset, target, duration, std::move(curve)));
}

Routine<> UIScrollablePanel::ScrollWithAnimation(Vec2 start, Vec2 end, float duration, engine::Curve curve) {
    for (float elapsed = 0; elapsed < duration; elapsed += Clock::FrameTime()) {
        const float part = Clamp01(elapsed / duration);
        SetScroll(start + (end - start) * curve.Evaluate(part, part));
        co_await Frame{};
    }
    SetScroll(end);
}

Routine<> UIScrollablePanel::WaitForScrollAnimation() {
    return [](this auto, Handle<UIScrollablePanel> panel) -> Routine<> {
        while (panel && panel->IsAnimating()) co_await Frame{};
    }(this);
}

void UIScrollablePanel::ScrollRectToVisible(const Rect& rect) {
    float x = offset.x;
    if (LowerLeft().x > rect.x + x) {
        x = LowerLeft().x - rect.x;
    } else if (UpperRight().x < rect.Right() + x) {
        x = UpperRight().x - rect.Right();
    }
    SetActualScrollOffset({x, offset.y});
    UpdateCellVisibility(false);
}

// ---- The content ----

void UIScrollablePanel::SetTotalContentSize(float width, float height) {
    TotalContentSize = {width, height};
    UpdateCellVisibility(true);
}

void UIScrollablePanel::CalculateContentSize() {
    if (!ScrollRoot) return;
    UIBounds bounds{Vec2(9999), Vec2(-9999)};
    if (scrollAxis == ScrollAxis::Vertical) bounds.min.x = bounds.max.x = 0;
    if (limitAutoContentSize) {
        bounds.min = glm::min(bounds.min, Vec2(autoContentSizeLimits.x, autoContentSizeLimits.y));
        bounds.max = glm::max(bounds.max, Vec2(autoContentSizeLimits.width, autoContentSizeLimits.height));
    } else {
        for (auto* cell : Cells())
            if (cell->IsEnabled()) bounds.Encapsulate(cell->GetRectInLocalPos());
    }
    const Rect& padding = AutoContentSizePadding;
    const Vec3 move{Vec2(padding.x, padding.y) - bounds.min, 0};
    for (auto& child : ScrollRoot->Children())
        child->transform.SetLocalPosition(child->transform.LocalPosition() + move);
    TotalContentSize = bounds.Size() + Vec2(padding.x + padding.width, padding.y + padding.height);
    SetActualScrollOffset(LowerLeft());
    UpdateCellVisibility(false);
}

void UIScrollablePanel::MoveChildrenToScrollRoot() {
    std::vector<Handle<Object>> children;
    for (auto& child : GetObject().Children())
        if (ScrollRoot != child.get()) children.push_back(child.get());
    for (auto& child : children) {
        if (!child) continue;
        child->SetParent(ScrollRoot.Get(), engine::Keep::World);
        if (auto* cell = GetElement(*child)) SetElementVisibility(*cell, false);
    }
    CalculateContentSize();
}

void UIScrollablePanel::DestroyAllContent() {
    InvalidateOptimization();
    if (ScrollRoot) {
        std::vector<Handle<Object>> children;
        for (auto& child : ScrollRoot->Children()) children.push_back(child.get());
        for (auto& child : children) {
            if (!child) continue;
            child->SetParent(nullptr, engine::Keep::World);
            child->Destroy();
        }
    }
    TotalContentSize = {0, 0};
}

// ---- Which cells show ----

bool UIScrollablePanel::ElementIsVisible(const UIElement& element) const {
    if (auto* own = element.GetObject().Get<IScrollVisibility>()) return own->ElementIsVisible();
    return !autoDisableHiddenElements || element.GetObject().IsActive();
}

void UIScrollablePanel::SetElementVisibility(UIElement& element, bool visible) {
    Handle<UIElement> cell = element;
    if (auto* own = element.GetObject().Get<IScrollVisibility>()) {
        own->SetElementIsVisible(visible);
    } else if (autoDisableHiddenElements) {
        element.GetObject().SetActive(visible);
    }
    if (cell) OnCellVisibilityChanged.Raise(*cell, visible);
}

void UIScrollablePanel::PrepareOptimization() {
    std::vector<Handle<UIElement>> cells;
    for (auto* cell : Cells()) cells.push_back(cell);
    optimizedChecker = std::make_unique<Overlap2DChecker<Handle<UIElement>>>(
        cells, [](const Handle<UIElement>& cell) { return cell ? cell->GetRectInLocalPos() : Rect(); });
}

void UIScrollablePanel::UpdateCellVisibility(bool forceAll) {
    if (disableCellVisibility || !ScrollRoot) return;
    const Vec2 root(ScrollRoot->transform.LocalPosition()), size = Size();
    if (optimizedChecker && !forceAll) {
        const float pixel = PixelSize();
        const Vec2 corner = -root - size / 2.f;
        optimizedChecker->Check({corner.x, corner.y, size.x - pixel, size.y - pixel},
                                [this](const Handle<UIElement>& cell, bool isInside) {
                                    if (cell && isInside != ElementIsVisible(*cell))
                                        SetElementVisibility(*cell, isInside);
                                });
        return;
    }
    std::vector<Handle<UIElement>> cells;  // showing one may change the others
    for (auto* cell : Cells()) cells.push_back(cell);
    for (auto& cell : cells) {
        if (!cell) continue;
        const Vec2 distance = glm::abs(root + cell->LocalPosition()), reach = (size + cell->Size()) / 2.f;
        const bool isInside = distance.x < reach.x && distance.y < reach.y;
        if (forceAll || ElementIsVisible(*cell) != isInside) SetElementVisibility(*cell, isInside);
    }
}

}  // namespace ui
