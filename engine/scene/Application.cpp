/*
 * Runs frames and passes on changes of focus, pause and quitting. Frame and Step differ only in
 * how the clock moves; both then go through RunFrame, which alternates between the scene's
 * components and the events that other code joins. Hiding, returning and finishing build on each
 * other: Finish hides the game, and SetHidden changes the focus. Flags here drop repeated reports,
 * so that listeners hear of changes alone.
 */
#include "engine/scene/Application.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/base/Threads.h"
#include "engine/input/Input.h"
#include "engine/scene/ApplicationTestTypes.h"
#include "engine/scene/Scene.h"

namespace engine {

Event<> Application::FrameBegan, Application::Fibers, Application::Animation, Application::Drawing,
    Application::FrameEnded, Application::Returned, Application::Quitting, Application::LowMemory,
    Application::WhilePaused;
Event<Late> Application::LateUpdates;
Event<bool> Application::FocusChanged, Application::PauseChanged;

namespace {

constexpr float fixedStep = 0.02f;
constexpr int mostFixedSteps = 17;  // the longest frame's

float fixedTime = 0;
bool isPaused = false, isFocused = true, isQuitting = false, isFinished = false;

// An exception that leaves the call is logged under the step's name and goes no further, so the
// steps after it still run.
void Guarded(const char* step, const std::function<void()>& call) {
    try {
        call();
    } catch (...) {
        LogCurrentException(step);
    }
}

}  // namespace

void Application::Frame() {
    Clock::BeginFrame();
    RunFrame();
}

void Application::Step(float seconds) {
    Clock::Advance(seconds);
    RunFrame();
}

void Application::RunFrame() {
    Input::BeginFrame();
    MainThread::RunPosted();
    Guarded("FrameBegan", [] { FrameBegan.Raise(); });

    fixedTime += Clock::FrameTime();
    // With 0.05 s gathered, two steps run and 0.01 s stays for the next frame. The limit of 17
    // steps, 0.34 s, keeps slow steps from making one frame endless.
    for (int i = 0; i < mostFixedSteps && fixedTime >= fixedStep; ++i) {
        fixedTime -= fixedStep;
        Clock::SetFixedStep(fixedStep);
        Scene::FixedUpdate();
        // Otherwise the fixed step would still be set during Update below.
        Clock::SetFixedStep(std::nullopt);
    }

    Scene::Update();
    Guarded("Fibers", [] { Fibers.Raise(); });
    Guarded("Animation", [] { Animation.Raise(); });
    for (int phase = 0; phase < static_cast<int>(Late::Count); ++phase) {
        Scene::LateUpdate(static_cast<Late>(phase));
        Guarded("LateUpdates", [&] { LateUpdates.Raise(static_cast<Late>(phase)); });
    }
    Scene::DestroyPending();
    Scene::StartPending();
    Guarded("Drawing", [] { Drawing.Raise(); });
    Scene::FrameEnd();
    Guarded("FrameEnded", [] { FrameEnded.Raise(); });
}

void Application::SetFocus(bool focused) {
    if (std::exchange(isFocused, focused) == focused) return;
    if (!focused) Input::ReleaseAll();
    if (focused) Guarded("Returned", [] { Returned.Raise(); });
    Scene::SendFocus(focused);
    Guarded("FocusChanged", [&] { FocusChanged.Raise(focused); });
}

void Application::SetHidden(bool hidden) {
    if (hidden == isPaused) return;
    // Focus goes before the pause and comes back after it. If the window has reported the loss
    // already, this does nothing.
    if (hidden) SetFocus(false);
    // Changed before anybody is told, so that listeners who ask IsPaused get the new answer.
    isPaused = hidden;
    if (!hidden && !Clock::IsVirtual()) Clock::BeginFrame();  // the pause is no part of the next frame
    Scene::SendPause(hidden);
    Guarded("PauseChanged", [&] { PauseChanged.Raise(hidden); });
    if (hidden)  // after everybody else: this may have been the last frame
        for (const Late group : {Late::Save, Late::Flush}) Guarded("LateUpdates", [&] { LateUpdates.Raise(group); });
    if (!hidden) SetFocus(true);
}

bool Application::IsPaused() { return isPaused; }
// Sets a flag and no more; whoever runs the frames has to look at IsQuitting.
void Application::Quit() { isQuitting = true; }
bool Application::IsQuitting() { return isQuitting; }
void TakeBackQuit() { isQuitting = false; }

void Application::Finish() {
    if (std::exchange(isFinished, true)) return;
    // Brings the Save and Flush groups with it. If the game is hidden already they ran at that
    // time, and this returns at once.
    SetHidden(true);
    Scene::SendQuitting();
    Guarded("Quitting", [] { Quitting.Raise(); });
}

}  // namespace engine
