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
    FIELD() std::vector<Handle<ui::UILabel>> labels;  // show the text, or the number where there is none
    FIELD() Handle<Object> animatedRoot;
    FIELD() Curve scaleCurve;
    FIELD() Curve floatingCurve;
    FIELD() float floatingMultiplier = 60;
    FIELD() Curve alphaCurve;
    FIELD() Curve angleCurve;       // degrees
    FIELD() float duration = 0;     // 0: the length of the longest curve
    FIELD() float maxRotation = 0;  // tilts by chance, degrees to both sides

    float Duration() const;

protected:
    Routine<> AnimationLogic(EffectParameters parameters) override;
};
using BoosterClearSingle = FloatingTextEffect;  // a hammer
using BoosterShuffle = FloatingTextEffect;

}  // namespace match3
