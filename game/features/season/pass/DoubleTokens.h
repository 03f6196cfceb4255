#pragma once

// For some days each level brings twice the points of the season.

#include "game/features/season/pass/Season.h"

namespace features::season {

struct CONFIG("SeasonPassDoubleTokensConfig") SeasonPassDoubleTokensConfig {
    KEY("Enabled") bool FeatureEnabled = false;
};
struct SCHEDULED("season-pass-double-tokens") SeasonPassDoubleTokensMetadata : liveops::FeatureMetaData {
    KEY("minStage") int MinimumStage = -1;  // of the season, which the player must have reached; 0 or less: any
    KEY("maxStage") int MaximumStage = 0;   // and must not have passed
    KEY("multiplier") int Multiplier = 2;
};
struct DoubleTokensData : liveops::FeatureInstanceCustomData {
    KEY("s") bool IsSeen = false;
    void MergeFromOther(const DoubleTokensData& newest, const DoubleTokensData*) { IsSeen |= newest.IsSeen; }
};

class DoubleTokens {
public:
    DoubleTokens(liveops::FeatureManager& features, ConfigGetter<SeasonPassDoubleTokensConfig> config,
                 SeasonPass& season);

    bool IsOn() const { return feature.IsOn() && Multiplier() > 1; }
    int Multiplier() const;  // until he is back on the map: the level that he plays has promised it
    int SecondsLeft() const { return feature.SecondsLeft(); }
    bool TakeFirstSight();  // true once, while it is on
    void EndWithSeason();   // the next one doesn't have it

private:
    bool FitsPlayer(const SeasonPassDoubleTokensMetadata& meta) const;

    SeasonPass& season;
    const ConfigGetter<SeasonPassDoubleTokensConfig> config;
    liveops::LiveFeature<SeasonPassDoubleTokensMetadata, DoubleTokensData> feature;
};

}  // namespace features::season
