#pragma once

// While beginner's luck is on, each level that is won at the first try brings a medal, a hard one brings two. Five of them fill
// a shelf of the player's cabinet, and open its chest. Whoever runs out of levels before has a consolation prize. Here are the
// rules; BeginnersLuckSystem.h joins them to levels and map.

#include "game/analytics/Events.h"
#include "game/economy/Items.h"
#include "game/feature/RewardTrack.h"
#include "game/foundation/Configuration.h"
#include "game/foundation/Schema.h"
#include "game/levelplay/LevelResult.h"
#include "game/levelplay/MainLevels.h"
#include "game/liveops/LiveFeature.h"

namespace features::beginners_luck {

using namespace economy;
using namespace liveops;

struct REQUIREALL Reward {
    DESCRIPTION("The progression level for this reward (index based).")
    KEY("ProgressionTier") int Tier = 0;  // its shelf
    KEY("Items") HEADERTEMPLATE("{{ self.Type }} x {{ self.Amount }}") std::vector<ItemAmount> Items;
};
struct CONFIG("BeginnersLuck") BeginnersLuckConfig {
    KEY("LevelRequired") int LevelRequired = 0;  // its index: one less than the player counts
    KEY("Enabled") REQUIRED DESCRIPTION("Kill switch") bool Enabled = false;
    DESCRIPTION("Minimum levels left to start the feature for a user.")
    KEY("MinimumLevelsRemaining") int MinimumLevelsRemaining = 0;  // who has fewer can't fill a shelf
    DESCRIPTION("Medals to collect for each reward level.")
    KEY("MedalsRequiredPerTier") std::vector<int> MedalsRequiredPerTier;
    DESCRIPTION("The rewards for completing the require number of levels.")
    KEY("Rewards") REQUIRED std::vector<Reward> Rewards;
    DESCRIPTION("The consolation prize for when running out of levels.")
    KEY("ConsolationPrize") REQUIRED std::vector<Reward> ConsolationPrize;  // by the shelf that he was filling
    KEY("showMapButton") REQUIRED DESCRIPTION("Show button on map?") bool ShowMapButton = false;
    DESCRIPTION("For how many feature instances the info view should be shown.")
    KEY("TimesToShowInfoView") int TimesToShowInfoView = 0;
};

// In place of what is configured, where there is any.
struct SCHEDULED("beginners-luck") TITLE("🍀 Beginner's Luck")
    DESCRIPTION("Added minimum levels remaining") BeginnersLuckMetaData : FeatureMetaData {
    DESCRIPTION("The rewards for completing the required number of levels - if empty, rewards from config will be used")
    KEY("Rewards") std::vector<Reward> Rewards;
    DESCRIPTION("The consolation prize for when running out of levels  - if empty, rewards from config will be used")
    KEY("ConsolationPrize") std::vector<Reward> ConsolationPrize;
    DESCRIPTION(
        "Minimum levels remaining in the main progression for allowing the feature to start. -1 means that we use the "
        "value in the config.")
    KEY("MinimumLevelsRemaining") int MinimumLevelsRemaining = -1;
};
struct BeginnersLuckInstanceCustomData : FeatureInstanceCustomData {
    KEY("lal") int LastAttemptedLevel = -1;  // index of one that he tried in vain: it brings no medal any more
    KEY("p") int Progress = 0;               // medals
    KEY("lt") int LatestTier = -1;           // whose chest has been opened
    KEY("c") bool HasClaimedConsolationPrize = false;
    KEY("pt") std::vector<int> PaidTwice;  // chests, on two phones: to be taken back once
    void MergeFromOther(const BeginnersLuckInstanceCustomData& newest, const BeginnersLuckInstanceCustomData* last) {
        persistence::AddUp(*this, newest, last, &BeginnersLuckInstanceCustomData::Progress);
        LastAttemptedLevel = std::max(LastAttemptedLevel, newest.LastAttemptedLevel);
        if (last)
            PaidTwice = MergedSteps(PaidTwice, features::PaidTwice(LatestTier, newest.LatestTier, last->LatestTier));
        LatestTier = std::max(LatestTier, newest.LatestTier);
        HasClaimedConsolationPrize |= newest.HasClaimedConsolationPrize;
    }
};
struct BeginnersLuckTypeCustomData : FeatureTypeCustomData {
    KEY("tsiv") int TimesSeenInfoView = 0;
    KEY("ns") std::vector<ItemAmount> NotSeen;  // from chests that have yet to open before his eyes
    void MergeFromOther(const BeginnersLuckTypeCustomData& newest, const BeginnersLuckTypeCustomData*) {
        TimesSeenInfoView = std::max(TimesSeenInfoView, newest.TimesSeenInfoView);
    }
};

struct EVENT("beginnersLuckProgressed", "BeginnersLuck") BeginnersLuckProgressedEvent : analytics::BasicEvent {
    REQUIRED std::string FeatureInstanceId;
    REQUIRED int AmountProgressed = 0;  // medals that the level has brought
    REQUIRED int CurrentProgress = 0;   // all medals
    REQUIRED int Tier = 0;              // the shelf on which he began, from 1
};

// Where the player stands on the shelf that he fills. The last one stays when all are full.
struct Shelf {
    int tier = 0, medals = 0, required = 0;
};

class BeginnersLuck {
public:
    BeginnersLuck(FeatureManager& features, ConfigGetter<BeginnersLuckConfig> config,
                  levelplay::MainLevelsManager& levels, economy::InventoryService& inventory);

    const ConfigGetter<BeginnersLuckConfig> config;
    LiveFeature<BeginnersLuckMetaData, BeginnersLuckInstanceCustomData, BeginnersLuckTypeCustomData> event;

    static int MedalsFor(const std::string& difficulty) { return difficulty == "Hard" ? 2 : 1; }
    bool CanEarnMedals(int levelIndex) const;
    int LevelDecided(const levelplay::LevelResult& level);  // gives the medals that it has brought
    std::vector<int> TakeFullShelves();                     // whose chests open now; each only once
    std::vector<ItemAmount> TakeConsolation();              // once, when there are no more levels
    bool HasReachedEnd() const;

    Shelf CurrentShelf() const { return ShelfAt(Medals()); }
    Shelf ShelfAt(int medals) const;
    int Medals() const { return event.Data() ? event.Data()->Progress : 0; }
    int RewardOf(int tier) const { return RewardOf(tier, event.Meta().get()); }  // its tier in the list of rewards
    std::vector<ItemAmount> RewardsOf(int tier) const { return RewardsOf(tier, event.Meta().get()); }

private:
    std::vector<Reward> Rewards(const BeginnersLuckMetaData* meta) const;
    int RewardOf(int tier, const BeginnersLuckMetaData* meta) const;
    std::vector<ItemAmount> RewardsOf(int tier, const BeginnersLuckMetaData* meta) const;
    bool HasLevelsLeft(const BeginnersLuckMetaData& meta) const;
    std::vector<int> Steps() const { return Accumulated(config->MedalsRequiredPerTier); }

    const levelplay::MainLevelsManager& levels;
};

}  // namespace features::beginners_luck
