#pragma once

// Components that arrange the children of their element in place of the anchors. Those that sort by name give authors
// the order by naming: "01 Play", "02 Shop".

#include "game/ui/Element.h"

namespace ui {

class COMPONENT() REQUIRES(ui::UIElement) UILayout : public Component {
public:
    FIELD() bool keepsOrder = false;  // of its children, also if it would sort them
    virtual void Layout() {}
    UIElement& Element() const { return *GetElement(GetObject()); }

protected:
    enum Query { All = 0, SortByName = 1, NoDisabled = 2 };
    std::vector<UIElement*> GetChildElements(int query) const;
};

// Rows from the top, aligned as a whole, with padding inside the element.
enum class HorizontalFlowAlignment { Left = 0, Center = 1, Right = 2 };
enum class VerticalFlowAlignment { Top = 0, Center = 1, Bottom = 2 };
class COMPONENT() UIAdvancedFlowLayout : public UILayout {
public:
    FIELD() HorizontalFlowAlignment HorizontalAlignment = HorizontalFlowAlignment::Left;
    FIELD() VerticalFlowAlignment VerticalAlignment = VerticalFlowAlignment::Top;
    FIELD() float HorizontalSpacing = 0;
    FIELD() float VertialSpacing = 0;
    FIELD() Vec2 LayoutPadding{0, 0};
    void Layout() override;
};

class COMPONENT() UIAspectLayout : public UILayout {
public:
    FIELD() AspectCorrection correction = AspectCorrection::Fit;
    void Layout() override;
};

class COMPONENT() UIFlowLayout : public UILayout {
public:
    FIELD() bool center = false;
    FIELD() bool centerY = false;
    FIELD() Vec2 padding{0, 0};        // x between items and on the left, y between rows
    FIELD() bool shrinkToFit = false;  // all alike, when they are too many for one row
    void Layout() override;
};

class COMPONENT() UIGridLayout : public UILayout {
public:
    FIELD() int numColums = 3;
    FIELD() Vec2 maxElementSize{0, 0};
    FIELD() bool rightAlign = false;
    FIELD() bool centerAlign = false;
    FIELD() bool centerCells = false;
    FIELD() float centerCellsPadding = 0;
    void Layout() override;
};

class COMPONENT() UIVerticalLayout : public UILayout {
public:
    FIELD() VAlignment alignment = VAlignment::Top;
    FIELD() float spacing = 0;
    FIELD() bool shrinkToFit = false;  // all alike, when they are too many
    void Layout() override;
    void ShrinkPanel();  // the parent, which it follows, gives away what the lines leave free
};

}  // namespace ui
