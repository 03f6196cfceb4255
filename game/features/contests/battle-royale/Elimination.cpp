/*
 * Draws how many players are left after each level. Each level gets a weight from its type and its
 * place, the final amount is drawn from a weighted list, and DistributePlayers spreads the loss
 * between them by share. The draws come in a fixed order, weights first, so changing it changes
 * the outcome for the same random numbers.
 */
#include "game/features/contests/battle-royale/Elimination.h"

namespace features::battle_royale {

// A type that isn't in the settings weighs 1 and draws no number; places past the end of the
// multipliers count once.
static int DrawWeight(const EliminationAlgorithmPrecalculatedSettings& settings, const std::string& level, size_t place,
                      foundation::IRandom& random) {
    const auto& types = settings.LevelTypeEliminationWeights;
    const auto& multipliers = settings.ProgressEliminationWeightMultipliers.WeightMultipliers;
    const auto found = std::ranges::find(types, level, &LevelTypeEliminationWeights::LevelType);
    const int weight =
        found == types.end() ? 1 : random.Range(found->WeightRange.MinWeight, found->WeightRange.MaxWeight);
    return weight * (place < multipliers.size() ? multipliers[place] : 1);
}

// Each by its weight. All arrive if the service names no amount.
static int DrawFinalAmount(const BattleRoyaleMetaData& meta, foundation::IRandom& random) {
    const auto& amounts = meta.EliminationAlgorithmPrecalculatedSettings.FinalPlayersAmounts;
    int total = 0;
    for (auto& one : amounts) total += std::max(0, one.Weight);
    if (total <= 0) return meta.StartingNumberOfPlayers;
    // With weights 2 and 3, a draw of 1 falls to -1 at the first amount, and a draw of 2 passes it
    // with 0 and ends at the second.
    int drawn = random.Range(0, total);
    for (auto& one : amounts)
        if ((drawn -= std::max(0, one.Weight)) < 0)
            return std::clamp(one.AmountOfPlayers, 1, std::max(meta.StartingNumberOfPlayers, 1));  // at least himself
    return meta.StartingNumberOfPlayers;
}

std::vector<int> DrawPlayersLeft(const BattleRoyaleMetaData& meta, const std::vector<std::string>& levels,
                                 foundation::IRandom& random) {
    std::vector<int> weights;
    for (auto& level : levels)
        weights.push_back(DrawWeight(meta.EliminationAlgorithmPrecalculatedSettings, level, weights.size(), random));
    return DistributePlayers(meta.StartingNumberOfPlayers, DrawFinalAmount(meta, random), weights);
}

std::vector<int> DistributePlayers(int all, int final, const std::vector<int>& levelWeights) {
    const auto total = static_cast<float>(std::accumulate(levelWeights.begin(), levelWeights.end(), 0));
    const auto change = static_cast<float>(final - all);
    std::vector<int> left;
    int now = all;
    // From 100 to 10 with weights 1, 2, 1 the steps are -22, -45, -22, which gives 78, 33, 11; the
    // last is then set to 10. If the weights add up to 0, nobody leaves before the last level.
    for (const int weight : levelWeights) {
        // Halves go to the even number.
        if (total != 0) now += static_cast<int>(std::nearbyint(static_cast<float>(weight) / total * change));
        left.push_back(now);
    }
    if (!left.empty()) left.back() = final;  // however the others were rounded
    return left;
}

}  // namespace features::battle_royale
