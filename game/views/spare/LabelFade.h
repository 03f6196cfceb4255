#pragma once

// A text that comes and goes by itself.

#include "engine/scene/Curve.h"
#include "game/ui/Label.h"
#include "game/views/View.h"

namespace views {

class COMPONENT() LabelFadeAnimator : public Component {
public:
    FIELD() Handle<UILabel> label;
    FIELD() float duration = 0.25f;
    FIELD() engine::Curve alphaCurve;
    void StartFadeIn() { fiber.Start(Fade(0, 1)); }
    void StartFadeout() { fiber.Start(Fade(1, 0)); }

protected:
    void Disabled() override { fiber.Terminate(); }

private:
    Routine<> Fade(float from, float to);
    Fiber fiber;
};

}  // namespace views
