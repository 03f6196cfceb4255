#pragma once

// For a first lesson in which somebody comes into the wheel's view, and what stands in his way moves aside until he has gone. The
// present lesson has the usual figure above the view. The first component stands on the view, the others on parts of steps:
//
//     area First +TutorialStepContent +TutorialCompleteStepOnAnyPress +WheelOfFortuneTutorialSetup
//     area Last +TutorialStepContent +TutorialCompleteStepOnTimeout +WheelOfFortuneTutorialTeardown

#include "engine/scene/Curve.h"
#include "game/tutorials/spare/Completion.h"

namespace features::wheel {

class COMPONENT() WheelOfFortuneMainViewTutorialComponent : public engine::Component {
public:
    FIELD(0) Handle<engine::Object> odrin;
    FIELD() std::vector<Handle<engine::Object>> componentsToMove;
    FIELD() float componentsDisplacement = 0;  // to the right
    FIELD() float animationTime = 0.5f;
    FIELD() engine::Curve animationCurve = engine::Curve::EaseInOut();

    void ComeIn();
    void GoOut();

protected:
    void Destroyed() override { show.Terminate(); }

private:
    Routine<> Move(Vec3 figureTo, float displacement) const;
    Vec3 place{0, 0, 0};       // of the figure
    std::vector<Vec3> places;  // of what makes room, without him
    Fiber show;
};

class COMPONENT() WheelOfFortuneTutorialSetup : public tutorials::TutorialElement {
public:
    void SetupElement(const tutorials::Stage& stage) override;
};

// He goes when its step ends, which lasts as long as his way.
class COMPONENT() WheelOfFortuneTutorialTeardown : public tutorials::TutorialElement,
                                                   public tutorials::TutorialCompleteStepOnTimeout::IExtension {
public:
    void SetupElement(const tutorials::Stage& stage) override;
    void Teardown() override;
    float GetWaitTime() const override;

private:
    Handle<WheelOfFortuneMainViewTutorialComponent> figure;
};

}  // namespace features::wheel
