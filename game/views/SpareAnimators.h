#pragma once

// More small movements than Animators.h has: some run by themselves while they are enabled, others are played by code.
//
//     co_await arrow.Get<AnimateToPosition>()->Play(target);

#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Clip.h"
#include "game/foundation/Random.h"
#include "game/ui/Widget.h"
#include "game/views/View.h"

namespace views {

// ---- Played by code ----

class AnimateBase : public Component {
public:
    FIELD() float duration = 0.25f;
    FIELD() engine::Curve curve;  // from 0 to 1; without one nothing moves evenly

protected:
    Routine<> Animate(Vec3 from, Vec3 to, std::function<void(Vec3)> set) const;
};

class COMPONENT() AnimateRotation : public AnimateBase {
public:
    Routine<> Play(float degrees);
};
class COMPONENT() AnimateScale : public AnimateBase {
public:
    Routine<> Play(Vec2 scaleMultiplier);
};
class COMPONENT() AnimateScaleUIElement : public AnimateBase {
public:
    FIELD() Handle<UIElement> uiElement;
    Routine<> Play(Vec2 scaleMultiplier);
};
class COMPONENT() AnimateToPosition : public AnimateBase {
public:
    FIELD() bool useBezierCurve = false;
    FIELD() float bezierWeight = 0;  // how far the way bends to the side
    FIELD() bool changeBezierDirection = false;
    void ChangeDirection() { changeBezierDirection = !changeBezierDirection; }
    Routine<> Play(Vec3 endPosition);  // in the world
};

// To a place in the world, by an arc that leaves sideways or upwards, or through a point of its own.
enum class BezierDeviationDirection { None = 0, Horizontal = 1, Vertical = 2 };
struct Movement {
    Handle<Object> transformToMove;
    Vec3 endPosition{0, 0, 0};
    float duration = 0.25f;
    engine::Curve animationCurve = engine::Curve::Linear();
    BezierDeviationDirection deviationDirection = BezierDeviationDirection::None;
    std::optional<Vec3> bezierPivot;
};
Routine<> AnimateMovement(Movement movement);
// To these local angles, the shorter way round.
Routine<> AnimateRotationTo(Handle<Object> object, Vec3 endRotation, engine::Curve curve, float duration);
Routine<> AnimateScaling(Handle<UIElement> element, Vec2 endSize, engine::Curve curve, float duration,
                         std::optional<Vec2> startSize = {});

// From the start of a clip to its end.
class COMPONENT() RootAnimator : public Component {
public:
    FIELD() Handle<engine::ClipPlayer> animator;
    FIELD() std::string animationNameToUse;
    Routine<> Animate();
};

class COMPONENT() ParticleEffectVariations : public Component {
public:
    FIELD() std::vector<Handle<engine::ParticleSystem>> particleSystems;
    void PlayRandomEffect();  // one of them, and the others vanish
};

// ---- Running by themselves ----

class COMPONENT() BounceAnimation : public Component {
public:
    FIELD() bool phasePerPos = false;  // neighbours bounce one after the other
    FIELD() bool randomPhase = false;
    FIELD() bool inheritLocalPos = true;
    FIELD() float delay = 0;
    FIELD() float bouncesLeft = 2;
    FIELD() bool endless = true;
    FIELD() Vec3 axis{0, 1, 0};
    FIELD() float frequency = 1;  // a second
    FIELD() float bias = 1;
    FIELD() Vec3 orgPos{0, 0, 0};

protected:
    void Started() override;
    void Update() override;
};

class COMPONENT() FlickeringLight : public Component {
public:
    FIELD() float min = 0;
    FIELD() float max = 1;
    FIELD() float minDuration = 0.1f;
    FIELD() float maxDuration = 2;
    FIELD() std::vector<Handle<UIWidget>> widgets;

protected:
    void Update() override;

private:
    float phase = 1, period = 1;
};

// ---- For clips and templates ----

// A clip animates the colour of a widget through this field.
class COMPONENT() ExposeUIWidgetColorForAnimator : public Component {
public:
    FIELD() Handle<UIWidget> widget;
    FIELD() Color widgetColor;

protected:
    void LateUpdate() override {
        if (widget && !(widget->color == widgetColor)) widget->SetColor(widgetColor);
    }
};

class COMPONENT() ForceUpdateWidget : public Component {
public:
    FIELD() Handle<UIWidget> widget;

protected:
    void LateUpdate() override {
        if (widget) widget->MarkAsChanged();
    }
};

class COMPONENT() SetSortingOrder : public Component {
public:
    FIELD() Handle<engine::Renderer> renderer;
    FIELD() int sortingOrder = 0;

protected:
    void Enabled() override {
        if (renderer) renderer->sortingOrder = sortingOrder;
    }
};

}  // namespace views
