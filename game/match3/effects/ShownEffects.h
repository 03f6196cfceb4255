#pragma once

// Words over the board.

#include "engine/scene/Curve.h"
#include "engine/skeleton/SkeletalAnimation.h"
#include "game/match3/effects/EffectPool.h"
#include "game/ui/Label.h"

namespace match3 {

// Words or a number that pop up, rise and fade. Also for any other widgets: it needs no text.
class COMPONENT() FloatingTextEffect : public SpawnedEffect {
public:
    FIELD() std::vector<Handle<ui::UILabel>> labels;   // show the text
    FIELD() std::vector<Handle<ui::UILabel>> numbers;  // and these the number
    FIELD() Handle<Object> animatedRoot;
    FIELD() Curve scaleCurve;
    FIELD() Curve floatingCurve;
    FIELD() float floatingMultiplier = 60;
    FIELD() Curve alphaCurve;
    FIELD() Curve angleCurve;       // degrees
    FIELD() float duration = 0;     // 0: the length of the longest curve
    FIELD() float maxRotation = 0;  // tilts by chance, whole degrees to both sides

    float Duration() const;

protected:
    Routine<> AnimationLogic(EffectParameters parameters) override;
};
using BoosterShuffle = FloatingTextEffect;

// A hammer. The first target gives way to the blow, above its neighbours.
class COMPONENT() BoosterClearSingle : public FloatingTextEffect {
public:
    FIELD() Curve blowCurve;           // 0: the piece rests, 1: it is as far away as it gets
    FIELD() Vec2 blowOffset{-6, -10};  // in a hundredth of a cell
    FIELD() float blowAngle = 14;

protected:
    Routine<> AnimationLogic(EffectParameters parameters) override;
    void LateUpdate() override;

private:
    Handle<Object> piece;
    double startedAt = 0;
};

// On a piece that must not turn with the hammer: it moves only.
class COMPONENT() PreventBoosterClearSingleAnimation : public engine::Component {};

}  // namespace match3
