#pragma once

// An advertisement that nobody has asked for: before the way back from a won level. A few a day at most, never soon after a
// film, never after the first level of who has been away for days, and never for who has bought anything. The
// configuration may add a thank-you, and other moments.

#include "game/economy/RewardGrid.h"
#include "game/feature/Films.h"
#include "game/feature/RewardGiver.h"
#include "game/feature/newtoday/NewToday.h"
#include "game/features/ads/network/AdNetwork.h"
#include "game/features/shop/store/Store.h"
#include "game/foundation/FullScreenManager.h"
#include "game/levelplay/LevelResult.h"
#include "game/levelplay/PlayFlow.h"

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

struct NonRequiredItemAmount {
    KEY("Type") SCHEMAENUM("InventoryItems") std::string ItemId;
    KEY("Amount") int Amount = 0;
    ItemAmount GetItemAmount() const { return {ItemId, Amount}; }
};

struct JSONTYPE("SimpleInterstitialConfig") SimpleInterstitialConfig {
    virtual ~SimpleInterstitialConfig() = default;
    DESCRIPTION("When showing the interstitial")
    KEY("placement") TITLE("Interstitial placement")
        InterstitialPlacement Placement = InterstitialPlacement::MainMapOnWin;
    DESCRIPTION("Timeout in seconds for interstitials when the user watched rewarded videos.")
    KEY("gracePeriod") TITLE("Grace Period") int GracePeriod = 0;
    KEY("maxUnlimitedItemsRestoreSeconds") int MaxUnlimitedItemsRestoreSeconds = 0;
    DESCRIPTION("Give this reward to the user after the interstitial has finished. Leave empty for no reward.")
    TITLE("Reward for watching")
    KEY("rewardAfterCompleting") std::optional<NonRequiredItemAmount> RewardAfterCompleting;
    KEY("noAdsSpecialOfferConfig") NoAdsSpecialOfferConfig NoAdsSpecialOfferConfig;

    bool IsForMap(bool isWon) const;
    bool IsForBoard() const {
        using enum InterstitialPlacement;
        return Placement >= GameBoardOnLose && Placement <= GameBoardOnLoseAndMainMapAlways;
    }
};
struct CONFIG("InterstitialConfig") InterstitialConfig {
    KEY("interstitial") std::shared_ptr<SimpleInterstitialConfig> Interstitial;  // none: there are none
};

struct InterstitialProviderManagerData {
    KEY("LastInterstitialShown") DateTime LastInterstitialShown;  // local
    KEY("LastShownUtc") DateTime LastShownUtc;
    KEY("TotalInterstitialsShown") int TotalInterstitialsShown = 0;
    KEY("InterstitialsShownToday") int InterstitialsShownToday = 0;                    // on that day
    KEY("ProgressionLastInterstitialShown") int ProgressionLastInterstitialShown = 0;  // his farthest level then
};
struct LatestLevel {
    KEY("utc") DateTime Utc;  // when it ended
};

struct InterstitialsCooldownData {
    KEY("timestamp") std::string Timestamp;  // UTC, of the latest film that he chose to watch
    KEY("isActive") bool IsActive = false;
};

// Logged when an ad can be shown.
struct EVENT("adConditionsMetToDisplay") AdConditionsMetToDisplayEvent {
    std::string AdFormat = "Interstitial";  // always
    std::string Location;                   // where it would come: MainMap or GameBoard
};

// Says something, and has a thing to give.
class COMPONENT() MessageBoxViewWithRewardItem : public views::UIView {
public:
    FIELD() Handle<ui::UISprite> item;
    FIELD() Handle<ui::UILabel> amount;
};

struct InterstitialPresenter : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        ILocalStorage& storage;
        AdNetwork& network;
        AdConfigurationProvider& rules;
        Day& day;
        NewToday& news;
        store::Store& store;
        Films& films;
        levelplay::MainLevelsManager& levels;
        levelplay::LevelResults& results;
        levelplay::PlayFlowEvents& flows;
        FullScreenManager& screens;
        InventoryService& inventory;
        RewardGiver& rewards;
        views::IViewPresentation& views;
        analytics::IAnalytics& analytics;
    } needs;
    const ConfigGetter<InterstitialConfig> config = needs.configuration.GetConfiguration<InterstitialConfig>();
    const persistence::DeviceRecord<InterstitialProviderManagerData> history{needs.storage, "Interstitial",
                                                                             "ProviderManagerData"};
    const persistence::DeviceRecord<InterstitialsCooldownData> latestFilm{needs.storage, "ClientAds",
                                                                          "InterstitialsGracePeriod"};
    composition::Step rest{[this] { ForgetFilm(); }};
    const persistence::DeviceRecord<LatestLevel> latestLevel{needs.storage, "Interstitial", "LatestLevel"};
    bool isBackAfterDays = false;                        // with the level that has just ended
    std::optional<levelplay::LevelEndState> justPlayed;  // since the player was at the map
    RewardGiver::Granted thanks;                         // his already, and not shown yet

    bool hasCoveredWayToMap = false;  // when he last came there
    bool InterstitialRequirementsAreMet() const;
    bool IsReady(const char* place) const;  // and may come now; else the log says why none does
    Routine<> Show(const char* place);      // the one that is ready
    int ShownToday() const;

    On decided{needs.results.LevelDecided, [this](const levelplay::LevelResult& level) { Prepare(level); }};
    On watched{needs.films.Watched, [this](auto&) { RememberFilm(); }};
    On returns{needs.screens.PreChange.Register([this](ChangeInfo change) { return ReturnToMap(std::move(change)); })};
    On arrives{needs.screens.PostChange.Register([this](ChangeInfo) { return Thank(); })};
    On begins, givesUp;
    On created{needs.flows.PlayFlowCreated, [this](levelplay::CorePlayFlow& flow) {
                   begins = On(flow.LevelSessionStarted, [this](auto&) { Fetch(); });
                   givesUp = flow.ContinueDismissedHook.Register([this](levelplay::LevelAttempt&) { return GiveUp(); });
               }};

private:
    void Prepare(const levelplay::LevelResult& level);
    bool HasBeenAway() const;   // before the level that he plays, for days
    bool IsConfigured() const;  // for how far he has come
    bool IsForPlayer() const;
    void Fetch() const;  // it takes its time
    void RememberFilm() const;
    bool HasJustWatchedFilm() const;
    void ForgetFilm() const;  // if its time is over
    Routine<> ReturnToMap(ChangeInfo change);
    Routine<bool> GiveUp();  // on the board; false: that is not changed by it
    Routine<> Thank();
};

}  // namespace features::ads
