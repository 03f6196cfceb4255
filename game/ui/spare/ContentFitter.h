#pragma once

// An element as large as what it holds.

#include "game/ui/Layouts.h"

namespace ui {

// Wraps its element around the children, which stay where they are.
class COMPONENT() UIContentFitter : public UILayout {
public:
    void Layout() override;
};

}  // namespace ui
