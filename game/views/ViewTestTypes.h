#pragma once

#include "game/views/SimpleViews.h"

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
    Routine<> AnimateIn() override {
        calls += GetObject().name + ":in ";
        co_return;
    }
    Routine<> AnimateOut() override {
        calls += GetObject().name + ":out ";
        co_return;
    }
};

class COMPONENT() Greeting : public SimpleView<std::string> {
public:
    std::string text;
    void Refresh(const std::string& data) override { text = data; }
};

}  // namespace testtypes
