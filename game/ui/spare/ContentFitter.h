#pragma once

// An element as large as what it holds.

#include "game/ui/Label.h"
#include "game/ui/Layouts.h"

namespace ui {

// Wraps its element around the children, which stay where they are.
class COMPONENT() UIContentFitter : public UILayout {
public:
    void Layout() override;
};

// As wide as a label, with margins; it grows and shrinks around its pivot.
class COMPONENT() LabelContentFitter : public UILayout {
public:
    FIELD() Handle<UILabel> label;
    FIELD() float sideMargins = 0;
    FIELD() float minWidth = 0;
    void Layout() override;
};

}  // namespace ui
