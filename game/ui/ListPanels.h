#pragma once

// Scrollable panels that place their cells themselves: those that a template puts below them, or new ones. Kinds `list`
// and `grid`.
//
//     list.BeginAdding();                               // the old cells go
//     for (auto& member : members) list.AddToContent(*GetElement(cell->Create()));
//     list.EndAdding();                                 // measures, and shows the first cell
//
//     grid.AddToContent(elements);  grid.ArrangeItems();

#include "game/ui/ScrollPanel.h"

namespace ui {

struct ListPanelAnimationOptions {
    bool ScaleMovingItem = true;
    float ScaleAnimationDuration = 0.5f;
    float TranslateAnimationDuration = 0.5f;
    float AutoScrollDuration = 0.4f;
    float PauseDuration = 0.2f;
    float MovingItemZ = -50;
    engine::Curve ScaleCurve, TranslateCurve, AutoScrollCurve, ListContentTranslateCurve;
};

class UIListPanelBase : public UIScrollablePanel {
public:
    FIELD() float cellZPosition = 0;
    FIELD() float paddingAmount = 0;  // between cells

    void BeginAdding();  // a panel of both axes becomes a vertical one
    virtual void AddToContent(UIElement& element) = 0;
    virtual void EndAdding();
    void DestroyAllContent() override;

    // An index that no cell has throws std::out_of_range.
    void SetScrollToItem(int index);
    Routine<> AnimateScrollToItem(int index, float duration, engine::Curve curve = {});

    // For lists filled from the top: the cell is lifted out, the others close the gap, and it settles beside the cell
    // at `to`. It is the last child afterwards.
    Routine<> AnimateCellToPosition(int from, int to, ListPanelAnimationOptions options = {});

protected:
    void Started() override;
    void Arrange() override;
    void Take(UIElement& element);                                     // as a cell
    void PlaceAfterOthers(UIElement& element, bool stretches = true);  // across the axis, to the panel's size

    Vec3 elapsed{0, 0, 0};  // where the next cell goes

private:
    std::vector<UIElement*> AuthoredCells() const;
    bool HasCell(int index) const;
    Routine<> ScrollToItem(int index, float duration, engine::Curve curve);
    Routine<> MoveCell(int from, int to, Handle<UIElement> moving, Handle<UIElement> target,
                       ListPanelAnimationOptions options);
    Routine<> ForceUpdateCellVisibility(float duration);

    Handle<Object> lifted;  // the cell that moves to another place, out of the root meanwhile
};

// One after the other along the axis, each as wide as the panel across it.
class COMPONENT() UIListPanel : public UIListPanelBase {
public:
    void AddToContent(UIElement& element) override { PlaceAfterOthers(element); }
};

class COMPONENT() UIGridPanel : public UIListPanelBase {
public:
    FIELD() int showNumColumns = 1;
    FIELD() int showNumRows = 0;  // 0: cells keep the first one's shape
    FIELD() float paddingX = 0;
    FIELD() float paddingY = 0;

    void AddToContent(UIElement& element) override { items.push_back(element); }
    void AddToContent(const std::vector<UIElement*>& elements);
    void ArrangeItems();
    void EndAdding() override;
    void DestroyAllContent() override;

protected:
    void Arrange() override { ArrangeItems(); }

private:
    std::vector<Handle<UIElement>> items;
};

}  // namespace ui
