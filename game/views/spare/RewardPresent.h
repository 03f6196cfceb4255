#pragma once

// A present as a picture, where it doesn't move.

#include "game/ui/Sprite.h"
#include "game/views/View.h"

namespace views {

class COMPONENT() RewardPresent : public Component {
public:
    FIELD() Handle<UISprite> presentSprite;
    void SetSpriteName(std::string name) {
        if (presentSprite) presentSprite->SetSprite(std::move(name));
    }
};

}  // namespace views
