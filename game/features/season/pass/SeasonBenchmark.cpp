#include <benchmark/benchmark.h>

#include "engine/base/Durations.h"
#include "game/backend/LiveContent.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/season/pass/SeasonPassSystem.h"
#include "game/features/shop/store/Store.h"

// The season with forty stages is to open within 0.3 s, and to scroll through all of them without a frame over 8 ms.

using namespace features;
using namespace features::season;

namespace {

struct SeasonGame : TestGame {
    SeasonGame() {
        Configure(R"({"SeasonPassConfig": {"Enabled": true, "LevelRequiredToUnlock": 1}})");
        Get<content::RequiredDownloadsSystem>();
        Get<store::StoreSystem>();
        Get<SeasonPassSystemComposer>();
        Frames(1);
        Json::Array rewards;
        const auto gifts = [](const char* item) {
            return Json::Object{{"rewardItems", Json::Array{Json::Object{{"itemId", item}, {"amount", 5}}}}};
        };
        for (int stage = 1; stage <= 40; ++stage)
            rewards.push_back(Json::Object{{"stage", stage},
                                           {"points", stage == 1 ? 0 : 10},
                                           {"freeRewards", gifts("Coin")},
                                           {"premiumRewards", gifts(stage % 5 ? "BoosterBomb" : "Owl")}});
        Schedule({{.Id = "season",
                   .Type = "season-pass",
                   .EndAt = Now() + 28 * engine::oneDay,
                   .Meta = Json::Object{{"seasonName", "Firefly Nights"}, {"rewards", rewards}},
                   .MetaVersion = 17}});
        Get<SeasonPassSystemComposer>().feature.EndOrBegin();
        Seconds(3);  // its pictures arrive
    }
    SeasonPassMainView& Open() {
        visit.Start(Get<SeasonPassSystemComposer>().screens.Visit(Get<views::IViewPresentation>()));
        return Await<SeasonPassMainView>();
    }
    Fiber visit;
};

void Open(benchmark::State& state) {
    SeasonGame game;
    for (auto _ : state) {
        auto& view = game.Open();
        state.PauseTiming();
        game.Seconds(2);
        view.Close();
        game.Seconds(2);
        state.ResumeTiming();
    }
}
BENCHMARK(Open)->Unit(benchmark::kMillisecond);

// One frame of a quick scroll; the slowest counts.
void Scroll(benchmark::State& state) {
    SeasonGame game;
    auto& list = *game.Open().scrollList;
    game.Seconds(2);
    std::clock_t slowest = 0;
    int frame = 0;
    for (auto _ : state) {
        const auto start = std::clock();
        list.SetScrollToStage(++frame / 3 % 40);
        game.Frames(1);
        slowest = std::max(slowest, std::clock() - start);
    }
    state.counters["slowest_ms"] = 1000.0 * static_cast<double>(slowest) / CLOCKS_PER_SEC;
}
BENCHMARK(Scroll)->Unit(benchmark::kMillisecond);

}  // namespace
