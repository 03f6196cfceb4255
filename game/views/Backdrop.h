#pragma once

// The picture behind a view that covers the whole screen (assets/resources/Kinds/backdrop.json). While it does, what lies behind
// need not be drawn: the map asks.

#include "game/views/View.h"

namespace views {

class COMPONENT() Backdrop : public Component {
public:
    static bool CoversScreen();
    HANDLER void ViewDidAppear();
};

}  // namespace views
