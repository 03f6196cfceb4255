#pragma once

// A figure with bones that pulses between two colours.

#include "engine/skeleton/SkeletalAnimation.h"
#include "game/views/View.h"

namespace views {

// Fades the figure's pictures to another colour and back, for as long as it is enabled.
class COMPONENT() REQUIRES(engine::SkeletalAnimation) SkeletalColorPulsator : public Component {
public:
    FIELD() float speed = 1;  // times a second
    FIELD() float bias = 1;   // above 1 it stays longer at the figure's own colour
    FIELD() float phase = 0;  // of a time
    Color colorA;             // the figure's own, whenever it is enabled
    FIELD() Color colorB{1, 1, 1, 0};
    std::function<bool(const engine::Slot&)> slotFilter;  // none: all of them

protected:
    void Enabled() override;
    void Update() override;
    void Disabled() override;

private:
    void SetSlotsColor(const Color& color);
    Color startColor;
    float elapsed = 0;
};

}  // namespace views
