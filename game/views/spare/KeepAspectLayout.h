#pragma once

// A row of pictures as high as their element.

#include "game/ui/Layouts.h"
#include "game/views/View.h"

namespace views {

using namespace ui;

// Every child as high as the element, with its own shape, in the middle.
class COMPONENT() UIKeepAspectLayout : public UILayout {
public:
    void Layout() override;
};

}  // namespace views
