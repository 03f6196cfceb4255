#pragma once

// Beside a vertical list: a thumb that shows how far it is scrolled, and scrolls it.

#include "game/ui/ScrollPanel.h"

namespace ui {

class COMPONENT() REQUIRES(engine::BoxCollider) ScrollThumb : public Component {
public:
    bool IsPressed() const { return isPressed; }
    HANDLER void OnPress(bool pressed) { isPressed = pressed; }

protected:
    void Disabled() override { isPressed = false; }

private:
    bool isPressed = false;
};

class COMPONENT() REQUIRES(ui::UIElement) ScrollBar : public Component {
public:
    FIELD() Handle<ScrollThumb> scrollThumb;  // a child of the bar
    FIELD() Handle<UIScrollablePanel> listPanel;

protected:
    void Update() override;
};

}  // namespace ui
