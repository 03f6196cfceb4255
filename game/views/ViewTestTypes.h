#pragma once

#include "engine/scene/Template.h"
#include "game/views/SimpleViews.h"
#include "game/views/View.h"

namespace testtypes {

using namespace views;

inline std::string calls;

class COMPONENT() TestView : public UIView {
public:
    BUTTON(YesClicked) Event<> OnYes;
    BUTTON(NoClicked) Event<> OnNo;
    void ViewWillAppear() override { calls += "willAppear "; }
    void ViewDidAppear() override { calls += "didAppear "; }
    void ViewDidDisappear() override { calls += "didDisappear "; }
};

// Writes down when its view moves aside and comes back.
class COMPONENT() Mover : public UIViewAnimator {
public:
    float seconds = 0, secondsOut = 0;
    Routine<> AnimateIn() override {
        calls += GetObject().name + ":in ";
        if (seconds > 0) co_await Wait{seconds};
        if (seconds > 0) calls += "arrived ";
    }
    Routine<> AnimateOut() override {
        calls += GetObject().name + ":out ";
        if (secondsOut > 0) co_await Wait{secondsOut};
        if (secondsOut > 0) calls += GetObject().name + ":left ";
    }
};

class COMPONENT() Greeting : public SimpleView<std::string> {
public:
    std::string text;
    void Refresh(const std::string& data) override { text = data; }
};

}  // namespace testtypes
