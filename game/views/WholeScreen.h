#pragma once

// Behind a view that leaves the notch and the edges of the screen free: covers all of it. Such as a backdrop:
//
//     object behind 0,0,60 +WholeScreenElement size=[640,960] leastSize=[640,1422] +UIAspectLayout correction=Fill

#include "game/ui/Element.h"

namespace views {

class COMPONENT() WholeScreenElement : public ui::UISafeAreaElement {
public:
    FIELD() Vec2 leastSize{0, 0};
    void SetNewSize(Vec2 ignored, bool markForLayout) override;
};

}  // namespace views
