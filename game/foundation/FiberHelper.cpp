#include "game/foundation/FiberHelper.h"

#include "engine/base/Clock.h"
#include "engine/base/Threads.h"
#include "engine/input/Input.h"

namespace foundation {

namespace {

// The fibers of a step that runs others; they end with it, also when it is cut short.
struct Children {
    std::vector<Fiber> fibers;
    OnExit end{[this] {
        for (auto& fiber : fibers) fiber.Terminate();
    }};
    explicit Children(std::vector<Routine<>> routines) {
        for (auto& routine : routines) fibers.emplace_back(std::move(routine), FiberBucket::Manual);
    }
};

bool IsCutShort(WaitFlag flags) { return flags == WaitFlag::StopOnMouseDown && Input::MouseHeld(); }

}  // namespace

Routine<> FiberHelper::RunParallel(std::vector<Routine<>> routines) {
    Children children(std::move(routines));
    for (bool finished = false; !finished;) {
        finished = true;
        for (auto& fiber : children.fibers)
            if (fiber.Step()) finished = false;
        co_await Frame{};
    }
}

Routine<> FiberHelper::RunSerial(std::vector<Routine<>> routines) {
    Children children(std::move(routines));
    for (auto& fiber : children.fibers)
        while (fiber.Step()) co_await Frame{};
}

Routine<> FiberHelper::RunWhile(Routine<> code, std::function<bool()> predicate) {
    Children children(detail::RoutineList(std::move(code)));
    while (predicate() && children.fibers[0].Step()) co_await Frame{};
}

Routine<> FiberHelper::RunDelayed(float delay, std::function<void()> function) {
    co_await Wait(delay);
    function();
}

Routine<> FiberHelper::RunDelayed(float delay, Routine<> routine) {
    co_await Wait(delay);
    co_await std::move(routine);
}

Routine<> FiberHelper::Wait(float duration, WaitFlag flags) {
    for (float remaining = duration; remaining > 0 && !IsCutShort(flags); remaining -= Clock::FrameTime())
        co_await Frame{};
}

Routine<> FiberHelper::WaitForRealtime(float duration, WaitFlag flags) {
    const double start = Clock::RealTime();
    while (duration > Clock::RealTime() - start && !IsCutShort(flags)) co_await Frame{};
}

Routine<> FiberHelper::WaitForFrames(int frames, WaitFlag flags) {
    for (; frames >= 1 && !IsCutShort(flags); --frames) co_await Frame{};
}

Routine<> FiberHelper::RunInBackground(std::function<void()> code) {
    auto work = Background::Run(std::move(code));
    while (!work->IsDone()) co_await Frame{};
    work->Check();
}

}  // namespace foundation
