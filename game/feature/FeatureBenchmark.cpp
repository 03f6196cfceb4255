#include <benchmark/benchmark.h>

#include "engine/base/Durations.h"
#include "game/backend/LiveContent.h"
#include "game/feature/MapButton.h"
#include "game/feature/testing/TestGame.h"
#include "game/liveops/FeatureManager.h"
#include "game/liveops/LiveFeature.h"
#include "game/liveops/Placements.h"

// Sixty features of which ten are on, each with a button and a pop-up, are to cost less than 0.2 ms in a frame on the map
// and less than 50 ms at the start: compare the frames of a map with and without them.

using namespace features;

namespace {

struct Feature {
    Feature(TestGame& game, const std::string& type)
        : event(game.Get<FeatureManager>(), {.type = type}),
          popUp(game.Get<Placements>(), type, [](this auto, auto&) -> Routine<> { co_return; }),
          button(game.Get<ButtonAreaRegistration>(), {.area = ButtonAreaCategory::MapLeft,
                                                      .look = "Settings/SettingsButton",
                                                      .isThere = [this] { return event.IsOn(); },
                                                      .secondsLeft = [this] { return event.SecondsLeft(); },
                                                      .badge = {.redNumber = [] { return 2; }}}) {}
    LiveFeature<> event;
    NoBreakPopUp popUp;
    MapButton button;
};

std::vector<std::unique_ptr<Feature>> MakeFeatures(TestGame& game, int64_t count) {
    std::vector<std::unique_ptr<Feature>> made;
    std::vector<backend::FeatureDTO> schedule;
    for (int64_t i = 0; i < count; ++i) {
        const std::string type = "feature" + std::to_string(i);
        made.push_back(std::make_unique<Feature>(game, type));
        if (i < 10) schedule.push_back({.Id = type + "-0", .Type = type, .EndAt = game.Now() + engine::oneDay});
    }
    game.Schedule(std::move(schedule));
    for (auto& feature : made) feature->event.EndOrBegin();
    return made;
}

void FrameOnTheMap(benchmark::State& state) {
    TestGame game;
    game.Frames(1);
    const auto features = MakeFeatures(game, state.range(0));
    game.ShowMap();
    game.Seconds(3);
    for (auto _ : state) game.Frames(1);
}
BENCHMARK(FrameOnTheMap)->Arg(0)->Arg(60)->Unit(benchmark::kMicrosecond);

void Start(benchmark::State& state) {
    TestGame game;
    game.Frames(1);
    for (auto _ : state) {
        auto features = MakeFeatures(game, state.range(0));
        state.PauseTiming();
        features.clear();
        game.Away(1);
        game.Frames(1);
        state.ResumeTiming();
    }
}
BENCHMARK(Start)->Arg(0)->Arg(60)->Unit(benchmark::kMillisecond);

}  // namespace
