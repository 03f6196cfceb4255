#pragma once

// While beginner's luck is on, each level that is won at the first try brings a medal, a hard one brings two. Five of them fill
// a shelf of the player's cabinet, and open its chest. Here are the rules; BeginnersLuckSystem.h joins them to levels and map.

#include "game/analytics/Analytics.h"
#include "game/economy/Items.h"
#include "game/feature/RewardTrack.h"
#include "game/foundation/Configuration.h"
#include "game/levelplay/LevelResult.h"
#include "game/levelplay/MainLevels.h"
#include "game/liveops/LiveFeature.h"

namespace features::beginners_luck {

using namespace economy;
using namespace liveops;

struct Reward {
    KEY("ProgressionTier") int Tier = 0;  // of the shelf, from 0
    KEY("Items") std::vector<ItemAmount> Items;
};
struct CONFIG("BeginnersLuck") BeginnersLuckConfig {
    KEY("LevelRequired") int LevelRequired = 0;  // as the player counts
    KEY("Enabled") bool Enabled = false;
    KEY("MedalsRequiredPerTier") std::vector<int> MedalsRequiredPerTier;
    KEY("Rewards") std::vector<Reward> Rewards;
    KEY("showMapButton") bool ShowMapButton = false;
    KEY("TimesToShowInfoView") int TimesToShowInfoView = 0;
};

struct BeginnersLuckMetaData : FeatureMetaData {
    KEY("Rewards") std::vector<Reward> Rewards;  // in place of the configured ones, unless there are none
};
struct BeginnersLuckInstanceCustomData : FeatureInstanceCustomData {
    KEY("lal") int LastAttemptedLevel = -1;  // index of the last level that was not won: it brings no medal any more
    KEY("p") int Progress = 0;               // medals
    KEY("lt") int LatestTier = -1;           // whose chest has been opened
    void MergeFromOther(const BeginnersLuckInstanceCustomData& newest, const BeginnersLuckInstanceCustomData* last) {
        persistence::AddUp(*this, newest, last, &BeginnersLuckInstanceCustomData::Progress);
        LastAttemptedLevel = std::max(LastAttemptedLevel, newest.LastAttemptedLevel);
        LatestTier = std::max(LatestTier, newest.LatestTier);
    }
};
struct BeginnersLuckTypeCustomData : FeatureTypeCustomData {
    KEY("tsiv") int TimesSeenInfoView = 0;
    void MergeFromOther(const BeginnersLuckTypeCustomData& newest, const BeginnersLuckTypeCustomData*) {
        TimesSeenInfoView = std::max(TimesSeenInfoView, newest.TimesSeenInfoView);
    }
};

struct EVENT("beginnersLuckProgressed", "BeginnersLuck") BeginnersLuckProgressedEvent : analytics::BasicEvent {
    std::string FeatureInstanceId;
    int AmountProgressed = 0, CurrentProgress = 0, Tier = 0;  // the tier from 1
};

// Where the player stands on the shelf that he fills. The last one stays when all are full.
struct Shelf {
    int tier = 0, medals = 0, required = 0;
};

class BeginnersLuck {
public:
    BeginnersLuck(FeatureManager& features, ConfigGetter<BeginnersLuckConfig> config,
                  levelplay::MainLevelsManager& levels);

    const ConfigGetter<BeginnersLuckConfig> config;
    LiveFeature<BeginnersLuckMetaData, BeginnersLuckInstanceCustomData, BeginnersLuckTypeCustomData> event;

    static int MedalsFor(const std::string& difficulty) { return difficulty == "Hard" ? 2 : 1; }
    bool CanEarnMedals(int levelIndex) const;
    int LevelDecided(const levelplay::LevelResult& level);  // gives the medals that it has brought
    std::vector<int> TakeFullShelves();                     // whose chests open now; each only once
    bool HasReachedEnd() const;

    Shelf CurrentShelf() const { return ShelfAt(Medals()); }
    Shelf ShelfAt(int medals) const;
    int Medals() const { return event.Data() ? event.Data()->Progress : 0; }
    std::vector<ItemAmount> RewardsOf(int tier) const;

private:
    std::vector<int> Steps() const { return Accumulated(config->MedalsRequiredPerTier); }
};

}  // namespace features::beginners_luck
