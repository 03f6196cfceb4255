#include "game/features/ads/films/FilmGifts.h"

#include "game/economy/Inventory.h"
#include "game/features/ads/films/CoolDowns.h"
#include "game/features/ads/films/RewardedVideos.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Random.h"
#include "game/levelplay/LevelAttempts.h"
#include "game/levelplay/PlayFlow.h"

namespace features::ads {

FilmGifts::FilmGifts(const RewardedVideoPresenter& films, const AdConfigurationProvider& rules,
                     const RewardedVideoCoolDowns& coolDowns, const InventoryService& inventory,
                     const levelplay::LevelAttempts& attempts, levelplay::PlayFlowEvents& flows)
    : films(films), rules(rules), coolDowns(coolDowns), inventory(inventory), attempts(attempts) {
    created = On(flows.PlayFlowCreated, [this](levelplay::CorePlayFlow& flow) {
        begun = flow.LevelStartedHook.Register([this](auto&) {
            offeredInAttempt.emplace();
            return Routine<>();
        });
        ended = flow.LevelEndedHook.Register([this](auto&) {
            offeredInAttempt.reset();
            return Routine<>();
        });
    });
}

bool FilmGifts::HasPlace(const std::string& place) const { return rules.GetRewardedVideoPlacementConfig(place); }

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

// Nobody watches a film for nothing, or for what only a later version knows.
std::vector<WeightedAdRewardData> FilmGifts::Choices(const std::string& place, int film) const {
    const auto* rewards = RewardsOf(place);
    auto choices = rewards ? rewards->Choices(film) : std::vector<WeightedAdRewardData>();
    std::erase_if(choices, [this](auto& gift) {
        return !gift.ItemId.ends_with("Multiplier") && !inventory.CanGive(gift.AsItemAmount());
    });
    return choices;
}

std::string FilmGifts::WhyNot(const std::string& place) const {
    const auto* config = ConfigOf(place);
    const auto choices = Choices(place);
    if (!films.IsEnabled(place)) return films.WhyNot(place);
    const auto areMoves = [](auto& gift) { return gift.ItemId == InventoryItem::ExtraMoves && gift.Amount > 0; };
    if (place == "OutOfMoves" && std::ranges::none_of(choices, areMoves)) return "no moves are configured";
    if (config && place == "OutOfMoves" && config->PlacementLimitForThisLevel < 1) return "none is allowed in a level";
    const bool knowsItself = place != "LevelStart" && place != "InLevel";  // what it gives
    if (choices.empty() && !knowsItself) return "no gift is configured";
    if (config && place == "OutOfMoves" && attempts.GetAttempts() + 1 < config->Attempts)
        return fmt::format("comes from attempt {} at a level on", config->Attempts);
    if (PercentAt(place) < 1 && !WasOfferedInAttempt(place)) return "none comes at this attempt";
    return films.WhyNot(place);
}

bool FilmGifts::MayOffer(const std::string& place) {
    std::string why = WhyNot(place);
    const auto comesUp = [&](auto& chance) { return chance(place); };
    if (why.empty() && !(HappensToBeThere(place) && std::ranges::all_of(Chances, comesUp))) why = "not by chance";
    if (!why.empty()) {
        Log::Debug("ClientAds", "No film at {}: {}", place, why);
        return false;
    }
    if (offeredInAttempt) offeredInAttempt->insert(place);
    coolDowns.WasOffered(place);
    return true;
}

std::string FilmGifts::WhyNotAnywhere() const {
    std::string lines;
    for (auto& place : rules.Places()) {
        const auto why = WhyNot(place);
        lines += fmt::format("{}: {}\n", place, why.empty() ? "yes" : "no, " + why);
    }
    return lines;
}

std::string ListFilms(FilmGifts& gifts) { return gifts.WhyNotAnywhere(); }

int FilmGifts::PercentAt(const std::string& place) const {
    constexpr int always = 100, never = -1;
    const auto* config = ConfigOf(place);
    if (!config) return always;
    const AdPlacementProbability& probability = config->AdPlacementProbability;
    const int fromAttempt = probability.OverrideFromLevelAttempt;
    if (probability.OverrideFirstTime && coolDowns.OfferedToday(place) == 0) return always;
    if (fromAttempt != never && attempts.GetAttempts() + 1 >= fromAttempt) return always;
    return probability.PercentAfter(coolDowns.WatchedToday(place));
}

bool FilmGifts::HappensToBeThere(const std::string& place) const {
    const auto chance = [](int percent) { return percent >= 1 && EngineRandom().Range(0, 101) <= percent; };
    const auto* config = ConfigOf(place);
    if (!config || config->AdPlacementProbability.ProbabilityList.empty())
        Log::Warning("Ads", "No RewardedAdConfig config found for {}, using max probability.", place);
    const bool isKnown =
        config && config->AdPlacementProbability.OverrideThisLevelAttempt && WasOfferedInAttempt(place);
    return (isKnown && chance(config->AdPlacementProbability.OverrideThisLevelAttemptPercentage)) ||
           chance(PercentAt(place));
}

}  // namespace features::ads
