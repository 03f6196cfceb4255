#pragma once

// Bars that fill, with a number, goals along them, and sparks at the edge while they move. Kind `progress`.
//
//     bar.SetValue(7, 10);                                  // "7/10"
//     bar.PlaceGoal(5, 10, chest, 0);                       // at half of the bar; bounces as the value reaches it
//     co_await bar.Animate(3, 7, 10, 0.8f);

#include "engine/scene/Curve.h"
#include "game/views/View.h"

namespace engine {
class Template;
}
namespace ui {
class UIFillModifier;
}

namespace views {

class COMPONENT() ProgressBarGoal : public Component {
public:
    FIELD() float bounceTime = 0.4f;
    FIELD() engine::Curve bounceItemAnimationCurve;  // of the size
    void Bounce();

protected:
    void Disabled() override { fiber.Terminate(); }

private:
    Fiber fiber;
};

class COMPONENT() REQUIRES(ui::UIElement) AnimatedProgressBar : public Component {
public:
    FIELD() Handle<UIElement> fillElement;        // as wide as the value, or
    FIELD() Handle<UIFillModifier> progressFill;  // cut off there
    FIELD() float fillAmount = 0;                 // at first
    FIELD() Handle<UILabel> progressLabel;
    FIELD() bool showsPercent = false;  // "70 %" in place of "7/10"
    FIELD() engine::Curve progressAnimationCurve;
    FIELD() Handle<engine::Template> particlesTemplate;

    struct Goal {
        float Amount;
        Handle<ProgressBarGoal> GoalObject;
        int GoalIndex;  // the caller's; several may share it
    };

    void SetFillAmount(float part);
    void SetValue(float value, int totalValue);  // with its text
    void PlaceGoal(int goalValue, int totalValue, ProgressBarGoal& goal, int goalIndex);
    void AddGoal(int goalValue, ProgressBarGoal& goal, int goalIndex);  // stays where it is
    void DisableGoal(int goalIndex);
    void PlaceTransformAtFillPosition(Object& object, float fillAmount, float z);
    Routine<> Animate(int startingValue, int endingValue, int totalValue, float time);
    static inline Event<float> AnyFills;  // in each frame of it: how far it is on its way, from 0 to 1

protected:
    void Started() override { SetFillAmount(fillAmount); }

private:
    float EndOfFill() const;  // as it is seen: a part of the bar
    std::vector<Goal> goals;
};

}  // namespace views
