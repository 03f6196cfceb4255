#pragma once

// A bar of another view that moves with one of the black bars of a film. Words on it are its children.

#include "game/story/StoryScreens.h"

namespace story {

class COMPONENT() REQUIRES(ui::UIElement) BlackBarSlave : public engine::Component {
public:
    FIELD() bool isTop = false;  // else it follows the lower one

protected:
    void Created() override { Follow(); }
    void LateUpdate() override { Follow(); }  // by then the bars have moved

private:
    void Follow();
};

}  // namespace story
