#include "game/match3/visual/EventRunner.h"

namespace match3 {

bool EventRunner::TimedRun::Step() {
    if (!action) return fiber.Step();
    action();
    return false;
}

void EventRunner::Run(Routine<> code, float runAhead) {
    auto run = std::make_shared<TimedRun>(LogicTime + runAhead);
    run->fiber.Start(std::move(code));
    Record(std::move(run));
}

void EventRunner::Run(std::function<void()> action, float runAhead) {
    Record(std::make_shared<TimedRun>(LogicTime + runAhead, std::move(action)));
}

void EventRunner::Record(std::shared_ptr<TimedRun> run) {
    if (Instant) {
        while (run->Step()) {
        }
        return;
    }
    maximumLogicTime = std::max(maximumLogicTime, run->timeStamp);
    runs.push_back(std::move(run));
}

void EventRunner::Update(float dt) {
    if (!Paused) Time += dt;
    for (size_t i = 0; i < runs.size();) {
        const auto run = runs[i];
        if (run->timeStamp > Time || run->Step()) {
            ++i;
        } else if (i < runs.size() && runs[i] == run) {
            runs.erase(runs.begin() + static_cast<std::ptrdiff_t>(i));
        } else {
            i = 0;  // it has cleared the list
        }
    }
}

void EventRunner::Clear() {
    // What ends may ask about the list, or add to it.
    const auto ended = std::exchange(runs, {});
    for (auto& run : ended) run->fiber.Terminate();
}

void EventRunner::IncrementLogicTime(float dt) {
    ++LogicStep;
    LogicTime += dt;
    LogicTimeChanged.Raise();
}

void EventRunner::SyncronizeLogicTime() {
    ++LogicStep;
    LogicTime = maximumLogicTime = Time;
}

bool EventRunner::AnyPending() const {
    return std::ranges::any_of(runs, [this](auto& run) { return run->timeStamp > Time; });
}

}  // namespace match3
