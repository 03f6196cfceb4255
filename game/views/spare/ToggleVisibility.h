#pragma once

// A part of a view that is there at once, and gone at once.

#include "game/views/View.h"

namespace views {

// It loses its size only: what is switched off is not asked to come back.
class COMPONENT() ViewAnimatorToggleVisibility : public UIViewAnimator {
public:
    Routine<> AnimateIn() override {
        if (const auto size = std::exchange(hidden, std::nullopt)) GetTransform().SetLocalScale(*size);
        co_return;
    }
    Routine<> AnimateOut() override {
        if (!hidden) hidden = GetTransform().LocalScale();
        GetTransform().SetLocalScale(0);
        co_return;
    }

private:
    std::optional<Vec3> hidden;  // the size that it had
};

}  // namespace views
