#pragma once

// Lines an element that is higher than its parent up with the parent's lower edge, or the upper one.

#include "game/ui/Layouts.h"
#include "game/views/View.h"

namespace views {

using namespace ui;

class COMPONENT() SafeAreaPositionHandler : public Component {
public:
    FIELD() Handle<UIAspectLayout> aspectLayout;  // is applied once, before
    FIELD() bool moveDownards = false;

protected:
    void Started() override;
};

}  // namespace views
