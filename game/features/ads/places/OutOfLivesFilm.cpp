#include "game/features/ads/places/OutOfLivesFilm.h"

#include "engine/base/Clock.h"

namespace features::ads {

constexpr auto cause = "test-OOL-ad";  // by which statistics know such a life

bool FreeLivesAdsFlow::CouldBeShown() {
    return inventory.GetAmount(InventoryItem::Life) == 0 &&
           (films.MayOffer(Place) || engine::Clock::RealTime() < mayTryAgainUntil);
}

Routine<bool> FreeLivesAdsFlow::Run() {
    RewardGiver::Granted life;
    const bool wasWatched = co_await films.Watch({Place, {{InventoryItem::Life, 1}}},
                                                 [&](auto& gifts) { life = rewards.Grant(gifts, cause); });
    if (!wasWatched) {
        mayTryAgainUntil = engine::Clock::RealTime() + Films::secondsUntilNext;
        co_return false;
    }
    co_await rewards.Show(std::move(life), QuickRewardData{});  // its counter has it then
    co_await Wait{1.2f};                                        // until it has faded
    co_return true;
}

}  // namespace features::ads
