/*
 * Connects films to the flow for free lives: CouldBeShown tells whether one can be offered, Run
 * plays it and returns whether it was watched. The services are held by reference and must outlive
 * the object.
 */
#pragma once

// Whoever has no life left gets one for a film.

#include "game/economy/Inventory.h"
#include "game/economy/LivesViews.h"
#include "game/feature/Films.h"
#include "game/feature/RewardGiver.h"

namespace features::ads {

class FilmGifts;

class FreeLivesAdsFlow final : public IFreeLivesFlow {
public:
    FreeLivesAdsFlow(Films& films, const FilmGifts& gifts, const InventoryService& inventory,
                     const RewardGiver& rewards)
        : films(films), gifts(gifts), inventory(inventory), rewards(rewards) {}
    static constexpr auto Place = "OutOfLives";

    std::string Id() override { return "FreeLivesAdsFlow"; }
    bool CouldBeShown() override;
    Routine<bool> Run() override;
    // The flag makes no difference: each call counts as an offer of one life, for which AdReports
    // opens a transaction.
    void LogLivesViewWithFreeLivesShown(bool) override { films.Offered.Raise({Place, {{InventoryItem::Life, 1}}}); }

private:
    Films& films;
    const FilmGifts& gifts;
    const InventoryService& inventory;
    const RewardGiver& rewards;
    double mayTryAgainUntil = 0;  // who has turned a film off
};

}  // namespace features::ads
