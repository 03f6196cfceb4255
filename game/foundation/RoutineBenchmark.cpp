#include <benchmark/benchmark.h>

#include "engine/base/Clock.h"
#include "game/foundation/Routine.h"

// A nested routine that ends at once is to cost under 100 ns, ten thousand waiting fibers under 0.5 ms a frame.

using namespace foundation;

namespace {

Routine<int> One(int n) { co_return n; }

void NestedRoutine(benchmark::State& state) {
    Fiber fiber(FiberBucket::Manual);
    fiber.Start([](this auto, benchmark::State& state) -> Routine<> {
        int sum = 0;
        for (auto _ : state) sum += co_await One(1);
        benchmark::DoNotOptimize(sum);
    }(state));
    fiber.Step();
}
BENCHMARK(NestedRoutine);

// The yardstick: the allocation that a routine's frame costs anyway.
void AllocationOfAFrame(benchmark::State& state) {
    for (auto _ : state) {
        void* memory = ::operator new(160);
        benchmark::DoNotOptimize(memory);
        ::operator delete(memory);
    }
}
BENCHMARK(AllocationOfAFrame);

void TenThousandWaitingFibers(benchmark::State& state) {
    engine::Clock::MakeVirtual();
    engine::Clock::Advance(0.016f);
    std::vector<Fiber> fibers;
    for (int i = 0; i < 10000; ++i) fibers.emplace_back([](this auto) -> Routine<> { co_await Wait{1e9f}; }());
    for (auto _ : state) FiberCtrl::ForceUpdate();
}
BENCHMARK(TenThousandWaitingFibers)->Unit(benchmark::kMillisecond);

}  // namespace
