#include "game/features/progress/beginners-luck/BeginnersLuck.h"

namespace features::beginners_luck {

BeginnersLuck::BeginnersLuck(FeatureManager& features, ConfigGetter<BeginnersLuckConfig> config,
                             levelplay::MainLevelsManager& levels)
    : config(config),
      event(features, {.type = "beginners-luck",
                       .metaVersion = 3,
                       .removed = Removed::RunsOut,
                       .enabled = [config] { return config->Enabled; },
                       .conditions = {{"LevelReached",
                                       [config, &levels] {
                                           return levels.GetFarthestUnlockedHumanNumber() >= config->LevelRequired;
                                       }}},
                       .upgrade = [](Json meta, int) { return std::optional(std::move(meta)); }}) {}

bool BeginnersLuck::CanEarnMedals(int levelIndex) const {
    return event.IsOn() && event.Data()->LastAttemptedLevel != levelIndex;
}

int BeginnersLuck::LevelDecided(const levelplay::LevelResult& level) {
    const int index = level.LevelHumanNumber - 1;
    if (!CanEarnMedals(index)) return 0;
    auto& data = *event.Data();
    const int medals = level.IsWon() ? MedalsFor(level.LevelDifficulty) : 0;
    data.Progress += medals;
    if (!level.IsWon()) data.LastAttemptedLevel = index;
    event.Save();
    return medals;
}

std::vector<int> BeginnersLuck::TakeFullShelves() {
    auto* data = event.Data();
    if (!data) return {};
    const auto full = RewardTrack(Steps(), data->Progress, TakenUpTo(data->LatestTier)).TakeAll();
    if (!full.empty()) event.Save();
    return full;
}

bool BeginnersLuck::HasReachedEnd() const {
    const auto steps = Steps();
    return event.Data() && !steps.empty() && Medals() >= steps.back();
}

Shelf BeginnersLuck::ShelfAt(int medals) const {
    Shelf shelf{.medals = medals};
    for (int required : config->MedalsRequiredPerTier) {
        shelf.required = required;
        const bool isLast = shelf.tier + 1 == std::ssize(config->MedalsRequiredPerTier);
        if (shelf.medals < required || isLast) break;
        shelf.medals -= required;
        ++shelf.tier;
    }
    return shelf;
}

std::vector<ItemAmount> BeginnersLuck::RewardsOf(int tier) const {
    const auto meta = event.Meta();
    const auto& rewards = meta && !meta->Rewards.empty() ? meta->Rewards : config->Rewards;
    const auto found = std::ranges::find(rewards, tier, &Reward::Tier);
    return found == rewards.end() ? std::vector<ItemAmount>() : found->Items;
}

}  // namespace features::beginners_luck
