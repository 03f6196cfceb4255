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
#include "game/liveops/LiveFeature.h"

namespace features::find_the_difference {

using namespace economy;
using namespace liveops;

struct FindTheDifferencePuzzleData {
    KEY("PuzzleID") std::string PuzzleID;  // a picture; empty: those of this week
    KEY("TimeLimitSeconds") float TimeLimitSeconds = 0;
};
struct SCHEDULED("find-the-difference") FindTheDifferenceMetaData : FeatureMetaData {
    KEY("RequiredLevel") int RequiredLevel = 0;
    KEY("Rewards") std::vector<ItemAmount> Rewards;
    KEY("Puzzles") std::vector<FindTheDifferencePuzzleData> Puzzles;
};
struct CONFIG("FindTheDifferenceConfig") FindTheDifferenceConfig {
    KEY("Enabled") bool FeatureEnabled = false;
    KEY("Pictures") std::vector<std::string> Pictures;  // in the order in which the weeks show them
    // A game that needs no schedule, once for each player.
    KEY("LevelRequiredLocal") int LevelRequiredLocal = 0;
    KEY("MaxPlayTimeDuration") int MaxPlayTimeDurationLocal = 0;  // seconds; 0: there is none
    KEY("LocalGameConfig") FindTheDifferenceMetaData LocalGameConfig;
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
    void MergeFromOther(const FindTheDifferenceTypeCustomData& newest, const FindTheDifferenceTypeCustomData*) {
        HasEverStartedLocalFeature |= newest.HasEverStartedLocalFeature;
    }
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
