#pragma once

// Stars around the head of somebody who has bumped into something.

#include "game/ui/Sprite.h"
#include "game/views/View.h"

namespace views {

class COMPONENT() REQUIRES(ui::UIElement) DizzyStars : public Component {
public:
    FIELD() float speed = 1;
    FIELD() std::string spriteName;
    FIELD() Handle<UIAtlas> atlas;
    FIELD() int numStars = 5;
    FIELD() float spriteSize = 50;
    void Initialize();

protected:
    void Update() override;

private:
    std::vector<Handle<Object>> sprites;
};

}  // namespace views
