#pragma once

// A panel that hangs from the upper edge of its container and covers a part of it.

#include "game/ui/Sprite.h"
#include "game/views/View.h"

namespace views {

class COMPONENT() DialogFrameInset : public Component {
public:
    FIELD() Handle<UIElement> insetContainer;
    FIELD() Handle<UIElement> inset;
    FIELD() Handle<UISprite> frameBackground;
    FIELD() float enableCenterOnSize = 40;  // the frame's middle is drawn if more than this is left uncovered

    FIELD() float InsetSize() const { return insetSize; }
    void SetInsetSize(float part);

private:
    float insetSize = 0;
};

}  // namespace views
