#pragma once

// What is told about advertisements: where one was offered, chosen and seen, and what the network had and paid. All about one
// film, from the offer to its end, bears the same transaction id.

#include "game/feature/Films.h"
#include "game/features/ads/network/AdNetwork.h"
#include "game/levelplay/PlayFlow.h"
#include "game/reports/LevelReports.h"

namespace features::ads {

// ---- What the player does ----

// Logged when an ad placement is shown and the user can interact with it.
struct EVENT("adPlacementDisplayed") AdPlacementDisplayedEvent {
    std::string Location;
    std::string Rewards;  // a JSON list
    std::string TransactionId;
    std::optional<std::string> AdProvider;  // none: no film is ready
    std::optional<std::string> UniqueIdentifier, AdsContext;
};
// Logged when the ad button in a placement was clicked.
struct EVENT("adPlacementButtonClicked") AdPlacementButtonClicked {
    std::string AdFormat, Location;
};

// ---- What the network does. Who reads it knows the mediation by three names ----

// Logged when an ad is requested to be shown.
struct EVENT("adRequest") AdRequestEvent {
    std::string AdFormat, AdProvider;
    std::optional<std::string> AdUnit;
};
struct EVENT() AdUnitEvent {
    std::string AdFormat, MediationName;
    std::optional<std::string> UniqueIdentifier, InstanceId, InstanceName, Placement;
};
// Logged when an ad has finished loading successfully.
struct EVENT("adLoadSucceeded") AdLoadSucceededEvent : AdUnitEvent {
    std::string NetworkName;
    std::optional<double> Revenue, Ecpm;
    double LoadTimeMs = 0;
    std::optional<std::string> LifecycleId, Instances;
};
struct EVENT() AdFailureEvent {
    std::string AdFormat, MediationName;
    std::optional<int> ErrorCode;
    std::optional<std::string> ErrorMessage;
};
// Logged when an ad fails to load.
struct EVENT("adLoadFailed") AdLoadFailedEvent : AdFailureEvent {
    std::optional<int> MediatedNetworkErrorCode;  // of the one that was asked
    std::optional<std::string> MediatedNetworkErrorMessage;
};
// Logged when an ad fails to display.
struct EVENT("adFailedToShow") AdFailedToShowEvent : AdFailureEvent {
    std::optional<std::string> NetworkName, UniqueIdentifier;
};

struct EVENT() AdImpressionEvent : AdUnitEvent {
    std::optional<std::string> Location, TransactionId;
    std::optional<double> Revenue;
};
// Logged when an ad is shown to the user.
struct EVENT("adImpressionStarted") AdImpressionStartedEvent : AdImpressionEvent {
    std::optional<std::string> Rewards;     // that were promised
    std::optional<std::string> AdsContext;  // why he would watch it
    std::optional<std::string> NetworkName, RevenuePrecision, Country;
};
// Logged when user clicks in the displayed ad.
struct EVENT("adClicked") AdClickedEvent : AdImpressionEvent {
    std::string NetworkName;
};
// Logged when an ad finishes and control returns to the game.
struct EVENT("adImpressionCompleted") AdImpressionCompletedEvent {
    std::string AdFormat;
    std::optional<std::string> AdProvider, Location, NetworkName, AdUnitId, CreativeId, UniqueIdentifier;
    std::optional<std::string> TransactionId, Rewards, AdsContext;
    std::optional<double> WatchDurationSeconds;
    std::optional<std::string> ForceCloseReason;  // it was not seen to its end
};
// Logged when an Ad was displayed succesfully from a mediation.
struct EVENT("adImpressionRevenue") AdImpressionRevenueEvent {
    double Revenue = 0;  // in dollars
    double Ecpm = 0;     // the same for a thousand
    std::string AdUnitId, Mediation, AdNetwork, NetworkName, CreativeID, Placement, Format;
};

// ---- Which rules hold ----

// Logged when the active ad configuration changes. It can change when progressing in the game and changing a level
// bucket, or when the configuration the client has changed because of dashboard changes or targeting.
struct EVENT("activeAdConfigurationChanged") ActiveAdConfigurationChangedEvent {
    std::optional<std::string> ConfigName, RewardedVideoLevelBucketName, InterstitialLevelBucketName;
    std::optional<std::string> BannerLevelBucketName;
};

struct AdReports : composition::SystemComposer {
    struct Needs {
        Films& films;
        AdNetwork& network;
        AdConfigurationProvider& rules;
        ILocalStorage& storage;
        analytics::IAnalytics& analytics;
        levelplay::PlayFlowEvents& flows;
    } needs;
    int filmsBeforeLevel = 0;                           // since its start view came
    std::vector<economy::ItemAmount> giftsBeforeLevel;  // that they have brought
    bool isOfferedMoves = false;                        // for a film, when they last ran out
    struct Transaction {
        std::string id;
        std::optional<std::string> rewards;  // that were promised
        std::optional<std::string> context;  // why he would watch it
    };
    std::map<std::string, Transaction> transactions;  // by place
    double startedAt = 0;
    bool isSeen = false;     // to its end
    bool isGivenUp = false;  // the game has gone on without its end, which may still come

    On offered{needs.films.Offered, [this](const FilmOffer& film) { TellOffer(film); }};
    On chosen{
        needs.films.Chosen, [this](const FilmOffer& film) {
            needs.analytics.LogEvent(AdPlacementButtonClicked{.AdFormat = "RewardedVideo", .Location = film.Place});
        }};
    On happened{needs.network.Happened, [this](AdEvent event, const AdInfo& ad) { Tell(event, ad); }};
    On watched{needs.films.Watched, [this](const FilmOffer& film) {
                   if (film.Place != "LevelStart") return;
                   ++filmsBeforeLevel;
                   giftsBeforeLevel.insert(giftsBeforeLevel.end(), film.Gifts.begin(), film.Gifts.end());
               }};
    On begins;
    On created{needs.flows.PlayFlowCreated, [this](levelplay::CorePlayFlow& flow) {
                   begins = flow.StartViewInitializedHook.Register([this](auto&&...) {
                       filmsBeforeLevel = 0;
                       giftsBeforeLevel.clear();
                       isOfferedMoves = false;
                       return Routine<>();
                   });
               }};
    composition::Step levels{[this] {
        needs.analytics.RegisterDecorator<reports::MissionEndEvent>(
            [this](auto& event) { event.PreLevelAdsWatched = filmsBeforeLevel; });
        needs.analytics.RegisterDecorator<reports::LevelContinuedEvent>(
            [this](auto& event) { event.RewardedVideoDisplayed = isOfferedMoves; });
        // The last word about that offer, whatever he did.
        needs.analytics.RegisterDecorator<reports::LevelOutOfMovesEvent>(
            [this](auto& event) { event.RewardedVideoDisplayed = std::exchange(isOfferedMoves, false); });
    }};
    On changed{needs.rules.OnConfigurationChanged, [this] { TellRules(); }};

private:
    void TellOffer(const FilmOffer& film);
    void Tell(AdEvent event, const AdInfo& ad);
    void TellStart(const AdInfo& ad);
    void TellEnd(const AdInfo& ad);
    void TellRules() const;
    template <class E> E About(const AdInfo& ad) const;
};

}  // namespace features::ads
