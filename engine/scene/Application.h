#pragma once

// The frame loop. One frame, in this order:
//
//   clocks, input            move once; finished operations and actions posted by other threads
//   fixed steps              0.02 s of game time each
//   component updates        by their class's ORDER, then by when they were enabled
//   fibers                   so they see this frame's taps and settled components
//   animation                clips, skeletons, particles
//   late updates             in the groups of enum Late
//   destructions             before drawing, so that an object and its replacement never show together
//   drawing, frame end
//
// Each step is an event, so that whoever has work in a frame joins where it belongs:
//     static On stepped{Application::Animation, [] { … }};

#include "engine/base/Event.h"
#include "engine/scene/Component.h"

namespace engine {

class Application {
public:
    static Event<> FrameBegan;  // clocks and input are new
    static Event<> Fibers;
    static Event<> Animation;
    static Event<Late> LateUpdates;  // after the components of that group
    static Event<> Drawing;
    static Event<> FrameEnded;

    static Event<> Returned;  // the player, from another window or application; before anybody hears of the focus
    static Event<bool> FocusChanged;
    static Event<bool> PauseChanged;  // then the groups Save and Flush of the late updates, as in a frame
    static Event<> WhilePaused;       // a few times a second; there are no frames then
    static Event<> Quitting;
    static Event<> LowMemory;

    static constexpr int TargetFrameRate = 60;
    static constexpr int DrawingInterval = 1;  // frames for each picture

    static void Frame();              // reads the clock
    static void Step(float seconds);  // a frame of this length; for tests and headless runs

    static void SetFocus(bool focused);  // what the window reports
    static void SetHidden(bool hidden);
    static bool IsPaused();

    static void Quit();  // after this frame
    static bool IsQuitting();
    static void Finish();  // tells everybody; the scene is left as it is

private:
    static void RunFrame();
};

}  // namespace engine
