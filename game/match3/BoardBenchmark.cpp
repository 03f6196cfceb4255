#include <benchmark/benchmark.h>

#include <fstream>

#include "game/match3/Headless.h"

// Counts what a tap allocates.
static std::atomic<int64_t> allocations = 0;
void* operator new(size_t size) {
    allocations.fetch_add(1, std::memory_order_relaxed);
    if (void* memory = std::malloc(size)) return memory;
    throw std::bad_alloc();
}
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, size_t) noexcept { std::free(memory); }

using namespace match3;

namespace {

const EntityTemplateDatabase& Pieces() {
    static const auto pieces = EntityTemplateDatabase::FromFolder("assets/resources");
    return pieces;
}

std::unique_ptr<Level> FullBoard() {
    const std::string row = R"(".........")";
    return Level::FromJson(R"({"moves": 1000, "colors": ["Red", "Blue", "Green", "Yellow"],
        "goals": [{"piece": "Cookie", "color": "Red", "count": 100000}], "board": [)" +
                           row + "," + row + "," + row + "," + row + "," + row + "," + row + "," + row + "," + row +
                           "," + row + "]}");
}

}  // namespace

// A tap on a full board of 9 x 9 with everything that follows from it.
static void Tap(benchmark::State& state) {
    const auto level = FullBoard();
    LevelSimulation simulation(Pieces());
    Random choice(1);
    std::vector<double> times;
    int64_t allocated = 0;
    simulation.LoadLevel(*level, 1);
    for (auto _ : state) {
        if (times.size() % 100 == 99) simulation.LoadLevel(*level, static_cast<int>(times.size()));
        const auto tap = ChooseRandomTap(simulation, choice);
        const int64_t before = allocations;
        const auto start = std::chrono::steady_clock::now();
        simulation.Simulate(tap);
        const std::chrono::duration<double> took = std::chrono::steady_clock::now() - start;
        allocated += allocations - before;
        times.push_back(took.count());
        state.SetIterationTime(took.count());
    }
    std::ranges::nth_element(times, times.begin() + times.size() / 2);
    state.counters["median_us"] = times[times.size() / 2] * 1e6;
    state.counters["allocations"] = static_cast<double>(allocated) / static_cast<double>(times.size());
}
BENCHMARK(Tap)->UseManualTime()->Unit(benchmark::kMicrosecond);

// Loading the level included.
static void GameOf30Taps(benchmark::State& state) {
    const auto level = FullBoard();
    LevelSimulation simulation(Pieces());
    int seed = 0;
    for (auto _ : state) {
        simulation.LoadLevel(*level, ++seed);
        Random choice(seed);
        for (int i = 0; i < 30; ++i) simulation.Simulate(ChooseRandomTap(simulation, choice));
    }
}
BENCHMARK(GameOf30Taps)->Unit(benchmark::kMillisecond);

static void LoadLevel(benchmark::State& state) {
    const auto level = FullBoard();
    LevelSimulation simulation(Pieces());
    for (auto _ : state) simulation.LoadLevel(*level, 1);
}
BENCHMARK(LoadLevel)->Unit(benchmark::kMicrosecond);

// How much a walk over a system's members costs beside one over an array.
static void EntityLoop(benchmark::State& state) {
    struct Members : SystemOf<Health> {};
    World world;
    auto& system = world.AddSystem<Members>();
    for (int i = 0; i < 200; ++i) world.CreateEntity().AddComponent<Health>();
    world.Update(0);
    struct Plain {
        int hitpoints = 1, others[7];
    };
    std::vector<Plain> plain(200);
    double entitySeconds = 0, plainSeconds = 0;
    for (auto _ : state) {
        const auto start = std::chrono::steady_clock::now();
        int sum = 0;
        for (int round = 0; round < 100; ++round) {
            for (Entity* entity : system.Entities()) sum += entity->GetComponent<Health>()->Hitpoints();
            benchmark::DoNotOptimize(sum);
        }
        const auto middle = std::chrono::steady_clock::now();
        for (int round = 0; round < 100; ++round) {
            for (Plain& piece : plain) sum += piece.hitpoints;
            benchmark::DoNotOptimize(sum);
        }
        const auto end = std::chrono::steady_clock::now();
        entitySeconds += std::chrono::duration<double>(middle - start).count();
        plainSeconds += std::chrono::duration<double>(end - middle).count();
    }
    state.counters["times_an_array"] = entitySeconds / plainSeconds;
}
BENCHMARK(EntityLoop);
