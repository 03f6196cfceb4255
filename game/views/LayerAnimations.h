#pragma once

// The ways in which views come and go; a view's template names one of them as its OverrideLayerAnimation.

#include "engine/scene/Curve.h"
#include "game/views/View.h"

namespace views {

// It fades, and grows or shrinks a little.
class ASSET() ViewLayerScaleAnimation : public UIViewLayerAnimation {
public:
    Routine<> AnimateIn(Handle<UIView> view) override;
    Routine<> AnimateOut(Handle<UIView> view) override;
};

class ASSET() ViewLayerSlideInAnimation : public UIViewLayerAnimation {
public:
    enum class Mode { Up, Down, Left, Right };
    FIELD() engine::Curve curveIn;
    FIELD() engine::Curve curveOut;
    FIELD() Mode mode = Mode::Up;       // from where it comes, and to where it goes
    FIELD() Vec3 orgLocalPos{0, 0, 0};  // where it stands
    Routine<> AnimateIn(Handle<UIView> view) override;
    Routine<> AnimateOut(Handle<UIView> view) override;

private:
    Vec3 Away() const;
};

}  // namespace views
