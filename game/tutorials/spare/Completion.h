#pragma once

// Steps of a lesson that end when one has held the screen or a key for a while, or after some time.

#include "game/tutorials/Elements.h"

namespace tutorials {

class COMPONENT() TutorialCompleteOnPressAndHold : public TutorialTrigger {
public:
    FIELD() float holdDuration = 1;
    Routine<> WaitForCompleteStepCondition() override;
};

class COMPONENT() TutorialCompleteStepOnTimeout : public TutorialTrigger {
public:
    class IExtension {  // beside it
    public:
        virtual ~IExtension() = default;
        virtual float GetWaitTime() const = 0;
    };
    FIELD() float waitTime = 0;
    Routine<> WaitForCompleteStepCondition() override;
};

}  // namespace tutorials
