/*
 * Opens a matching special offer by itself after an interstitial on the way to the map, unless
 * this player was shown one too recently. Offer takes the first shown offer that IsMeant accepts,
 * and ShownAt keeps the moment for IsInCooldown.
 */
#include "game/features/ads/interstitials/NoAdsOffer.h"

#include "game/persistence/PlayersRecord.h"

namespace features::ads {

constexpr auto timeFormat = "MM/dd/yyyy HH:mm:ss";

bool NoAdsOffer::IsMeant(const std::string& analyticsId) const {
    const auto* interstitial = config->Interstitial.get();
    const std::string word = interstitial ? interstitial->NoAdsSpecialOfferConfig.OfferKeyword : "";
    // Each string contains the empty one, so without the first check a missing word would match
    // all offers.
    return !word.empty() && analyticsId.contains(word);
}

std::unique_ptr<ILocalStorageString> NoAdsOffer::ShownAt() const {
    return needs.storage.Signed("Ads", "NoAdsOfferPromptCooldown" + PlayerHere(needs.settings));
}

bool NoAdsOffer::IsInCooldown() const {
    const auto shown = DateTime::Parse(ShownAt()->Load(), timeFormat);
    // A time that can't be parsed means no cooldown. The configuration is read without a null
    // check here: Offer comes only after IsMeant, which is false without it.
    return shown && needs.day.SecondsSince(*shown) < config->Interstitial->NoAdsSpecialOfferConfig.OfferCooldown;
}

Routine<> NoAdsOffer::Offer(PlacementViewMediator& views) {
    // The flag is used up even if no offer follows.
    if (!std::exchange(needs.interstitials.hasCoveredWayToMap, false)) co_return;
    for (auto& id : needs.offers.Shown()) {
        if (!IsMeant(needs.offers.AnalyticsIdOf(id))) continue;
        if (IsInCooldown()) co_return;
        ShownAt()->Save(needs.day.Utc().Format(timeFormat));
        co_return co_await needs.offers.Open(id, views, "Automatic");
    }
}

}  // namespace features::ads
