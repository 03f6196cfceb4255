#pragma once

// The advertising network of this phone: fetches films and interstitials ahead, and shows the one that pays best.
//
//     network.Request(AdFormat::Interstitial);
//     if (network.IsReady(AdFormat::Interstitial)) co_await network.Show(AdFormat::Interstitial, "MainMap");
//
// It starts once there is a place in the game where this player may see something of it. While an advertisement covers the
// game nothing else is heard, and the player's own switches stay as they are.

#include "engine/base/Collections.h"
#include "game/analytics/Events.h"
#include "game/features/account/consent/PersonalizedAds.h"
#include "game/features/ads/network/AdUnits.h"
#include "game/features/ads/rules/AdConfiguration.h"

namespace features::ads {

struct InterstitialBooking {
    DESCRIPTION("Ad Unit that will be used")
    KEY("adUnit") TITLE("Ad Unit") std::string AdUnit;
    // With one network, as today, priorities change nothing.
    DESCRIPTION(
        "Priority decides which interstitial provider will try to show videos first. A higher value means more "
        "priority.")
    KEY("priority") TITLE("Priority") int Priority = 0;
};
struct FilmBooking {
    DESCRIPTION("Rewarded Video placement to which this configuration will apply")
    KEY("context") TITLE("Context") SCHEMAENUM("AdGroupContext") std::string Context;
    DESCRIPTION("Ad Unit that will be used")
    KEY("adUnit") TITLE("Ad Unit") std::string AdUnit;
};
struct FilmBookings {  // nothing reads them yet: AdUnitsConfig names the units
    DESCRIPTION("Ad Unit configuration for each placement")
    KEY("adUnitConfig") REQUIRED TITLE("Ad Units") std::vector<FilmBooking> AdUnits;
    DESCRIPTION(
        "Priority decides which rewarded video provider will try to show videos first. A higher value means more "
        "priority.")
    KEY("priority") TITLE("Priority") int Priority = 0;
};
struct CONFIG("RavelleConfig") RavelleConfig {
    TITLE("Initialize SDK Automatically on boot")
    DESCRIPTION(
        "When disabled, the game will initialize the SDK only if there are ads placements configured in AdConfig.")
    KEY("initializeSDKAutomatically") PROPOSED(true) bool InitializeSDKAutomatically = false;
    DESCRIPTION("Under which name the network books them")
    KEY("interstitialConfig") TITLE("Interstitials Config") InterstitialBooking Interstitials;
    KEY("rewardedVideoConfig") TITLE("Rewarded Videos Config") FilmBookings Films;
};

struct BlacklistedDeviceModels {
    KEY("enabled") bool Enabled = false;
    KEY("models") std::vector<std::string> Models;
    bool Has(const std::string& model) const { return Enabled && Contains(Models, model); }
};
struct RewardedVideoSettings {
    KEY("blacklistedDeviceModels") BlacklistedDeviceModels BlacklistedDeviceModels;  // there the network does not run
    KEY("maxUnlimitedItemsRestoreSeconds") int MaxUnlimitedItemsRestoreSeconds = 0;
    DESCRIPTION("Seconds after a watched film until all lessons about films come again. Nothing reads it yet.")
    KEY("tutorialsResetTimer") int TutorialsResetTimer = 0;
};
struct CONFIG("RewardedAdConfig") RewardedAdConfig {
    KEY("rewardedVideo") RewardedVideoSettings RewardedVideo;
};

// An interstitial in place of a film, where it pays more and "AdUnitsConfig" is enabled. Whoever sees it to its end gets all
// that he was promised.
struct CONFIG("InterstitialsSwapConfig") InterstitialsSwapConfig {
    DESCRIPTION("Is INT<>RV swap enabled?")
    KEY("SwapEnabled") TITLE("Interstitial Swap Enabled") bool SwapEnabled = false;
    DESCRIPTION(
        "Percentage-based margin applied when comparing interstitial and rewarded video revenue. Interstitial revenue "
        "must exceed rewarded video revenue by this margin to be selected.Value should be between -100 and 100.")
    KEY("SafetyMargin") TITLE("Safety Margin") int SafetyMargin = 0;
    bool IsBetter(double interstitial, double film) const {
        return SwapEnabled && interstitial >= (1 + std::clamp(SafetyMargin, -100, 100) / 100.0) * film;
    }
};

// Logged when a sequential list of ad units has been requested.
struct EVENT("sequentialAdUnitsRequested") SequentialAdUnitsRequestedEvent {
    std::string AdType;   // The type of ad being requested.
    std::string GroupId;  // The group identifier for this set of sequential ad units.
};

constexpr auto mediationName = "Ravelle";  // in reports: who has asked all the networks

enum class AdEvent {
    Requested,
    Loaded,
    LoadError,
    Opened,
    OpenError,
    Clicked,
    Rewarded,
    Closed,
    GivenUp,  // its end was never told, and the game has gone on
    ImpressionRevenue
};

class AdNetwork {
public:
    struct Services {
        ConfigurationService& configuration;
        AdConfigurationProvider& rules;
        composition::ApplicationLifeCycleEvents& life;
        platform::UserMessagingPlatform& platform;
        consent::PersonalizedAdsForm& form;
        persistence::TimeTracker& timers;
        analytics::IAnalytics& analytics;
    };
    explicit AdNetwork(Services services);

    Event<AdEvent, const AdInfo&> Happened;
    Event<bool> Started;      // or could not
    Event<bool> SwapDecided;  // whether an interstitial comes in place of a film
    bool hasBanner = false;   // on screen, as who shows it says

    // Whoever else has a say in it adds a condition; one may come there only if all hold.
    std::vector<std::function<bool(AdFormat format, const std::string& place)>> Conditions;
    bool IsAllowed(AdFormat format, const std::string& place) const {
        return std::ranges::all_of(Conditions, [&](auto& holds) { return holds(format, place); });
    }

    void Refresh();  // asks for a film if one may be offered anywhere, and starts if that is new
    void Request(AdFormat format);
    AdWaterfall* Of(AdFormat format) const;  // its units; none before the start, and for banners
    bool IsReady(AdFormat format) const { return Best(format) != nullptr; }
    bool IsLoading(AdFormat format) const { return Of(format) && Of(format)->IsLoading(); }
    bool IsShowing() const { return isShowing; }
    std::string CreativeOf(AdFormat format) const { return Best(format) ? Best(format)->Creative() : ""; }
    void TrackOpportunity(AdFormat format, const std::string& place) const;  // there could have been one
    const std::optional<AdInfo>& Latest(AdFormat format) const { return latest[static_cast<size_t>(format)]; }  // shown
    void Start();  // does nothing if it runs
    // Until the game has the screen again. True: it was seen to its end. `earned` is called then, while it still covers the game.
    Routine<bool> Show(AdFormat format, std::string place, std::function<void()> earned = {});

private:
    void Build();
    void BeginDay();
    void EndPause(const std::string& timer);
    void TellConsent() const;
    void StartQuality(const std::string& device);
    void Hear(const std::string& what, const Json& about);
    AdUnit* Best(AdFormat format) const { return Of(format) ? Of(format)->Best() : nullptr; }
    AdUnit* Choose(AdFormat format);

    const Services services;
    const ConfigGetter<AdUnitsConfig> unitsConfig;
    const ConfigGetter<RavelleConfig> startConfig;
    const ConfigGetter<RewardedAdConfig> filmConfig;
    const ConfigGetter<InterstitialsSwapConfig> swapConfig;
    engine::Plugin& ads;
    std::unique_ptr<AdWaterfall> films, interstitials;  // once it has started
    std::array<std::optional<AdInfo>, 3> latest;        // by format
    bool isStarting = false, isShowing = false, isQualityStarted = false;
    bool hasManyUnits = false;  // as the settings said when it started
    std::vector<On> subscriptions;
};

struct AdNetworkSystem : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        AdConfigurationProvider& rules;
        composition::ApplicationLifeCycleEvents& life;
        platform::UserMessagingPlatform& platform;
        consent::PersonalizedAdsForm& form;
        persistence::TimeTracker& timers;
        analytics::IAnalytics& analytics;
    } needs;
    PROVIDES AdNetwork network{
        {needs.configuration, needs.rules, needs.life, needs.platform, needs.form, needs.timers, needs.analytics}};
};

}  // namespace features::ads
