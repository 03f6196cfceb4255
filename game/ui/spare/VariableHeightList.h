#pragma once

// A list whose cells keep their own height and width.

#include "game/ui/ListPanels.h"

namespace ui {

// The same for cells that may keep their width.
class COMPONENT() UIVerticalListVariableHeightItems : public UIListPanelBase {
public:
    UIVerticalListVariableHeightItems() { scrollAxis = ScrollAxis::Vertical; }
    void AddToContent(UIElement& element) override { PlaceAfterOthers(element); }
    void AddToContent(UIElement& element, bool doLayout) { PlaceAfterOthers(element, doLayout); }
};

}  // namespace ui
