#pragma once

// Tells that a view is about to go, to who has no routine that waits for it:
//
//     On gone{view.GetObject().Add<SimpleViewOnDestroyNotifier>().OnViewWillBeDestroyed, [this] { … }};

#include "game/views/View.h"

namespace views {

class COMPONENT() SimpleViewOnDestroyNotifier : public Component {
public:
    Event<> OnViewWillBeDestroyed;

protected:
    void Destroyed() override { OnViewWillBeDestroyed.Raise(); }
};

}  // namespace views
