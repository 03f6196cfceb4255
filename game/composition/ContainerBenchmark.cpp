#include <benchmark/benchmark.h>

#include "engine/types/Tables.h"
#include "game/composition/Container.h"

// Composing 2,000 classes is to take under 30 ms. The classes are made up here: each needs the one before it and a
// service that all share.

using namespace composition;

namespace {

struct Service {};
struct Thing {
    Thing* before;
    Service* service;
};

template <int I> struct Numbered : Thing {};

template <int I> void MakeClass() {
    using namespace engine;
    static const Parameter parameters[] = {
        {"before", &TypeOf<Numbered<(I % 50 == 0 ? I : I - 1)>>, Parameter::Form::Pointer},
        {"service", &TypeOf<Service>, Parameter::Form::Reference}};
    static const Constructor constructors[] = {
        {I % 50 == 0 ? std::span(parameters + 1, 1) : std::span(parameters), [](void** a, int n) -> void* {
             return new Numbered<I>{{n > 1 ? static_cast<Thing*>(a[0]) : nullptr, static_cast<Service*>(a[n - 1])}};
         }}};
    static const types::Facts facts{
        .type = &TypeOf<Numbered<I>>, .fullName = "Numbered", .name = "Numbered", .constructors = constructors};
    TypeOf<Numbered<I>>.facts = &facts;
    TypeOf<Numbered<I>>.shape = &types::ShapeOf<Numbered<I>>;
}

template <int... I> std::vector<const Type*> MakeClasses(std::integer_sequence<int, I...>) {
    const bool made[] = {(MakeClass<I>(), true)...};
    benchmark::DoNotOptimize(made);
    return {&TypeOf<Numbered<I>>...};
}

void ComposeTwoThousandClasses(benchmark::State& state) {
    static const engine::Constructor serviceConstructor[] = {{{}, [](void**, int) -> void* { return new Service(); }}};
    static const engine::types::Facts serviceFacts{
        .type = &TypeOf<Service>, .fullName = "Service", .name = "Service", .constructors = serviceConstructor};
    TypeOf<Service>.facts = &serviceFacts;
    TypeOf<Service>.shape = &engine::types::ShapeOf<Service>;
    auto classes = MakeClasses(std::make_integer_sequence<int, 2000>());
    classes.push_back(&TypeOf<Service>);
    for (auto _ : state) {
        DIContainer container(classes);
        for (auto* type : classes) container.Resolve(*type);
        if (container.Count() != classes.size()) state.SkipWithError("not all were built");
    }
}
BENCHMARK(ComposeTwoThousandClasses)->Unit(benchmark::kMillisecond);

// The yardstick: the same number of allocations and look-ups.
void TwoThousandMapEntries(benchmark::State& state) {
    for (auto _ : state) {
        std::unordered_map<int, std::unique_ptr<Thing>> things;
        for (int i = 0; i < 2000; ++i) things[i] = std::make_unique<Thing>();
        benchmark::DoNotOptimize(things);
    }
}
BENCHMARK(TwoThousandMapEntries)->Unit(benchmark::kMillisecond);

}  // namespace
