#pragma once

// An advertisement that nobody has asked for: before the way back from a won level. A few a day
// at most, never soon after a film, and never for who has bought anything. The configuration may add a thank-you, and other
// moments.

#include "game/economy/RewardGrid.h"
#include "game/feature/Films.h"
#include "game/feature/RewardGiver.h"
#include "game/feature/newtoday/NewToday.h"
#include "game/features/ads/network/AdNetwork.h"
#include "game/features/shop/store/Store.h"
#include "game/foundation/FullScreenManager.h"
#include "game/levelplay/LevelResult.h"

namespace features::ads {

enum class FLAGS InterstitialPlacement {  // at any other number: none
    MainMapOnWin = 0,
    MainMapAlways = 1,
    GameBoardOnLose = 2,  // who is out of moves, and wants no more
    GameBoardOnLoseAndMainMapOnWin = 3,
    GameBoardOnLoseAndMainMapAlways = 4
};
struct NoAdsSpecialOfferConfig {
    KEY("noAdsSpecialOfferKeyword") std::string OfferKeyword;  // in its analytics id; none: nothing is offered
    KEY("noAdsSpecialOfferCooldown") int OfferCooldown = 0;    // seconds
};

struct JSONTYPE("SimpleInterstitialConfig") SimpleInterstitialConfig {
    virtual ~SimpleInterstitialConfig() = default;
    KEY("placement") InterstitialPlacement Placement = InterstitialPlacement::MainMapOnWin;
    KEY("gracePeriod") int GracePeriod = 60;  // seconds after a film
    KEY("maxUnlimitedItemsRestoreSeconds") int MaxUnlimitedItemsRestoreSeconds = 0;
    KEY("rewardAfterCompleting") std::optional<ItemAmount> RewardAfterCompleting;
    KEY("noAdsSpecialOfferConfig") NoAdsSpecialOfferConfig NoAdsSpecialOfferConfig;

    bool IsForMap(bool isWon) const;
    bool IsForBoard() const { return Placement >= InterstitialPlacement::GameBoardOnLose; }
};
struct CONFIG("InterstitialConfig") InterstitialConfig {
    KEY("interstitial") std::shared_ptr<SimpleInterstitialConfig> Interstitial;  // none: there are none
};

struct InterstitialProviderManagerData {
    KEY("LastInterstitialShown") DateTime LastInterstitialShown;
    KEY("TotalInterstitialsShown") int TotalInterstitialsShown = 0;
    KEY("InterstitialsShownToday") int InterstitialsShownToday = 0;  // on that day
};

struct InterstitialsCooldownData {
    KEY("timestamp") std::string Timestamp;  // of the latest film that he chose to watch
    KEY("isActive") bool IsActive = false;
};

struct EVENT("adConditionsMetToDisplay") AdConditionsMetToDisplayEvent : analytics::BasicEvent {
    std::string AdFormat = "Interstitial", Location;
};

// Says something, and has a thing to give.
class COMPONENT() MessageBoxViewWithRewardItem : public views::UIView {
public:
    FIELD() Handle<ui::UISprite> item;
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
        Films& films;
        levelplay::LevelResults& results;
        levelplay::PlayFlowEvents& flows;
        FullScreenManager& screens;
        const InventoryService& inventory;
        const RewardGiver& rewards;
        views::IViewPresentation& views;
        analytics::IAnalytics& analytics;
    };
    explicit InterstitialPresenter(Services services);

    Event<> Completed;
    bool InterstitialRequirementsAreMet() const;
    int ShownToday() const;

private:
    bool HasJustWatchedFilm() const;
    Routine<> ReturnToMap(ChangeInfo change);
    Routine<bool> GiveUp();  // on the board; false: that is not changed by it
    Routine<> Show(const char* place);
    Routine<> Thank();

    const Services services;
    const ConfigGetter<InterstitialConfig> config;
    const persistence::DeviceRecord<InterstitialProviderManagerData> history;
    const persistence::DeviceRecord<InterstitialsCooldownData> latestFilm;
    std::optional<levelplay::LevelEndState> justPlayed;  // since the player was at the map
    RewardGiver::Granted thanks;                         // his already, and not shown yet
    On decided, watched, returns, arrives, created, givesUp;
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
        Films& films;
        levelplay::LevelResults& results;
        levelplay::PlayFlowEvents& flows;
        FullScreenManager& screens;
        InventoryService& inventory;
        RewardGiver& rewards;
        views::IViewPresentation& views;
        analytics::IAnalytics& analytics;
    } needs;
    PROVIDES InterstitialPresenter presenter{{needs.configuration, needs.storage, needs.network, needs.rules, needs.day,
                                              needs.news, needs.store, needs.films, needs.results, needs.flows,
                                              needs.screens, needs.inventory, needs.rewards, needs.views,
                                              needs.analytics}};
};

}  // namespace features::ads
