#pragma once

#include "game/feature/GiftsAtMap.h"
#include "game/feature/RewardTrack.h"
#include "game/levelplay/LevelResult.h"
#include "game/liveops/LiveFeature.h"

namespace features::test_acorns {

using namespace liveops;

struct Step {
    KEY("acorns") int Acorns = 0;
    KEY("items") std::vector<ItemAmount> Items;
};
struct SCHEDULED("acorns") AcornsMetaData : FeatureMetaData {
    KEY("steps") std::vector<Step> Steps;
};
struct AcornsData : FeatureInstanceCustomData {
    KEY("a") int Acorns = 0;
    KEY("t") std::vector<int> Taken;
    void MergeFromOther(const AcornsData& newest, const AcornsData* last) {
        persistence::AddUp(*this, newest, last, &AcornsData::Acorns);
        Taken = MergedSteps(Taken, newest.Taken);
    }
};

// Each won level brings an acorn, and acorns bring gifts.
struct Acorns : composition::SystemComposer {
    struct Needs {
        FeatureManager& features;
        levelplay::LevelResults& results;
        GiftsAtMap& gifts;
    } needs;
    LiveFeature<AcornsMetaData, AcornsData> event{
        needs.features, {.type = "acorns", .ended = [this](auto& over) { Pay(over.data, over.meta); }}};
    On decided{needs.results.LevelDecided, [this](const levelplay::LevelResult& level) {
                   if (!level.IsWon() || !event.IsOn()) return;
                   ++event.Data()->Acorns;
                   Pay(*event.Data(), *event.Meta());
                   event.Save();
               }};

    void Pay(AcornsData& data, const AcornsMetaData& meta) {
        RewardTrack track{StepsOf(meta.Steps, &Step::Acorns), data.Acorns, TakenNumbers(data.Taken)};
        for (int step : track.TakeAll())
            needs.gifts.Give(meta.Steps[static_cast<size_t>(step)].Items, "Acorns", "Acorn Days");
    }
};

}  // namespace features::test_acorns
