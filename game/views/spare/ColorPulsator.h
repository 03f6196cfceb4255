#pragma once

// A widget that pulses between two colours.

#include "game/views/View.h"

namespace views {

class COMPONENT() REQUIRES(ui::UIElement) ColorPulsator : public Component {
public:
    FIELD() float speed = 1;  // a second
    FIELD() float bias = 1;   // above 1 it stays longer with its own colour
    FIELD() float phase = 0;
    FIELD() Color colorB{1, 1, 1, 0};

protected:
    void Enabled() override;
    void Disabled() override;
    void Update() override;

private:
    Color own;
    float elapsed = 0;
};

}  // namespace views
