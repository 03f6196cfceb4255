#pragma once

// What the films of a place bring, where the configuration says it, and whether one is offered now: not everybody needs one at
// every turn.
//
//     if (gifts.MayOffer("LevelStart"))
//         if (const auto gift = gifts.Draw("LevelStart")) co_await films.Watch({"LevelStart", {*gift}}, …);

#include "game/feature/Films.h"
#include "game/features/ads/rules/AdRewards.h"

namespace economy {
class InventoryService;
}
namespace levelplay {
class LevelAttempts;
class PlayFlowEvents;
}  // namespace levelplay

namespace features::ads {

using namespace economy;

class AdConfigurationProvider;
class RewardedVideoCoolDowns;
class RewardedVideoPresenter;

class FilmGifts {
public:
    FilmGifts(const RewardedVideoPresenter& films, const AdConfigurationProvider& rules,
              const RewardedVideoCoolDowns& coolDowns, const InventoryService& inventory,
              const levelplay::LevelAttempts& attempts, levelplay::PlayFlowEvents& flows);

    // Chance decides each time anew: ask once, when the place appears.
    bool MayOffer(const std::string& place);
    std::vector<std::function<bool(const std::string& place)>> Chances;  // further ones, which also have to come up
    std::string WhyNot(const std::string& place) const;  // none is offered there now; empty: chance decides
    std::string WhyNotAnywhere() const;                  // a line for each place
    bool HasPlace(const std::string& place) const;       // the player is far enough for films there
    const RewardedAdRewards* ConfigOf(const std::string& place) const;
    bool MayFollow(const std::string& place) const;  // another film, right after one
    // One of these comes of the film with this index in a row.
    std::vector<WeightedAdRewardData> Choices(const std::string& place, int film = 0) const;
    std::optional<ItemAmount> Draw(const std::string& place, int film = 0) const {
        return SelectOneRewardRandomly(Choices(place, film));
    }

private:
    int PercentAt(const std::string& place) const;  // by which a film is offered there now
    bool WasOfferedInAttempt(const std::string& place) const {
        return offeredInAttempt && offeredInAttempt->contains(place);
    }
    bool HappensToBeThere(const std::string& place) const;
    const PlacementTypeRewards* RewardsOf(const std::string& place) const;

    const RewardedVideoPresenter& films;
    const AdConfigurationProvider& rules;
    const RewardedVideoCoolDowns& coolDowns;
    const InventoryService& inventory;
    const levelplay::LevelAttempts& attempts;
    std::optional<std::set<std::string>> offeredInAttempt;  // none between two
    On created, begun, ended;
};

COMMAND("films", "Says for each place whether a film may be offered there now, and if not, why.") std::string ListFilms(
    FilmGifts& gifts);

}  // namespace features::ads
