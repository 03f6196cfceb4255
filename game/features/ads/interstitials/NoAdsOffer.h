#pragma once

// Whoever buys anything sees no more advertisements that he has not asked for. Right after one on the way to the map, an offer
// says so: a special offer whose analytics id has the word that InterstitialConfig names. It is not for players who have
// bought before.

#include "game/features/ads/interstitials/Interstitials.h"
#include "game/features/offers/special-offers/SpecialOffers.h"
#include "game/foundation/LocalStorage.h"
#include "game/foundation/Localization.h"

namespace features::ads {

struct NoAdsOffer : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        const persistence::UserSettings& settings;
        ILocalStorage& storage;
        InterstitialPresenter& interstitials;
        offers::SpecialOffers& offers;
        store::Store& store;
        Placements& placements;
        Day& day;
    } needs;
    const ConfigGetter<InterstitialConfig> config = needs.configuration.GetConfiguration<InterstitialConfig>();

    composition::Step condition{[this] {
        needs.offers.IsForPlayer = [this](const std::string& analyticsId) {
            return !needs.store.user->IsPayingUser || !IsMeant(analyticsId);
        };
        needs.offers.AlsoBrings = [this](const std::string& analyticsId) {
            return IsMeant(analyticsId) ? foundation::L::Get("No more ads will interrupt you!") : "";
        };
    }};
    NoBreakPopUp popUp{needs.placements, "NoAdsSpecialOffersPlacement", Turn::Offer,
                       [this](auto& views) { return Offer(views); }};

private:
    bool IsMeant(const std::string& analyticsId) const;
    std::unique_ptr<ILocalStorageString> ShownAt() const;  // to this player, in UTC
    bool IsInCooldown() const;
    Routine<> Offer(PlacementViewMediator& views);
};

}  // namespace features::ads
