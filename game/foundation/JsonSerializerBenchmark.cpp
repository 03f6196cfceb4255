#include "game/foundation/JsonSerializer.h"

#include <benchmark/benchmark.h>

#include "game/foundation/JsonTestTypes.h"

// Records to JSON and back are to take at most twice the time that the text alone takes to be read and written. The
// counter "ratio" tells how it stands; the yardstick is measured in the same run.

using namespace foundation;
using namespace testtypes;

namespace {

// About what a player's save holds: numbers, texts, lists of gifts, amounts by name.
const std::string& Document() {
    static const std::string text = [] {
        std::vector<Record> records(200);
        for (int i = 0; i < 200; ++i) {
            auto& record = records[i];
            record.Int = i * 7;
            record.Long = 1'700'000'000'000 + i;
            record.Double = i / 8.0;
            record.Text = "A text of the usual length";
            if (i % 2) record.Maybe = "chapter-" + std::to_string(i);
            for (int k = 0; k < 5; ++k) {
                auto coins = std::make_shared<CoinGift>();
                coins->Coins = i + k;
                record.Gifts.push_back(coins);
                record.Amounts["Booster" + std::to_string(k)] = k;
            }
        }
        return JsonSerializer::Encode(records);
    }();
    return text;
}

template <class F> double SecondsOf(F work) {
    double best = 1e9;
    for (int i = 0; i < 30; ++i) {
        const auto started = std::chrono::steady_clock::now();
        work();
        best = std::min(best, std::chrono::duration<double>(std::chrono::steady_clock::now() - started).count());
    }
    return best;
}

void RecordsToJsonAndBack(benchmark::State& state) {
    const std::string& text = Document();
    auto whole = [&] {
        auto records = JsonSerializer::Decode<std::vector<Record>>(text);
        benchmark::DoNotOptimize(JsonSerializer::Encode(*records));
    };
    auto textOnly = [&] { benchmark::DoNotOptimize(Json::Parse(text).Write()); };
    for (auto _ : state) whole();
    state.SetBytesProcessed(state.iterations() * text.size());
    state.counters["ratio"] = SecondsOf(whole) / SecondsOf(textOnly);
}
BENCHMARK(RecordsToJsonAndBack)->Unit(benchmark::kMicrosecond);

void Reading(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(JsonSerializer::Decode<std::vector<Record>>(Document()));
    state.SetBytesProcessed(state.iterations() * Document().size());
}
BENCHMARK(Reading)->Unit(benchmark::kMicrosecond);

void ReadingTextOnly(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(Json::Parse(Document()));
}
BENCHMARK(ReadingTextOnly)->Unit(benchmark::kMicrosecond);

void WritingTextOnly(benchmark::State& state) {
    const Json json = Json::Parse(Document());
    for (auto _ : state) benchmark::DoNotOptimize(json.Write());
}
BENCHMARK(WritingTextOnly)->Unit(benchmark::kMicrosecond);

}  // namespace
