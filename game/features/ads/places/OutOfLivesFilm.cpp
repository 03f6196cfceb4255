/*
 * Decides whether a film for a life can be offered, and plays it. Run grants the life inside the
 * callback of Watch and animates it afterwards; if the film was not watched, it sets the time that
 * CouldBeShown reads.
 */
#include "game/features/ads/places/OutOfLivesFilm.h"

#include "engine/base/Clock.h"
#include "game/features/ads/films/FilmGifts.h"
#include "game/foundation/Logging.h"

namespace features::ads {

constexpr auto cause = "test-OOL-ad";  // by which statistics know such a life

bool FreeLivesAdsFlow::CouldBeShown() {
    if (inventory.GetAmount(InventoryItem::Life) > 0) return false;
    if (films.MayOffer(Place) || engine::Clock::RealTime() < mayTryAgainUntil) return true;
    Log::Debug("ClientAds", "No film at {}: {}", Place, gifts.WhyNot(Place));
    return false;
}

Routine<bool> FreeLivesAdsFlow::Run() {
    RewardGiver::Granted life;
    const bool wasWatched = co_await films.Watch({Place, {{InventoryItem::Life, 1}}},
                                                 [&](auto& gifts) { life = rewards.Grant(gifts, cause); });
    if (!wasWatched) {
        // Until then CouldBeShown says yes even where MayOffer says no: turned off at second 100
        // with a wait of 30, the offer stays until 130.
        mayTryAgainUntil = engine::Clock::RealTime() + Films::secondsUntilNext;
        co_return false;
    }
    constexpr Vec3 heart{0, 70, 0};  // of the view, which closes then
    co_await life->Animate([heart](auto&) { return heart; });
    co_return true;
}

}  // namespace features::ads
