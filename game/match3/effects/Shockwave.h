#pragma once

// A ring that runs outwards and bends what is seen through it. Three at most: the picture would only tremble.

#include "engine/render/Camera.h"
#include "engine/scene/Curve.h"
#include "game/match3/effects/EffectPool.h"

namespace match3 {

class COMPONENT() ShockwaveEffect : public SpawnedEffect {
public:
    static constexpr int MAX_CONCURRENT_EFFECTS = 4;  // the one that makes it so many is not shown
    FIELD() float delay = 0;
    FIELD() Curve scaleCurve;     // the ring's radius, in a hundredth of a cell
    FIELD() Curve strengthCurve;  // by how much it shifts what it passes, in the same

    static int Shown();

protected:
    Routine<> AnimationLogic(EffectParameters parameters) override;

private:
    static inline int numEffectsRunning = 0;
};

}  // namespace match3
