#include "game/features/ads/films/FilmGifts.h"

#include "game/features/ads/films/CoolDowns.h"
#include "game/foundation/Random.h"
#include "game/levelplay/LevelResult.h"
#include "game/levelplay/PlayFlow.h"

namespace features::ads {

FilmGifts::FilmGifts(const Films& films, const AdConfigurationProvider& rules, const RewardedVideoCoolDowns& coolDowns,
                     levelplay::LevelResults& results, levelplay::PlayFlowEvents& flows)
    : films(films), rules(rules), coolDowns(coolDowns), results(results) {
    created = On(flows.PlayFlowCreated, [this](levelplay::CorePlayFlow& flow) {
        begun = On(flow.LevelSessionStarted, [this](auto&) { offeredInAttempt.clear(); });
    });
}

const RewardedAdRewards* FilmGifts::ConfigOf(const std::string& place) const {
    const auto* config = rules.GetRewardedVideoPlacementConfig(place);
    return config ? config->CustomData.get() : nullptr;
}

const PlacementTypeRewards* FilmGifts::RewardsOf(const std::string& place) const {
    const auto* config = ConfigOf(place);
    return config && config->Rewards ? config->Rewards->Today(coolDowns.WatchedToday(place)) : nullptr;
}

bool FilmGifts::MayFollow(const std::string& place) const {
    const auto* rewards = RewardsOf(place);
    return rewards && rewards->AreSeveralInARow() && coolDowns.SecondsLeft(place) == 0;
}

std::vector<WeightedAdRewardData> FilmGifts::Choices(const std::string& place, int film) const {
    const auto* rewards = RewardsOf(place);
    return rewards ? rewards->Choices(film) : std::vector<WeightedAdRewardData>();
}

bool FilmGifts::MayOffer(const std::string& place) {
    const auto* config = ConfigOf(place);
    if (!config || results.CurrentAttempt() < config->Attempts || Choices(place).empty() || !films.MayOffer(place) ||
        !HappensToBeThere(place, config->AdPlacementProbability))
        return false;
    offeredInAttempt.insert(place);
    return true;
}

bool FilmGifts::HappensToBeThere(const std::string& place, const AdPlacementProbability& probability) {
    const int percent = probability.OverrideThisLevelAttempt && offeredInAttempt.contains(place)
                            ? probability.OverrideThisLevelAttemptPercentage
                            : probability.PercentAfter(coolDowns.WatchedToday(place));
    const int always = probability.OverrideFromLevelAttempt;
    return (always >= 0 && results.CurrentAttempt() >= always) || EngineRandom().Range(0, 100) < percent;
}

}  // namespace features::ads
