#pragma once

// A view that is there at once, and gone at once.

#include "game/views/View.h"
#include "game/views/ViewAnimators.h"

namespace views {

class COMPONENT() ViewAnimatorToggleVisibility : public UIViewAnimator {
public:
    Routine<> AnimateIn() override {
        GetObject().SetActive(true);
        co_return;
    }
    Routine<> AnimateOut() override {
        GetObject().SetActive(false);
        co_return;
    }
};

}  // namespace views
