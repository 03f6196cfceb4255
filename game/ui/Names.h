#pragma once

// The parts of a screen by name, for headers whose members are handles to them:
//
//     FIELD() Handle<UILabel> title;
//
// The source that does something with a part includes its header: Label.h, Sprite.h, Button.h …

#include "engine/base/Handle.h"
#include "game/foundation/Names.h"

namespace engine {
class Object;
}

namespace ui {

class UIButton;
class UIElement;
class UIFilledSprite;
class UILabel;
class UISprite;
class UITextureQuad;
class UIWidget;

struct UIEvent {  // what a button's handler may take
    Handle<Object> sender;
    int id = -1;
    std::string payload;
};

}  // namespace ui
