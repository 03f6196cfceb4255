#include "game/features/ads/rules/AdRewards.h"

#include "game/foundation/Random.h"

namespace features::ads {

std::vector<std::string> AdRewardIds() {
    std::vector<std::string> ids = economy::InventoryItemIds();
    for (auto* id : {"AftermathSkilledMultiplier", "AftermathNonSkilledMultiplier", "AftermathSimpleMultiplier"})
        ids.emplace_back(id);
    return ids;
}

std::vector<WeightedAdRewardData> SimplePlacementRewards::Choices(int /*film*/) const {
    if (!Reward) return {};
    return {{*Reward, 1}};
}

std::vector<WeightedAdRewardData> ConsecutivePlacementRewards::Choices(int film) const {
    if (RewardsPerAd.empty()) return {};
    const auto& rewards =
        RewardsPerAd[std::min(static_cast<size_t>(std::max(film, 0)), RewardsPerAd.size() - 1)].Rewards;
    return rewards ? rewards->Choices(0) : std::vector<WeightedAdRewardData>();
}

const PlacementTypeRewards* VariablePlacementRewards::Today(int watched) const {
    const PlacementTypeRewards* today = nullptr;
    for (auto& entry : RewardsPerAd) {
        if (entry.AdsWatched > watched) break;
        today = entry.Rewards.get();
    }
    return today;
}

int AdPlacementProbability::PercentAfter(int watched) const {
    if (ProbabilityList.empty()) return 100;
    return ProbabilityList[std::min(static_cast<size_t>(watched), ProbabilityList.size() - 1)];
}

std::optional<economy::ItemAmount> SelectOneRewardRandomly(const std::vector<WeightedAdRewardData>& choices) {
    foundation::Lottery<WeightedAdRewardData> lottery;
    for (auto& choice : choices) lottery.Add(static_cast<float>(std::max(choice.Weight, 0)), choice);
    const auto drawn = lottery.PickRandomItem();
    if (!drawn) return std::nullopt;
    return drawn->AsItemAmount();
}

}  // namespace features::ads
