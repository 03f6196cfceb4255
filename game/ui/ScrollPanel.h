#pragma once

// A window onto more than it can show. The panel's element is what is visible; its child "ScrollRoot" holds the cells
// and moves under the finger, glides on, and springs back at its ends. Cells are cut at these ends, and inactive out of
// sight; sideways, badges and shadows may stick out. Taps go through to the cell below the finger: so the panel's
// collider must lie in front of the cells'.
//
//     panel.MoveChildrenToScrollRoot();                 // cells that the template placed
//     panel.SetScroll(-Vec2(cell.LocalPosition()));     // this cell into the middle, as far as the ends allow
//     co_await panel.WaitForScrollAnimation();
//
// The offset is the root's place in the panel: (-W/2, -H/2) shows the content's lower left corner in the panel's.
// Lists, grids and pickers (ListPanels.h) fill themselves.

#include "engine/scene/Crop.h"
#include "engine/scene/Curve.h"
#include "game/foundation/Routine.h"
#include "game/ui/Element.h"
#include "game/ui/OverlapChecker.h"

namespace engine {
class BoxCollider;
class Camera;
}  // namespace engine

namespace ui {

// On a cell: it shows and hides itself.
class IScrollVisibility {
public:
    virtual ~IScrollVisibility() = default;
    virtual bool ElementIsVisible() const = 0;
    virtual void SetElementIsVisible(bool visible) = 0;
};

class COMPONENT() REQUIRES(ui::UIElement) REQUIRES(engine::BoxCollider) REQUIRES(engine::Crop) UIScrollablePanel
    : public Component {
public:
    enum class ScrollAxis { Horizontal = 0, Vertical = 1, Both = 2 };

    Event<UIElement&, bool> OnCellVisibilityChanged;
    Event<UIElement&> OnCellDisappear;  // hidden with the panel
    Event<Object&> OnContentClicked;

    FIELD() ScrollAxis scrollAxis = ScrollAxis::Horizontal;
    FIELD() float edgeDamping = 0.5f;     // beyond an end: factor of the speed, 60 times a second,
    FIELD() float edgeSeekSpeed = 5;      // the rate at which it is pulled back,
    FIELD() float edgeElasticity = 0.5f;  // and the part of the finger's way that still counts
    FIELD() float damping = 0.98f;
    FIELD() bool startFromTop = false;  // short content rests at the top
    FIELD() bool limitAutoContentSize = false;
    FIELD() Rect autoContentSizeLimits;  // then the content is from (x, y) to (width, height), not measured
    FIELD() bool autoDisableHiddenElements = true;
    FIELD() bool disableCellVisibility = false;
    FIELD() bool isMouseScrollable = false;
    FIELD() float mouseScrollSpeed = 30;
    FIELD() Handle<engine::Camera> pixelPerfectCamera;  // cells stand on its whole pixels
    FIELD() bool forceVisibilityUpdate = false;

    Handle<Object> ScrollRoot;
    Rect AutoContentSizePadding;  // left, bottom, right, top
    Vec2 TotalContentSize{0, 0};
    std::function<Vec2(Vec2)> CustomScrollChecker;  // from the offset to where the root is put

    UIElement& Element() const { return *GetElement(GetObject()); }
    Vec2 Size() const { return Element().Size(); }
    void SetSize(Vec2 size) { Element().SetSize(size); }
    Vec2 LowerLeft() const { return -Size() / 2.f; }
    Vec2 UpperRight() const { return Size() / 2.f; }
    engine::Camera* ViewCamera() const;  // that shows the panel; without one it can't be dragged

    bool IsDragging() const { return dragging; }
    Vec2 Speed() const { return speed; }  // units in a 60th of a second
    bool IsAnimating() const { return !scrollAnimationFiber.IsTerminated(); }
    void EnableDragging() { canDrag = true; }
    void DisableDragging() { canDrag = false; }

    Vec2 ActualScrollOffset() const { return offset; }
    void SetActualScrollOffset(Vec2 value);
    void SetContentOffset(Vec2 from);  // content units from the lower left corner
    void SetScroll(Vec2 target) { SetScrollInternal(target, false); }
    void JumpToTarget(Vec2 target) { SetScrollInternal(target, true); }
    void SetScrollAnimated(Vec2 target, float duration, engine::Curve curve = {});
    Routine<> WaitForScrollAnimation();
    void ScrollRectToVisible(const Rect& rect);  // along x

    void SetTotalContentSize(float width, float height);
    void CalculateContentSize();  // measures the cells and moves them so that the content begins at (0, 0)
    void MoveChildrenToScrollRoot();
    virtual void DestroyAllContent();

    // Around far jumps in long lists: cells must not move in between, and only those that come or go are touched.
    void PrepareOptimization();
    void InvalidateOptimization() { optimizedChecker.reset(); }
    void UpdateCellVisibility(bool forceAll);
    bool ElementIsVisible(const UIElement& element) const;
    void SetElementVisibility(UIElement& element, bool visible);

    HANDLER virtual void OnPress(bool pressed);
    HANDLER void OnDrag(Vec2 movement);
    HANDLER void OnReleaseAtPos(Vec2 position);
    HANDLER void OnScroll(float wheel);
    HANDLER void UIElementSizeChanged();

protected:
    using Edge = std::optional<float>;  // the end that was passed
    virtual Rect GetOffsetBoundaries() const { return {LowerLeft().x, LowerLeft().y, Size().x, Size().y}; }
    virtual void ScrollLogic(Vec2& scrollOffset, Edge verticalEdge, Edge horizontalEdge);
    virtual void Scrolling() {}  // the offset has changed
    virtual void Arrange() {}    // the panel has another size
    void SetScrollInternal(Vec2 target, bool isJump);
    std::vector<UIElement*> Cells() const;

    void Created() override;
    void Enabled() override { UpdateCellVisibility(false); }
    void Started() override { CutAtEdges(); }
    void Disabled() override;
    void Destroyed() override { scrollAnimationFiber.Terminate(); }
    void Update() override;

    Vec2 speed{0, 0};

private:
    Edge CalculateVerticalEdge() const;
    Edge CalculateHorizontalEdge() const;
    void DetectAndAdjustForEdges(Vec2& scrollOffset, Edge& verticalEdge, Edge& horizontalEdge);
    Vec2 PointerInPanel() const;
    Handle<Object> ObjectBehind(Vec2 screenPosition) const;
    void EndPress();
    void CutAtEdges();
    float PixelSize() const;
    Routine<> ScrollWithAnimation(Vec2 start, Vec2 end, float duration, engine::Curve curve);

    Vec2 offset{0, 0}, arrangedSize{0, 0};
    bool dragging = false, canDrag = true, onlyStops = false;  // the press
    Vec2 pressedAt{0, 0};                                      // screen
    // At the last drag frame, and between the ends.
    Vec2 lastPosition{0, 0}, guardedPosition{0, 0}, guardedOffset{0, 0};
    float scrollSpeed = 0;  // of the wheel
    Handle<Object> lastObjectPressed;
    std::unique_ptr<Overlap2DChecker<Handle<UIElement>>> optimizedChecker;
    Fiber scrollAnimationFiber;
};

}  // namespace ui
