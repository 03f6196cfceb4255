/*
 * Runs the mediation plugin: starts it when advertisements are needed, keeps a waterfall of units
 * for interstitials and one for films, and shows one advertisement at a time. What the plugin
 * tells arrives in Hear, which updates the unit concerned and raises Happened; Show listens to
 * that same event to learn how its advertisement ends. Both waterfalls are made in Build, after
 * the plugin has started, so a null films means throughout that there is nothing to request or
 * show yet.
 */
#include "game/features/ads/network/AdNetwork.h"

#include "engine/audio/Audio.h"
#include "engine/base/Durations.h"
#include "engine/device/Phone.h"
#include "game/analytics/Analytics.h"
#include "game/composition/LifeCycle.h"
#include "game/foundation/Constants.h"
#include "game/foundation/Logging.h"
#include "game/platform/Activity.h"
#include "game/platform/SystemInfo.h"

namespace features::ads {

using platform::SystemInfo;

static const Category category = "Ads Mediation", sdk = mediationName;
static constexpr auto dayTimer = "NoFillDailyReset";

AdNetwork::AdNetwork(Services services)
    : services(services),
      unitsConfig(services.configuration.GetConfiguration<AdUnitsConfig>()),
      startConfig(services.configuration.GetConfiguration<RavelleConfig>()),
      filmConfig(services.configuration.GetConfiguration<RewardedAdConfig>()),
      swapConfig(services.configuration.GetConfiguration<InterstitialsSwapConfig>()),
      ads(*engine::Plugin::Find("AdMediation")) {
    subscriptions.push_back(On(ads.Told, [this](auto& what, auto& about) { Hear(what, about); }));
    subscriptions.push_back(On(services.platform.Changed, [this] { TellConsent(); }));
    subscriptions.push_back(On(engine::Plugin::Find("AdQuality")->Told, [](auto& what, auto& about) {
        if (what == "success")
            Log::Info("AdQuality", "AdQuality SDK initialized successfully");
        else
            Log::Error("AdQuality", "AdQuality SDK initialization failed: {} - {}", about["kind"].Text(),
                       about["message"].Text());
    }));
    // Each of these may change whether advertisements are needed or can be had. A start that
    // failed for want of a connection is tried again when the player comes back to the game.
    for (auto* event : {&services.life.BootCompleted, &services.life.ApplicationWillEnterForeground,
                        &services.rules.OnConfigurationChanged})
        subscriptions.push_back(On(*event, [this] { Refresh(); }));
    subscriptions.push_back(
        On(services.timers.TimerExpired, [this](const persistence::Timer& timer) { EndPause(timer.GetIdentifier()); }));
}

// ---- Fetching ----

void AdNetwork::Refresh() {
    const bool isNeeded = services.rules.HasAnyAdPlacementActive();
    // Only films are fetched ahead here. Request comes back to Refresh while there are no
    // waterfalls, so the check of films also keeps the two from calling each other without end.
    if (films && isNeeded) Request(AdFormat::RewardedVideo);
    if (!films && (isNeeded || startConfig->InitializeSDKAutomatically)) Start();
}

void AdNetwork::Start() {
    if (films || isStarting) return;
    const bool isOnline = engine::Phone::Get().Reachability() != 0;
    // Left before isStarting is set, so that a later Refresh can try again once there is a
    // connection.
    if (!isOnline || filmConfig->RewardedVideo.BlacklistedDeviceModels.Has(SystemInfo::GetModel())) return;
    isStarting = true;
    // Told before the start, so that the network has the player's choice from its first request
    // on.
    TellConsent();
    const std::string device = SystemInfo::GetDeviceId();
    ads.Call("start", Constants::AD_MEDIATION_APP_KEY, device);
    StartQuality(device);
}

// Another service watches what is shown. It is started once, also where the network needs a second attempt.
void AdNetwork::StartQuality(const std::string& device) {
    const auto& key = Constants::AD_QUALITY_APP_KEY;
    if (key.empty())
        return Log::Warning("AdQuality", "AD_QUALITY_APP_KEY is empty: the ad-quality SDK will not be initialized");
    // Marked only after the key is known to be there.
    if (std::exchange(isQualityStarted, true)) return;
    const bool isTest = SystemInfo::GetEnvironment() == platform::Environment::Development;
    engine::Plugin::Find("AdQuality")->Call("initialize", key, device, isTest);
}

void AdNetwork::TrackOpportunity(AdFormat format, const std::string& place) const {
    const bool isFilm = format == AdFormat::RewardedVideo;
    Log::Debug(sdk, "Tracking {} ad opportunity for ad space {}", isFilm ? "rewarded video" : "interstitial", place);
    if (films) ads.Call("track", isFilm ? "rewarded" : "interstitial", place);
}

// Without it he sees any advertisement, not one that was chosen for him.
void AdNetwork::TellConsent() const {
    const auto allowed = services.platform.GetUserConsent();
    ads.Call("setConsent", allowed.MayUseData() && allowed.MayPersonalizeAds());
}

// Called once, on the first successful start. Without the configured lists each format gets a
// single unit that caches one advertisement.
void AdNetwork::Build() {
    const auto only = [](std::string unit) {  // that of this build
        if (unit.empty()) unit = "garden";
        return AdUnitsFormatConfigData{.MaxCachedAds = 1, .AdUnits = {{.Name = unit, .ID = unit}}};
    };
    PlatformAdUnits units{only(Constants::INTERSTITIAL_ADUNIT), only(Constants::REWARDED_VIDEO_ADUNIT)};
    hasManyUnits = unitsConfig->Enabled;
    if (hasManyUnits) units = unitsConfig->AndroidAdUnits;
    const auto make = [&](AdFormat format, const AdUnitsFormatConfigData& config) {
        if (hasManyUnits) WarnOfGaps(format, config);
        auto made = std::make_unique<AdWaterfall>(ads, services.timers, format, config);
        // The format is captured by value, because the subscription outlives this call.
        subscriptions.push_back(On(made->Requested, [this, format](const AdUnit& unit) {
            Happened.Raise(AdEvent::Requested, {.Format = format, .AdUnitIdentifier = unit.config.ID});
        }));
        return made;
    };
    interstitials = make(AdFormat::Interstitial, units.InterstitialAdUnits);
    films = make(AdFormat::RewardedVideo, units.RewardedVideoAdUnits);
    // Comes after both waterfalls are made, since BeginDay resets them both. A day timer still
    // running from an earlier start is left alone.
    if (const auto day = services.timers.GetTimer(dayTimer); !day || day->HasExpired()) BeginDay();
    if (!hasManyUnits) return;
    Log::Debug(category, "[Sequential init] interstitials={}, rewarded={}", interstitials->Count(), films->Count());
    Log::Debug(category, "Multiple ad units initialized.");
}

// In UTC, for all players: who had nothing yesterday may have something today.
void AdNetwork::BeginDay() {
    for (auto* waterfall : {interstitials.get(), films.get()}) waterfall->ResetNoFillCounts();
    Log::Debug(category, "[AdUnit:*] daily reset → all counts cleared");
    // What is left until midnight: at 18:00 a quarter of a day, and at midnight itself a whole
    // day, never zero.
    services.timers.AddTimer(dayTimer, static_cast<int>(oneDay - persistence::GetNow() % oneDay));
}

void AdNetwork::EndPause(const std::string& timer) {
    // Timers of the whole game end up here, also before the network has started.
    if (!films) return;
    if (timer == dayTimer) BeginDay();
    interstitials->EndPause(timer);
    // The films' own EndPause stands first in the condition, as it would be skipped on a new day
    // if the order were turned round. Interstitials are not requested here, even if a pause of
    // theirs has ended.
    if (films->EndPause(timer) || timer == dayTimer) Request(AdFormat::RewardedVideo);
}

AdWaterfall* AdNetwork::Of(AdFormat format) const {
    // Null for a banner, and for all formats before Build.
    return format == AdFormat::RewardedVideo  ? films.get()
           : format == AdFormat::Interstitial ? interstitials.get()
                                              : nullptr;
}

void AdNetwork::Request(AdFormat format) {
    // Before the start this may bring the start about, but the request itself is not remembered:
    // after it, Hear asks for a film only.
    if (!Of(format)) return Refresh();
    if (hasManyUnits) {
        const std::string type = format == AdFormat::RewardedVideo ? "RewardedVideo" : "Interstitial";
        services.analytics.LogEvent(SequentialAdUnitsRequestedEvent{.AdType = type, .GroupId = type + "_Android"});
    }
    Of(format)->Request();
}

static AdInfo Read(const Json& about) {
    const std::string format = about["format"].Text();
    // Any other word counts as an interstitial.
    AdInfo ad{.Format = format == "rewarded" ? AdFormat::RewardedVideo
                        : format == "banner" ? AdFormat::Banner
                                             : AdFormat::Interstitial,
              .AdUnitIdentifier = about["id"].Text(),
              .Placement = about["space"].Text(),
              .NetworkName = about["network"].Text(),
              .SubNetworkName = about["subNetwork"].Text(),
              .CreativeId = about["creative"].Text(),
              .Revenue = about["revenue"].Number(),
              .LoadTimeMs = about["loadTime"].Number(),
              .Ecpm = about["ecpm"].Number(),
              .LifecycleId = about["lifecycle"].Text(),
              .Instances = about["instances"].Text(),
              .InstanceId = about["instance"].Text(),
              .InstanceName = about["instanceName"].Text(),
              .RevenuePrecision = about["precision"].Text(),
              .Country = about["country"].Text(),
              .ErrorCode = static_cast<int>(about["code"].Int()),
              .ErrorMessage = about["message"].Text(),
              .NetworkErrorMessage = about["networkMessage"].Text()};
    // A code of 0 can then be told from no code at all.
    if (const Json& code = about["networkCode"]; !code.IsNull()) ad.NetworkErrorCode = static_cast<int>(code.Int());
    return ad;
}

void AdNetwork::Hear(const std::string& what, const Json& about) {
    if (what == "started") {
        // Cleared after a failure too, or Start would refuse each further attempt.
        isStarting = false;
        // Listeners are told before the waterfalls are built, so on the first start they can't
        // have an advertisement shown from here yet.
        Started.Raise(about.Bool());
        if (const Json& code = about["code"]; !about.Bool())
            return Log::Warning(sdk, "Initialized failed: {}: {}", code.IsNull() ? "" : code.Write(),
                                about["message"].Text());
        Log::Debug(sdk, "Initialized: True");
        // A second success must not build again: that would replace the waterfalls and what they
        // have loaded.
        if (films) return;
        Build();
        return Request(AdFormat::RewardedVideo);
    }
    static const std::map<std::string_view, AdEvent> events{
        {"loaded", AdEvent::Loaded},    {"loadFailed", AdEvent::LoadError},
        {"showed", AdEvent::Opened},    {"failedToShow", AdEvent::OpenError},
        {"clicked", AdEvent::Clicked},  {"earnedReward", AdEvent::Rewarded},
        {"dismissed", AdEvent::Closed}, {"impression", AdEvent::ImpressionRevenue}};
    const auto event = events.find(what);
    if (event == events.end()) return;
    AdInfo ad = Read(about);
    // A loaded advertisement is handed to its unit, a failure only to a unit that waits for one.
    // For all other events the unit completes what the plugin told, before anybody hears of it.
    // Happened is raised even if no unit is found, as for banners.
    if (AdUnit* unit = Of(ad.Format) ? Of(ad.Format)->Find(ad.AdUnitIdentifier) : nullptr) {
        if (event->second == AdEvent::Loaded)
            unit->NotifyLoadSucceeded(ad);
        else if (event->second != AdEvent::LoadError)
            ad = unit->Complete(ad);
        else if (unit->IsAwaited())
            unit->NotifyLoadFailed();
    }
    if (event->second == AdEvent::Closed) latest[static_cast<size_t>(ad.Format)] = ad;
    Happened.Raise(event->second, ad);
}

// ---- Showing ----

AdUnit* AdNetwork::Choose(AdFormat format) {
    AdUnit* film = Best(format);
    // An interstitial can stand in for a film, never the other way round, and only where there is
    // a film to compare it with.
    if (!film || format != AdFormat::RewardedVideo || !swapConfig->SwapEnabled) return film;
    AdUnit* other = hasManyUnits ? Best(AdFormat::Interstitial) : nullptr;
    if (!other) {
        Log::Debug(category, "Interstitial Swap: No interstitial loaded to compare. Not swapping.");
        return film;
    }
    const bool isBetter = swapConfig->IsBetter(other->Revenue(), film->Revenue());
    if (isBetter)
        Log::Debug(category, "Interstitial Swap: Replacing rewarded video with interstitial: {}", other->config.ID);
    else
        Log::Debug(category, "Interstitial Swap: Not replacing rewarded video.");
    // Raised only after a real comparison, with either result.
    SwapDecided.Raise(isBetter);
    return isBetter ? other : film;
}

// A film counts once the network says that its reward is earned: who closes it before that has not seen it.
//
// If its end is never told, the game goes on all the same: after some minutes in which the player has seen the screen, or soon
// after a link has brought him back past what was shown. Else he may leave as often and as long as he likes.
Routine<bool> AdNetwork::Show(AdFormat format, std::string place, std::function<void()> earned) {
    constexpr double longest = 180, afterLink = 2;  // seconds
    AdUnit* unit = Choose(format);
    if (!unit || isShowing) co_return false;
    isShowing = true;
    platform::ActivityManager::PushIgnoreNextOnResumeEventIfNoNewIntent();
    // Runs however the coroutine ends, so the push above always gets its pop. Until then, also
    // while the form at the end is open, another Show returns false.
    OnExit ended([this] {
        isShowing = false;
        platform::ActivityManager::PopIgnoreNextOnResumeEventIfNoNewIntent();
    });
    const engine::Silence silence;
    // Tells what was asked for, not what was chosen: it stays true when an interstitial replaces
    // the film.
    const bool isFilm = format == AdFormat::RewardedVideo;
    const char* what = isFilm ? "rewarded video" : "interstitial";
    const std::string provider = fmt::format("provider {} ({}, {})", mediationName, unit->config.ID, place);
    bool isEarned = false, isOpen = false, isOver = false;
    On heard{Happened, [&](AdEvent event, const AdInfo& ad) {
                 // Other units go on loading meanwhile, and their events must not end this one.
                 if (ad.AdUnitIdentifier != unit->config.ID) return;
                 if (event == AdEvent::Opened) Log::Info("Ads", "Started {} for {}.", what, provider);
                 isOpen |= event == AdEvent::Opened;
                 // An interstitial earns no reward event, so it counts when it closes after having
                 // opened. That also pays out for one that replaced a film.
                 const bool isSeen = event == AdEvent::Rewarded ||
                                     (event == AdEvent::Closed && isOpen && ad.Format == AdFormat::Interstitial);
                 // The reward is given at most once, and at the moment of the event, before Show
                 // returns.
                 if (isSeen && !std::exchange(isEarned, true) && earned) earned();
                 isOver |= event == AdEvent::Closed || event == AdEvent::OpenError;
             }};
    double left = longest;
    // A link can only shorten the wait: with 100 seconds left it becomes 2, with 1 left it stays
    // 1.
    On linked{platform::ActivityManager::onNewIntentEvent, [&] { left = std::min(left, afterLink); }};
    Log::Info("Ads", "Showing {} for {}.", what, provider);
    const std::string& booked = startConfig->Interstitials.AdUnit;
    // Changed after provider was put together, so the log keeps the place that was asked for.
    if (!isFilm) place = booked.empty() ? "DefaultInterstitial" : booked;
    unit->Show(place);
    // A frame takes off one second at most. If the game comes back after ten minutes with one
    // frame of 600 seconds, 179 of the 180 are still left.
    for (; !isOver && left > 0; left -= std::min(engine::Clock::UnscaledFrameTime(), 1.f)) co_await Frame{};
    // The plugin told no end, so one is raised for all who wait for it: given up if it had opened,
    // else a failure to open.
    if (!isOver) Happened.Raise(isOpen ? AdEvent::GivenUp : AdEvent::OpenError, unit->Complete({.Placement = place}));
    const char* seen = !isFilm ? "" : isEarned ? " with completed:True" : " with completed:False";
    if (isOpen)
        Log::Info("Ads", "Completed {}{} for {}.", what, seen, provider);
    else
        Log::Warning("Ads", "Could not show {} for {}.", what, provider);
    // Fetches the next one of the format that was asked for.
    Request(format);
    co_await services.form.AskIfDue();  // before what he has earned flies to its counter
    co_return isEarned;
}

}  // namespace features::ads
