#pragma once

// Small movements that run by themselves while they are enabled.
//
//     {"class": "ScalePulsator", "speed": 0.8}

#include "game/ui/Widget.h"
#include "game/views/View.h"

namespace views {

class COMPONENT() ScalePulsator : public Component {
public:
    enum class TimeDomain { TimeSinceEnabled = 0, TimeSinceLevelLoaded = 1 };
    FIELD() TimeDomain timeDomain = TimeDomain::TimeSinceEnabled;
    FIELD() float power = 1;
    FIELD() bool randomPhase = false;
    FIELD() float speed = 1;
    FIELD() Vec3 scaleInfluence{0.2f, 0.2f, 0};

protected:
    void Enabled() override;
    void Disabled() override { GetTransform().SetLocalScale(originalScale); }
    void Update() override;

private:
    float elapsed = 0, randomPhaseInSeconds = 0;
    Vec3 originalScale{1, 1, 1};
};

class COMPONENT() RotationAnimation : public Component {
public:
    FIELD() float xDegreesPerSecond = 0;
    FIELD() float yDegreesPerSecond = 0;
    FIELD() float zDegreesPerSecond = 30;
    FIELD() bool localSpace = false;

protected:
    void Update() override;
};

// Jumps from step to step, like the hand of a clock; without steps it turns smoothly.
class COMPONENT() StepRotator : public Component {
public:
    FIELD() float speed = 180;
    FIELD() int steps = 12;

protected:
    void Update() override;

private:
    float zrotate = 0;
};

}  // namespace views
