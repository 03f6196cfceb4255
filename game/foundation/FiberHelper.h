#pragma once

// Ready-made steps for routines.
//
//     co_await FiberHelper::RunParallel(FlyCoins(), CountUp());
//     co_await FiberHelper::Wait(2, WaitFlag::StopOnMouseDown);
//
// Whoever only wants to wait writes `co_await Wait{0.5f}`; the waits here are for those that a tap ends, and steps to hand on.

#include "game/foundation/Routine.h"

namespace foundation {

enum class WaitFlag { None, StopOnMouseDown };  // … while the primary button is held

namespace FiberHelper {

// Side by side, each on a fiber of its own. Ends in the frame after the one in which the last of them has ended.
Routine<> RunParallel(std::vector<Routine<>> routines);
// One after the other. The next one begins, and the whole ends, in the step in which the one before ends.
Routine<> RunSerial(std::vector<Routine<>> routines);

template <class... More> Routine<> RunParallel(Routine<> first, More... more);
template <class... More> Routine<> RunSerial(Routine<> first, More... more);

// The condition is asked before each step; once it fails, the routine is ended.
Routine<> RunWhile(Routine<> code, std::function<bool()> predicate);

Routine<> RunDelayed(float delay, std::function<void()> function);
Routine<> RunDelayed(float delay, Routine<> routine);

Routine<> Wait(float duration, WaitFlag flags = WaitFlag::None);             // game time
Routine<> WaitForRealtime(float duration, WaitFlag flags = WaitFlag::None);  // goes on while game time stands still
Routine<> WaitForFrames(int frames, WaitFlag flags = WaitFlag::None);

// Plain computation on another thread; what it throws arrives here.
Routine<> RunInBackground(std::function<void()> code);

}  // namespace FiberHelper

// ---- Definitions ----

namespace detail {
template <class... More> std::vector<Routine<>> RoutineList(Routine<> first, More... more) {
    std::vector<Routine<>> list;
    list.push_back(std::move(first));
    (list.push_back(std::move(more)), ...);
    return list;
}
}  // namespace detail

template <class... More> Routine<> FiberHelper::RunParallel(Routine<> first, More... more) {
    return RunParallel(detail::RoutineList(std::move(first), std::move(more)...));
}
template <class... More> Routine<> FiberHelper::RunSerial(Routine<> first, More... more) {
    return RunSerial(detail::RoutineList(std::move(first), std::move(more)...));
}

}  // namespace foundation
