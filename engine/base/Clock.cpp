/*
 * Keeps the game's time in one shared state. BeginFrame measures the step since the last frame, or
 * takes a sixtieth of a second on a virtual clock, and Move turns it into the scaled and bounded
 * time of the frame. A virtual clock moves only through BeginFrame and Advance. MakeVirtual and
 * MakeReal start from a new state, so a scale or fixed step has to be set after them.
 */
#include "engine/base/Clock.h"

#include <ctime>

namespace engine {

namespace {

constexpr float shortestFrame = 0.0001f, longestFrame = 0.333f;

double Monotonic() {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}
int64_t SystemUtc() {
    return std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::system_clock::now().time_since_epoch())
        .count();
}

struct State {
    float frameTime = 0, unscaled = 0, scale = 1;
    double time = 0, realTime = 0, playedTime = 0, sceneLoaded = 0;
    int frames = 0;
    std::optional<float> fixedStep;
    bool isVirtual = false;
    // lastFrame is a copy of started, so it has to be declared after it.
    double started = Monotonic(), lastFrame = started;
    int64_t utcShift = 0;  // what was added to the system's clock
    double virtualUtc = 0;
    int virtualOffset = 0;

    void Move(double seconds) {
        unscaled = static_cast<float>(seconds);
        // Bounded after scaling: a stall of 2 seconds counts as 0.333, and at scale 0 a frame
        // still takes 0.0001, so it can be divided by.
        frameTime = std::clamp(static_cast<float>(seconds * scale), shortestFrame, longestFrame);
        time += frameTime;
        // Leaves out the scale, but a long stall adds no more than 0.333 here either.
        playedTime += std::min(unscaled, longestFrame);
        ++frames;
    }
} state;

}  // namespace

// A fixed step changes only what is told here; Time still moves by the state's own frameTime.
float Clock::FrameTime() { return state.fixedStep.value_or(state.frameTime); }
double Clock::Time() { return state.time; }
float Clock::UnscaledFrameTime() { return state.unscaled; }
double Clock::RealTime() { return state.realTime; }
double Clock::PlayedTime() { return state.playedTime; }
double Clock::SceneTime() { return state.time - state.sceneLoaded; }
int Clock::FrameCount() { return state.frames; }
float Clock::TimeScale() { return state.scale; }
void Clock::SetTimeScale(float scale) { state.scale = std::max(0.f, scale); }

int64_t Clock::UtcMilliseconds() {
    return state.isVirtual ? std::llround(state.virtualUtc) : SystemUtc() + state.utcShift;
}
int Clock::UtcOffsetSeconds() {
    if (state.isVirtual) return state.virtualOffset;
    const std::time_t now = SystemUtc() / 1000;
    std::tm local{};
    localtime_r(&now, &local);
    return static_cast<int>(local.tm_gmtoff);
}
double Clock::MachineTime() { return Monotonic(); }
double Clock::Uptime() {
    if (state.isVirtual) return state.realTime;
    timespec now{};
    // Goes on while the machine sleeps, unlike CLOCK_MONOTONIC.
    clock_gettime(CLOCK_BOOTTIME, &now);
    return static_cast<double>(now.tv_sec) + static_cast<double>(now.tv_nsec) * 1e-9;
}
double Clock::Stopwatch() { return state.isVirtual ? state.realTime : Monotonic() - state.started; }

void Clock::BeginFrame() {
    if (state.isVirtual) return Advance(1 / 60.f);
    const double now = Monotonic();
    // The exchange stores this moment as it hands out the last, so no time is lost between frames.
    state.Move(now - std::exchange(state.lastFrame, now));
    // Taken from the start and not summed up, so the bounds in Move don't touch it.
    state.realTime = now - state.started;
}

void Clock::Advance(float seconds) {
    state.Move(seconds);
    // Neither scaled nor bounded: Advance(300) adds 300 here, but at most 0.333 to Time.
    state.realTime += seconds;
    state.virtualUtc += seconds * 1000.0;
}

void Clock::MarkSceneLoaded() { state.sceneLoaded = state.time; }
void Clock::SetFixedStep(std::optional<float> step) { state.fixedStep = step; }

void Clock::MakeVirtual(int64_t utc) {
    state = State();
    state.isVirtual = true;
    state.virtualUtc = static_cast<double>(utc);
}
void Clock::MakeReal() { state = State(); }
bool Clock::IsVirtual() { return state.isVirtual; }
void Clock::SetUtcOffsetSeconds(int offset) { state.virtualOffset = offset; }
void Clock::SetUtcMilliseconds(int64_t utc) {
    // With the system at 1000 and utc 5000 the shift is 4000, so 10 milliseconds later a real
    // clock tells 5010. A virtual one reads the next value instead.
    state.utcShift = utc - SystemUtc();
    state.virtualUtc = static_cast<double>(utc);
}

}  // namespace engine
