#include "game/features/progress/beginners-luck/BeginnersLuck.h"

#include "game/liveops/MetaUpgrades.h"

namespace features::beginners_luck {

static std::vector<ItemAmount> RewardAt(int tier, const std::vector<Reward>& rewards) {
    const auto found = std::ranges::find(rewards, tier, &Reward::Tier);
    return found == rewards.end() ? std::vector<ItemAmount>() : found->Items;
}

BeginnersLuck::BeginnersLuck(FeatureManager& features, ConfigGetter<BeginnersLuckConfig> config,
                             levelplay::MainLevelsManager& levels, economy::InventoryService& inventory)
    : config(config),
      event(features, {.type = "beginners-luck",
                       .metaVersion = 3,
                       .removed = Removed::RunsOut,
                       .enabled = [config] { return config->Enabled && !config->MedalsRequiredPerTier.empty(); },
                       .conditions = {{"LevelReached",
                                       [config, &levels] { return levels.CurrentLevel() >= config->LevelRequired; }},
                                      {"LevelsLeft", [this](auto& meta) { return HasLevelsLeft(meta); }}},
                       .ended =
                           [this, &inventory](auto& over) {
                               for (int tier : std::exchange(over.data.PaidTwice, {}))
                                   TakeBack(inventory, RewardsOf(tier, &over.meta), "BeginnersLuckReward");
                           },
                       .upgrade = StaysAsItIs}),
      levels(levels) {}

// Whoever has played all of them plays old ones, which bring medals too.
bool BeginnersLuck::HasLevelsLeft(const BeginnersLuckMetaData& meta) const {
    const int least = meta.MinimumLevelsRemaining < 0 ? config->MinimumLevelsRemaining : meta.MinimumLevelsRemaining;
    return levels.AllLevelsCompleted() || levels.CurrentLevel() + least < levels.NumberOfAvailableLevels();
}

bool BeginnersLuck::CanEarnMedals(int levelIndex) const {
    return event.Data() && event.Data()->LastAttemptedLevel != levelIndex;
}

int BeginnersLuck::LevelDecided(const levelplay::LevelResult& level) {
    if (!event.Data()) return 0;
    auto& data = *event.Data();
    const int index = level.LevelHumanNumber - 1;
    const int medals = level.IsWon() && CanEarnMedals(index) ? MedalsFor(level.LevelDifficulty) : 0;
    data.Progress += medals;
    data.LastAttemptedLevel = level.IsWon() ? -1 : index;  // after the last level it may come again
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

std::vector<ItemAmount> BeginnersLuck::TakeConsolation() {
    if (!event.IsOn() || HasReachedEnd()) return {};
    event.Data()->HasClaimedConsolationPrize = true;
    event.Save();
    const auto meta = event.Meta();
    return RewardAt(CurrentShelf().tier,
                    meta->ConsolationPrize.empty() ? config->ConsolationPrize : meta->ConsolationPrize);
}

bool BeginnersLuck::HasReachedEnd() const {
    const auto steps = Steps();
    return event.Data() && (event.Data()->HasClaimedConsolationPrize || (!steps.empty() && Medals() >= steps.back()));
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

std::vector<Reward> BeginnersLuck::Rewards(const BeginnersLuckMetaData* meta) const {
    return meta && !meta->Rewards.empty() ? meta->Rewards : config->Rewards;
}

// Where there are more shelves than rewards, the last one comes again.
int BeginnersLuck::RewardOf(int tier, const BeginnersLuckMetaData* meta) const {
    return std::min(tier, static_cast<int>(Rewards(meta).size()) - 1);
}
std::vector<ItemAmount> BeginnersLuck::RewardsOf(int tier, const BeginnersLuckMetaData* meta) const {
    return RewardAt(RewardOf(tier, meta), Rewards(meta));
}

}  // namespace features::beginners_luck
