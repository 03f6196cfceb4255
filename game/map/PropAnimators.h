#pragma once

// How a prop appears when it gets a new look: it bounces, a puff of leaves flies, its pieces come one after the other.
//
//     variation Stone id=1 … +PropBounceAnimation Duration=0.5 SquashAmount=1.1,0.8,1 +PropAnimator
//
// An animation leaves its object as it has found it, also when it is cut short. An animator plays them at the moments of
// a change: one for its own object, another for each of its children. One that names none for either moment plays those
// beside it.

#include "engine/scene/Curve.h"
#include "engine/scene/Template.h"
#include "game/map/Props.h"

namespace map {

// ---- Animations ----

class PropAnimation : public Component {
public:
    virtual Routine<> Animate(Handle<Object> target) = 0;
};

class COMPONENT() PropBounceAnimation : public PropAnimation {
public:
    FIELD() float Duration = 0;  // 0: as long as its curves
    FIELD() Vec3 SquashAmount{1, 1, 1};
    FIELD() engine::Curve SquashCurve;
    FIELD() Vec3 BounceOffset{0, 0, 0};
    FIELD() engine::Curve BounceCurve;
    Routine<> Animate(Handle<Object> target) override;
};

class COMPONENT() PropCompoundAnimation : public PropAnimation {
public:
    FIELD() std::vector<Handle<PropAnimation>> animations;  // all at once
    Routine<> Animate(Handle<Object> target) override;
};

// An effect for a moment, where the target stands, turned towards us.
Routine<> ShowEffectAt(Handle<Object> target, Handle<engine::Template> effect, float seconds);

class COMPONENT() PropInstantiateAnimation : public PropAnimation {
public:
    FIELD("template") Handle<engine::Template> effect;
    FIELD() float delay = 0;
    FIELD() float lifetime = 1;
    Routine<> Animate(Handle<Object> target) override;
};

// A wallpaper is unrolled over the walls, from the left, and over the one that hung there before; a floor is laid like that too.
// What hangs already stays as it is.
class COMPONENT() SurfaceWallpaperAnimation : public PropAnimation {
public:
    FIELD() engine::Curve curve;
    FIELD() float duration = 0;  // 0: as long as its curve
    Routine<> Animate(Handle<Object> target) override;

protected:
    void Enabled() override;
    void Disabled() override;

private:
    Handle<Object> OneBefore() const;
    double changedAt = 0;  // it came, or went
};

// ---- When each piece begins ----

class PropAnimationDelayCalculator : public Component {
public:
    virtual float CalculateDelay(const engine::Transform& piece) const = 0;  // seconds
};

class COMPONENT() DistanceDelayCalculator : public PropAnimationDelayCalculator {
public:
    FIELD() Handle<Object> center;    // none: its own object
    FIELD() float innerRadius = 100;  // pieces within it begin at once,
    FIELD() float outerRadius = 300;  // those so far away after a second
    float CalculateDelay(const engine::Transform& piece) const override;
};

class COMPONENT() RandomDelayCalculator : public PropAnimationDelayCalculator {
public:
    FIELD() float minDelay = 0;
    FIELD() float maxDelay = 0;
    float CalculateDelay(const engine::Transform& piece) const override;
};

class COMPONENT() WaveDelayCalcultator : public PropAnimationDelayCalculator {
public:
    FIELD() Handle<Object> center;
    FIELD() float xAmplitude = 0;
    FIELD() float xFrequency = 0;
    FIELD() float yAmplitude = 0;
    FIELD() float yFrequency = 0;
    float CalculateDelay(const engine::Transform& piece) const override;
};

// ---- Animators ----

class PropAnimatorBase : public Component, public IMapPropSelectionAnimatable, public IMapPropBuildAnimatable {
public:
    FIELD() Handle<PropAnimation> selection;
    FIELD() Handle<PropAnimation> build;
    FIELD() Handle<PropAnimation> tearDown;
    FIELD() Handle<PropAnimationDelayCalculator> selectionDelayCalculator;
    FIELD() Handle<PropAnimationDelayCalculator> buildDelayCalculator;

    Routine<> PlaySelectionAnimation() override;
    void BuildInitialize(bool) override {}
    Routine<> Build(bool isTeardown) override;  // pieces are hidden until their turn
    Routine<> Teardown();

protected:
    virtual std::vector<Handle<Object>> Pieces() const = 0;

private:
    Routine<> Run(Handle<PropAnimation> animation, Handle<PropAnimationDelayCalculator> delays, bool hides);
};

class COMPONENT() PropAnimator : public PropAnimatorBase {
    std::vector<Handle<Object>> Pieces() const override { return {GetObject()}; }
};

class COMPONENT() PropChildrenAnimator : public PropAnimatorBase {
    std::vector<Handle<Object>> Pieces() const override;
};

}  // namespace map
