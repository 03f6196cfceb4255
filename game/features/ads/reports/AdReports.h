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
    std::string Location;                         // the place that offers a film, such as OutOfMoves
    std::string Rewards;                          // that it promises: a JSON list
    std::string TransactionId;                    // the same in all events about this film
    std::optional<std::string> AdProvider;        // who has one ready; none: nobody
    std::optional<std::string> UniqueIdentifier;  // the ID of the creative that is ready
    std::optional<std::string> AdsContext;        // why the player would watch it
};
// Logged when the ad button in a placement was clicked.
struct EVENT("adPlacementButtonClicked") AdPlacementButtonClicked {
    std::string AdFormat;  // always RewardedVideo
    std::string Location;  // the place that offers the film
};

// ---- What the network does. Whoever reads it knows the mediation by three names ----

// Logged when an ad is requested to be shown.
struct EVENT("adRequest") AdRequestEvent {
    std::string AdFormat;               // RewardedVideo, Interstitial or Banner
    std::string AdProvider;             // the mediation that is asked
    std::optional<std::string> AdUnit;  // the ID of the ad unit that is asked for
};
struct EVENT() AdUnitEvent {
    std::string AdFormat;                         // RewardedVideo, Interstitial or Banner
    std::string MediationName;                    // who has asked all the networks
    std::optional<std::string> UniqueIdentifier;  // the ID of the creative
    std::optional<std::string> InstanceId;        // of the network's own unit that had it
    std::optional<std::string> InstanceName;      // the name of that unit
    std::optional<std::string> Placement;         // under which it is booked
};
// Logged when an ad has finished loading successfully.
struct EVENT("adLoadSucceeded") AdLoadSucceededEvent : AdUnitEvent {
    std::string NetworkName;                 // the network that had it
    std::optional<double> Revenue;           // of one showing, in dollars
    std::optional<double> Ecpm;              // of a thousand, as the mediation says; 0: it doesn't say
    double LoadTimeMs = 0;                   // how long it took, in milliseconds
    std::optional<std::string> LifecycleId;  // the ID of this load
    std::optional<std::string> Instances;    // the networks' units that were asked for it
};
struct EVENT() AdFailureEvent {
    std::string AdFormat;                     // RewardedVideo or Interstitial
    std::string MediationName;                // who has asked all the networks
    std::optional<int> ErrorCode;             // the mediation's
    std::optional<std::string> ErrorMessage;  // what the mediation says
};
// Logged when an ad fails to load.
struct EVENT("adLoadFailed") AdLoadFailedEvent : AdFailureEvent {
    std::optional<int> MediatedNetworkErrorCode;             // that of the network that was asked
    std::optional<std::string> MediatedNetworkErrorMessage;  // what that network says
};
// Logged when an ad fails to display.
struct EVENT("adFailedToShow") AdFailedToShowEvent : AdFailureEvent {
    std::optional<std::string> NetworkName;       // the network that had it
    std::optional<std::string> UniqueIdentifier;  // the ID of the creative
};

struct EVENT() AdImpressionEvent : AdUnitEvent {
    std::optional<std::string> Location;       // where in the game it is shown
    std::optional<std::string> TransactionId;  // the same as when it was offered
    std::optional<double> Revenue;             // of one showing, in dollars
};
// Logged when an ad is shown to the user.
struct EVENT("adImpressionStarted") AdImpressionStartedEvent : AdImpressionEvent {
    std::optional<std::string> Rewards;           // that were promised: a JSON list
    std::optional<std::string> AdsContext;        // why the player would watch it
    std::optional<std::string> NetworkName;       // the network that had it
    std::optional<std::string> RevenuePrecision;  // how exact the revenue is
    std::optional<std::string> Country;           // where it is shown
};
// Logged when user clicks in the displayed ad.
struct EVENT("adClicked") AdClickedEvent : AdImpressionEvent {
    std::string NetworkName;  // the network that had it
};
// Logged when an ad finishes and control returns to the game.
struct EVENT("adImpressionCompleted") AdImpressionCompletedEvent {
    std::string AdFormat;                         // RewardedVideo, Interstitial or Banner
    std::optional<std::string> AdProvider;        // the mediation that it came from
    std::optional<std::string> Location;          // where in the game it was shown
    std::optional<std::string> NetworkName;       // the network that had it
    std::optional<std::string> AdUnitId;          // the ID of its ad unit
    std::optional<std::string> CreativeId;        // what was shown
    std::optional<std::string> UniqueIdentifier;  // the ID of the creative, as in the other events
    std::optional<std::string> TransactionId;     // the same as when it was offered
    std::optional<std::string> Rewards;           // that were promised: a JSON list
    std::optional<std::string> AdsContext;        // why the player would watch it
    std::optional<double> WatchDurationSeconds;   // from its start to its end
    std::optional<std::string> ForceCloseReason;  // there is one if it was not seen to its end
};
// Logged when an Ad was displayed succesfully from a mediation.
struct EVENT("adImpressionRevenue") AdImpressionRevenueEvent {
    double Revenue = 0;       // of this showing, in dollars
    double Ecpm = 0;          // of a thousand such showings, in dollars
    std::string AdUnitId;     // the ID of its ad unit
    std::string Mediation;    // who has asked all the networks
    std::string AdNetwork;    // the network that had it
    std::string NetworkName;  // the one behind that network, if there is one
    std::string CreativeID;   // what was shown
    std::string Placement;    // under which it is booked
    std::string Format;       // RewardedVideo, Interstitial or Banner
};

// ---- Which rules hold ----

// Logged when the active ad configuration changes. It can change when progressing in the game and changing a level
// bucket, or when the configuration the client has changed because of dashboard changes or targeting.
struct EVENT("activeAdConfigurationChanged") ActiveAdConfigurationChangedEvent {
    std::optional<std::string> ConfigName;                    // which configuration the player has
    std::optional<std::string> RewardedVideoLevelBucketName;  // the rule for films that counts now; none: no films
    std::optional<std::string> InterstitialLevelBucketName;   // the rule for interstitials; none: no interstitials
    std::optional<std::string> BannerLevelBucketName;         // the rule for banners; none: no banners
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
