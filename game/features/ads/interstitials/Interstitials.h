#pragma once

// An advertisement that nobody has asked for: before the way back from a won level. A few a day
// at most, never soon after a film, and never for who has bought anything. What it takes of unlimited lives and boosters, the
// player gets back.

#include "game/economy/TimedItems.h"
#include "game/feature/Films.h"
#include "game/feature/newtoday/NewToday.h"
#include "game/features/ads/network/AdNetwork.h"
#include "game/features/shop/store/Store.h"
#include "game/foundation/FullScreenManager.h"
#include "game/levelplay/LevelResult.h"

namespace features::ads {

enum class FLAGS InterstitialPlacement { MainMapOnWin = 0, MainMapAlways = 1 };  // at any other number: none

struct JSONTYPE("SimpleInterstitialConfig") SimpleInterstitialConfig {
    virtual ~SimpleInterstitialConfig() = default;
    KEY("placement") InterstitialPlacement Placement = InterstitialPlacement::MainMapOnWin;
    KEY("gracePeriod") int GracePeriod = 60;  // seconds after a film
    KEY("maxUnlimitedItemsRestoreSeconds") int MaxUnlimitedItemsRestoreSeconds = 0;
};
struct CONFIG("InterstitialConfig") InterstitialConfig {
    KEY("interstitial") std::shared_ptr<SimpleInterstitialConfig> Interstitial;  // none: there are none
};

struct InterstitialProviderManagerData {
    KEY("LastInterstitialShown") DateTime LastInterstitialShown;
    KEY("TotalInterstitialsShown") int TotalInterstitialsShown = 0;
    KEY("InterstitialsShownToday") int InterstitialsShownToday = 0;  // on that day
};

class InterstitialPresenter {
public:
    struct Services {
        ConfigurationService& configuration;
        ILocalStorage& storage;
        AdNetwork& network;
        const AdConfigurationProvider& rules;
        const Day& day;
        NewToday& news;
        const store::Store& store;
        economy::UnlimitedItemsService& unlimitedItems;
        Films& films;
        levelplay::LevelResults& results;
        FullScreenManager& screens;
    };
    explicit InterstitialPresenter(Services services);

    bool InterstitialRequirementsAreMet() const;
    int ShownToday() const;

private:
    Routine<> ReturnToMap(ChangeInfo change);
    Routine<> Show();

    const Services services;
    const ConfigGetter<InterstitialConfig> config;
    const persistence::DeviceRecord<InterstitialProviderManagerData> history;
    std::optional<levelplay::LevelEndState> justPlayed;  // since the player was at the map
    double latestFilm = -1e9;                            // by the clock
    On decided, watched, returns;
};

struct InterstitialsSystemComposer : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        ILocalStorage& storage;
        AdNetwork& network;
        AdConfigurationProvider& rules;
        Day& day;
        NewToday& news;
        store::Store& store;
        economy::UnlimitedItemsService& unlimitedItems;
        Films& films;
        levelplay::LevelResults& results;
        FullScreenManager& screens;
    } needs;
    PROVIDES InterstitialPresenter presenter{{needs.configuration, needs.storage, needs.network, needs.rules, needs.day,
                                              needs.news, needs.store, needs.unlimitedItems, needs.films, needs.results,
                                              needs.screens}};
};

}  // namespace features::ads
