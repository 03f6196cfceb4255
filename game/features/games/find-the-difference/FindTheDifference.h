#pragma once

// Sharp eyes: two pictures that are almost the same, and little time. This says which puzzles an event has, and knows no
// screen:
//
//     for (auto& puzzle : PuzzlesOf(meta, week, config->Pictures)) …        // a picture, its time, and what differs
//
// A picture lies in assets/bundles/find-the-difference/Puzzles with more differences than are shown at once
// (tools/packer/Changes.h). The week in which an event begins chooses among them, and among the pictures: a weekend is the
// same for everybody, and the next one is not.

#include "game/economy/Items.h"
#include "game/foundation/Configuration.h"
#include "game/foundation/Schema.h"
#include "game/liveops/LiveFeature.h"

namespace features::find_the_difference {

using namespace economy;
using namespace liveops;

struct FindTheDifferencePuzzleData {
    // Empty: a picture of this week.
    KEY("PuzzleID") REQUIRED DESCRIPTION("Id of the asset to use") std::string PuzzleID;
    KEY("TimeLimitSeconds") REQUIRED DESCRIPTION("Time limit to complete puzzle") float TimeLimitSeconds = 0;
};
struct SCHEDULED("find-the-difference") TITLE("🔎 Find the Difference") FindTheDifferenceMetaData : FeatureMetaData {
    KEY("RequiredLevel") REQUIRED DESCRIPTION("The level required to see this puzzle") int RequiredLevel = 0;
    KEY("Rewards") REQUIRED DESCRIPTION("What rewards are given out for completing all Puzzles")
        HEADERTEMPLATE("{{ self.Type }} x {{ self.Amount }}") std::vector<ItemAmount> Rewards;
    KEY("Puzzles") REQUIRED DESCRIPTION("The Puzzle Sequence")
        HEADERTEMPLATE("{{ self.PuzzleID }}") std::vector<FindTheDifferencePuzzleData> Puzzles;
};
struct CONFIG("FindTheDifferenceConfig") FindTheDifferenceConfig {
    KEY("Enabled") REQUIRED DESCRIPTION("Kill switch") bool FeatureEnabled = false;
    KEY("Pictures") std::vector<std::string> Pictures;  // in the order in which the weeks show them
    // A game that needs no schedule, once for each player.
    KEY("LevelRequiredLocal") REQUIRED
        DESCRIPTION("The unlocked human number level requirement to play FTD locally") int LevelRequiredLocal = 0;
    // Seconds; 0: there is none.
    KEY("MaxPlayTimeDuration") REQUIRED DESCRIPTION(
        "Duration used in the context on local FTD ONLY. Duration for normal events are defined in the "
        "scheduler.") int MaxPlayTimeDurationLocal = 0;
    KEY("LocalGameConfig") REQUIRED DESCRIPTION("Config used for local instances")
        FindTheDifferenceMetaData LocalGameConfig;
};

struct FindTheDifferenceInstanceCustomData : FeatureInstanceCustomData {
    KEY("ftdsvso") bool StartViewShownOnce = false;
    KEY("w") int Week = 0;  // in which it has begun
    void MergeFromOther(const FindTheDifferenceInstanceCustomData& newest, const FindTheDifferenceInstanceCustomData*) {
        StartViewShownOnce |= newest.StartViewShownOnce;
        Week = newest.Week;
    }
};
struct FindTheDifferenceTypeCustomData : FeatureTypeCustomData {
    KEY("clf") bool HasEverStartedLocalFeature = false;
    KEY("won") std::string LatestWin;             // the event whose prize he had last
    KEY("prize") std::vector<ItemAmount> Prize;   // and what it was
    KEY("pt") std::vector<ItemAmount> PaidTwice;  // on two phones: to be taken back once
    void MergeFromOther(const FindTheDifferenceTypeCustomData& newest, const FindTheDifferenceTypeCustomData* last);
};
using FindTheDifferenceEvent =
    LiveFeature<FindTheDifferenceMetaData, FindTheDifferenceInstanceCustomData, FindTheDifferenceTypeCustomData>;

struct Puzzle {
    std::string picture;
    float seconds = 0;
    int seed = 0;  // chooses what differs
};
std::vector<Puzzle> PuzzlesOf(const FindTheDifferenceMetaData& meta, int week,
                              const std::vector<std::string>& pictures);

// `count` of so many, each as likely as the others, in their order.
std::vector<size_t> ChooseDifferences(int seed, size_t count, size_t all);

}  // namespace features::find_the_difference
