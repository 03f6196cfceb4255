#pragma once

// How parts of a view come and go: beside the part, as many as a template likes. They run together as the view is shown
// and closed (View.h), and play in and out as other views come to lie above it.
//
//     object panel +ViewAnimatorSlideIn mode=Down curve=UI/SlideCurves
//
// The buttons below a part that slides pop in one after the other, from the upper left.

#include "engine/scene/Curve.h"
#include "game/views/View.h"

namespace views {

// Shared by many. In and Out shape the way, the turn or the opacity; the others the size.
class ASSET() ViewAnimatorCurve : public engine::DataAsset {
public:
    FIELD() engine::Curve In;
    FIELD() engine::Curve Out;
    FIELD() engine::Curve InScale;
    FIELD() engine::Curve OutScale;
};

// Fades all that the view shows as one picture, and scales this part.
class COMPONENT() ViewAnimatorFade : public UIViewAnimator {
public:
    FIELD() bool animateParent = false;
    FIELD() bool usesCameraEffect = true;  // without it only the size changes
    FIELD() Handle<ViewAnimatorCurve> curve;

    static inline std::function<bool()> ShouldSkipFadeAnimators;  // on weak devices

    Routine<> AnimateIn() override;
    Routine<> AnimateOut() override;
    bool SupportsMultiplePerView() const override { return false; }
    HANDLER void ViewWillAppear() { opacity = 0; }

private:
    Routine<> Fade(engine::Curve alpha, engine::Curve scale, bool fadeOut);
    float opacity = 0;  // as it was seen last: it goes on from there
};

class UIViewPartAnimator : public UIViewAnimator {
public:
    FIELD() float delay = 0;
    FIELD() bool skipOnTap = false;  // the delay
    FIELD() bool animateParent = false;
    FIELD() Handle<ViewAnimatorCurve> curve;

    HANDLER void ViewWillAppear();
    HANDLER void ViewDidDisappear();

protected:
    Object& Animated() const;
    Routine<> BringButtonsIn();
    std::optional<Vec3> orgLocalPos;
    std::optional<Vec3> fromRest;  // where it has come to stand; none while it moves, and before that
};

class COMPONENT() ViewAnimatorSlideIn : public UIViewPartAnimator {
public:
    enum class Mode { Up = 0, Down = 1, Left = 2, Right = 3 };
    FIELD() Mode mode = Mode::Up;      // from where
    FIELD() bool isPostponed = false;  // waits off the screen until Activate

    void Activate();
    Routine<> AnimateIn() override;
    Routine<> AnimateOut() override;

protected:
    void Destroyed() override { postponed.Terminate(); }

private:
    Vec3 FindRest();
    Vec3 GetDestination(Vec3 rest) const;
    Routine<> Slide(Vec3 from, Vec3 to, engine::Curve way, engine::Curve scale);
    Fiber postponed;
};

}  // namespace views
