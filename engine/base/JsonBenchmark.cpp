#include "engine/base/Json.h"

#include <benchmark/benchmark.h>

using namespace engine;

namespace {

// As configuration and saved records are: short keys, small numbers, some texts.
const std::string& Document() {
    static const std::string text = [] {
        Json::Array items;
        for (int i = 0; i < 2000; ++i)
            items.push_back(Json::Object{{"id", "reward" + std::to_string(i)},
                                         {"amount", i * 37 % 1000},
                                         {"weight", i / 7.0},
                                         {"enabled", i % 3 == 0},
                                         {"tags", Json::Array{"a", "b", Json()}}});
        return Json(std::move(items)).Write();
    }();
    return text;
}

void Bytes(benchmark::State& state) {
    state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * Document().size()));
}

void Parse(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(Json::Parse(Document()));
    Bytes(state);
}
BENCHMARK(Parse);

// The yardstick: making the same values without reading. A faster reader could save the difference at most.
void Copy(benchmark::State& state) {
    const Json json = Json::Parse(Document());
    for (auto _ : state) benchmark::DoNotOptimize(Json(json));
    Bytes(state);
}
BENCHMARK(Copy);

void Write(benchmark::State& state) {
    const Json json = Json::Parse(Document());
    for (auto _ : state) benchmark::DoNotOptimize(json.Write());
    Bytes(state);
}
BENCHMARK(Write);

}  // namespace
