#pragma once

// Figures over the board: leaves that cover it until whoever called them lets them go, and a bee that flies out.

#include "engine/scene/Curve.h"
#include "engine/skeleton/SkeletalAnimation.h"
#include "game/match3/effects/EffectPool.h"

namespace match3 {

// Its animation has a part that closes, and one that opens.
class COMPONENT() LeavesEffect : public SpawnedEffect {
public:
    FIELD() Handle<engine::SkeletalAnimation> skeletal;
    FIELD() Handle<Object> scaler;  // twice as large on a screen that is wider than high
    FIELD() std::string animation = "animation";
    FIELD() Vec2 closing{0, 0.767f};  // seconds
    FIELD() Vec2 opening{1.267f, 2.067f};

    void LetGo() { isHeld = false; }

protected:
    Routine<> AnimationLogic(EffectParameters parameters) override;

private:
    bool isHeld = false;
};

class COMPONENT() CompanionBeeFlyOut : public SpawnedEffect {
public:
    FIELD() Handle<engine::SkeletalAnimation> skeletal;
    FIELD() float duration = 2;
    FIELD() Curve travelCurve;
    FIELD() Curve scaleCurve;
    FIELD() Handle<Object> victoryBee;
    FIELD() Handle<Object> startPosition;
    FIELD() Handle<Object> endPosition;
    FIELD() float beeScale = 22;

protected:
    Routine<> AnimationLogic(EffectParameters parameters) override;
};

}  // namespace match3
