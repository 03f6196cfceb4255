#include "game/features/season/pass/DoubleTokens.h"

#include "game/liveops/MetaUpgrades.h"

namespace features::season {

DoubleTokens::DoubleTokens(liveops::FeatureManager& features, ConfigGetter<SeasonPassDoubleTokensConfig> config,
                           SeasonPass& season)
    : season(season),
      config(config),
      feature(features, {.type = "season-pass-double-tokens",
                         .enabled = [config] { return config->FeatureEnabled; },
                         .conditions = {{"SeasonStage", [this](auto& meta) { return FitsPlayer(meta); }}},
                         .upgrade = liveops::StaysAsItIs}) {
    season.Multiplier = [this] { return this->season.AllowsMultiplier() ? Multiplier() : 1; };
}

// Only for who knows the season.
bool DoubleTokens::FitsPlayer(const SeasonPassDoubleTokensMetadata& meta) const {
    if (!season.IsOn() || !season.Data()->MainViewShownForCurrentFeatureInstance) return false;
    const int reached = season.CountReached();
    return (meta.MaximumStage <= 0 || reached <= meta.MaximumStage) &&
           (meta.MinimumStage <= 0 || reached >= meta.MinimumStage);
}

int DoubleTokens::Multiplier() const {
    const auto meta = config->FeatureEnabled && season.IsOn() ? feature.Meta() : nullptr;
    return meta ? std::max(meta->Multiplier, 1) : 1;
}

void DoubleTokens::EndWithSeason() {
    if (feature.Data() && season.feature.Id().empty()) feature.End();
}

bool DoubleTokens::TakeFirstSight() {
    if (!IsOn() || std::exchange(feature.Data()->IsSeen, true)) return false;
    feature.Save();
    return true;
}

}  // namespace features::season
