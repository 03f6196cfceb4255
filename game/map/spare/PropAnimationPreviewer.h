#pragma once

// Shows whoever makes a thing how its animation looks, without a change of the thing:
//
//     preview.Start(previewer.Preview(stone));

#include "game/map/PropAnimators.h"

namespace map {

class COMPONENT() PropAnimationPreviewer : public Component {
public:
    // Its own animation; it is over at once if it has none.
    Routine<> Preview(Handle<Object> target) const {
        if (auto* animation = target ? target->Get<PropAnimation>() : nullptr) co_await animation->Animate(target);
    }
};

}  // namespace map
