#include "game/foundation/FiberRunner.h"

namespace foundation {

class FiberRunner::Walk {
public:
    explicit Walk(const FiberRunner& runner) : set(runner.set) { ++set->walks; }
    ~Walk() {
        if (--set->walks == 0) set->fibers.remove_if([](const Fiber& fiber) { return fiber.IsTerminated(); });
    }
    std::list<Fiber>& Fibers() const { return set->fibers; }

private:
    const std::shared_ptr<Set> set;
};

FiberRunner::~FiberRunner() {
    if (set) Terminate();
}

void FiberRunner::Run(Routine<> code, bool stepOnce) {
    Walk walk(*this);
    Fiber& fiber = walk.Fibers().emplace_back(bucket);
    fiber.Start(std::move(code));
    if (stepOnce) fiber.Step();
}

void FiberRunner::Step() {
    Walk walk(*this);
    for (auto& fiber : walk.Fibers()) fiber.Step();
}

bool FiberRunner::IsDone() const { return std::ranges::all_of(set->fibers, &Fiber::IsTerminated); }

void FiberRunner::Terminate() {
    Walk walk(*this);
    for (auto& fiber : walk.Fibers()) fiber.Terminate();
}

}  // namespace foundation
