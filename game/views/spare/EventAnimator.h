#pragma once

// What is no button moves too when it is touched:
//
//     object Gnome +BoxCollider +UIEventAnimator onDown=/smaller onClick=/pop
//         object smaller +UIScaleAnimation scaleCurve=[[0,1],[0.1,0.9]] clampForever=true

#include "engine/scene/Curve.h"
#include "engine/scene/Object.h"
#include "game/foundation/Routine.h"

namespace views {

class UIEventAnimation : public engine::Component {
public:
    virtual Routine<> Animate(Handle<Object> target) = 0;
};

class COMPONENT() UIScaleAnimation : public UIEventAnimation {
public:
    FIELD() engine::Curve scaleCurve;
    FIELD() bool clampForever = false;  // holds the last size until the next animation
    Routine<> Animate(Handle<Object> target) override;
};

// One animation at a time.
class COMPONENT() UIEventAnimator : public engine::Component {
public:
    FIELD() Handle<Object> target;  // none: its own object
    FIELD() Handle<UIEventAnimation> onDown;
    FIELD() Handle<UIEventAnimation> onUp;
    FIELD() Handle<UIEventAnimation> onClick;

    HANDLER void OnPress(bool down) { Start(down ? onDown : onUp); }
    HANDLER void OnClick() { Start(onClick); }

protected:
    void Destroyed() override { fiber.Terminate(); }

private:
    void Start(const Handle<UIEventAnimation>& animation);
    Fiber fiber;
};

}  // namespace views
