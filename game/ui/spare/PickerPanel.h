#pragma once

// A row of cells that one turns until the wanted one is in the middle:
//
//     On chosen{picker.IndexChanged, [&](int index) { … }};

#include "engine/base/Event.h"
#include "game/ui/ListPanels.h"

namespace ui {

// Cells of one width, of which the one in the middle is selected.
class COMPONENT() UIPickerPanel : public UIListPanelBase {
public:
    FIELD() int snapSpeed = 20;  // rate of the glide onto a cell
    FIELD() float snapSize = 0;  // a cell's width

    Event<int> IndexChanged;  // while scrolling

    int SnapIndex() const { return currentSnapIndex; }
    void SetSnapIndex(int index) { currentSnapIndex = Clamped(static_cast<float>(index)); }  // without scrolling there
    void SetSnapIndex(int index, bool animation);
    void AddToContent(UIElement& element) override { PlaceAfterOthers(element); }
    void OnPress(bool pressed) override;

protected:
    Rect GetOffsetBoundaries() const override { return {snapSize / 2, 0, snapSize, 0}; }
    void ScrollLogic(Vec2& scrollOffset, Edge verticalEdge, Edge horizontalEdge) override;

private:
    int Clamped(float index) const;
    float IndexToOffset() const { return -snapSize * (static_cast<float>(currentSnapIndex) + 0.5f); }
    void UpdateSnapIndex();

    int currentSnapIndex = 0;
    float snapOffsetTarget = 0;
};

}  // namespace ui
