#pragma once

// The layout nodes of every screen. Read this first.
//
// A UIElement gives its object a size in units; the object's local position is the centre of its rectangle. When the
// size changes, the element tells its neighbours (the widget redraws, the collider follows) and lays its children out
// at the end of the frame: by a layout component on the same object (Layouts.h), else by the children's own autoSizing,
// which keeps their margins to the edges they are anchored to.
//
//     {"class": "UIElement", "size": [120, 60], "autoSizing": "TopAnchor RightAnchor"}

#include "engine/scene/Object.h"
#include "game/foundation/Names.h"

namespace ui {

class UILayout;
class UIWidget;

enum class AspectCorrection { Fit = 0, Fill = 1 };
enum class VAlignment { Top = 0, Center = 1, Bottom = 2 };

// How an element follows its parent's size.
enum class UIAutoSizing {
    None = 0,
    FlexibleWidth = 1,
    FlexibleHeight = 2,
    LeftAnchor = 4,
    RightAnchor = 8,
    TopAnchor = 16,
    BottomAnchor = 32,
    AllCorners = 60
};
constexpr UIAutoSizing operator|(UIAutoSizing a, UIAutoSizing b) { return UIAutoSizing(int(a) | int(b)); }
constexpr bool Has(UIAutoSizing flags, UIAutoSizing flag) { return (int(flags) & int(flag)) != 0; }

class COMPONENT() UIElement : public Component {
public:
    FIELD("size") Vec2 mSize{0, 0};
    FIELD() Vec2 pivot{0.5f, 0.5f};  // of the rectangle, for turning and resizing around it
    FIELD() UIAutoSizing autoSizing = UIAutoSizing::None;
    FIELD() bool layoutChildren = true;
    // The size for which the children were placed, where a template may choose another one for the whole: they follow
    // it by their autoSizing before they are first seen. For kinds.
    FIELD() Vec2 designSize{0, 0};

    Event<> SizeHasChanged;

    Vec2 Size() const { return mSize; }
    void SetSize(Vec2 size) { SetNewSize(size, true); }
    virtual void SetNewSize(Vec2 newSize, bool markForLayout);
    bool SizeIsValid() const;

    void MarkNeedsLayout();
    void FieldsChanged() override {
        MarkNeedsLayout();
        SizeChanged();
    }
    void MarkParentNeedsLayout();
    void DoLayout();
    void SetSizeAndDoLayout(Vec2 newSize);
    static void ForceSizeChangedOnAllChildren(Object& object);

    Vec2 LocalPosition() const { return Vec2(GetTransform().LocalPosition()); }
    void SetLocalPosition(Vec2 position) {
        GetTransform().SetLocalPosition({position, GetTransform().LocalPosition().z});
    }
    Rect GetRectInLocalPos() const;
    Rect GetRectInWorldPos() const;
    void SetRectInLocalPos(const Rect& rect);  // tells nobody

    Vec2 PivotPosition() const;
    void SetPivotPosition(Vec2 position);
    void RotateAroundPivot(float degrees);
    void ScaleAroundPivot(Vec2 size);

protected:
    void Created() override {
        FollowDesign();
        lastSize = mSize;
    }
    void Enabled() override { MarkParentNeedsLayout(); }
    void Started() override;
    void Disabled() override { MarkParentNeedsLayout(); }
    void SizeChanged();

private:
    friend class LayoutPass;
    void DefaultLayout();
    void FollowDesign();
    Rect PlaceFor(Vec2 parentBefore, Vec2 parentNow) const;

    Vec2 lastSize{0, 0};  // at the previous layout: the children's margins are measured against it
    bool needsLayout = false;
};

// Keeps to the part of the screen that no notch or rounded corner covers. The view layer gives it its rectangles.
class COMPONENT() UISafeAreaElement : public UIElement {
public:
    Rect ScreenRect, SafeAreaRect;
    void SetScreenAndSafeAreaRects(const Rect& screen, const Rect& safeArea) {
        ScreenRect = screen, SafeAreaRect = safeArea;
    }
    void SetNewSize(Vec2 ignored, bool markForLayout) override;

    // The size in units that the view around an object has on a screen of so many pixels; set by the view layer.
    static inline std::function<std::optional<Vec2>(const Object& object, Vec2 screenSize)> ViewSizeForScreen;

protected:
    void Created() override;
    void Enabled() override;

private:
    std::optional<bool> pendingMarkForLayout;  // asked for before there was a view
};

// What no notch or rounded corner covers, in pixels from the lower left.
struct SafeArea {
    static void CreateSnapshot();  // an advertisement comes: what it does to the safe area must not move the screen
    static Rect GetSafeArea();
    static void EmulateSafeArea(Rect& safeArea);  // of a phone with a notch
};
COMMAND("notch", "Gives the phone a notch, or takes it away: notch true") void SetNotch(bool isThere);

UIElement* GetElement(const Object& object);
Vec2 GetElementSize(const Object& object);

}  // namespace ui
