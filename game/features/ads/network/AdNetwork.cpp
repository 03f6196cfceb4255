#include "game/features/ads/network/AdNetwork.h"

#include "engine/audio/Audio.h"
#include "engine/device/Phone.h"
#include "game/analytics/Analytics.h"
#include "game/foundation/Constants.h"
#include "game/platform/Activity.h"
#include "game/platform/SystemInfo.h"

namespace features::ads {

using platform::SystemInfo;

AdNetwork::AdNetwork(Services services)
    : services(services),
      unitsConfig(services.configuration.GetConfiguration<AdUnitsConfig>()),
      startConfig(services.configuration.GetConfiguration<RavelleConfig>()),
      filmConfig(services.configuration.GetConfiguration<RewardedAdConfig>()),
      swapConfig(services.configuration.GetConfiguration<InterstitialsSwapConfig>()),
      ads(*engine::Plugin::Find("AdMediation")) {
    subscriptions.push_back(On(ads.Told, [this](auto& what, auto& about) { Hear(what, about); }));
    subscriptions.push_back(On(services.platform.Changed, [this] { TellConsent(); }));
    for (auto* event : {&services.life.BootCompleted, &services.life.ApplicationWillEnterForeground,
                        &services.rules.OnConfigurationChanged})
        subscriptions.push_back(On(*event, [this] { Refresh(); }));
}

// ---- Fetching ----

void AdNetwork::Refresh() {
    if (films)
        Request(AdFormat::RewardedVideo);
    else if (startConfig->InitializeSDKAutomatically || services.rules.HasAnyAdPlacementActive())
        Start();
}

void AdNetwork::Start() {
    if (films || isStarting) return;
    const bool isOnline = engine::Phone::Get().Reachability() != 0;
    if (!isOnline || filmConfig->RewardedVideo.BlacklistedDeviceModels.Has(SystemInfo::GetModel())) return;
    isStarting = true;
    TellConsent();
    const std::string device = SystemInfo::GetDeviceId();
    ads.Call("start", Constants::AD_MEDIATION_APP_KEY, device);
    if (const auto& key = Constants::AD_QUALITY_APP_KEY; !key.empty())
        engine::Plugin::Find("AdQuality")->Call("initialize", key, device);
}

// Without it he sees any advertisement, not one that was chosen for him.
void AdNetwork::TellConsent() const {
    const auto allowed = services.platform.GetUserConsent();
    ads.Call("setConsent", allowed.MayUseData() && allowed.MayPersonalizeAds());
}

void AdNetwork::Build() {
    const auto only = [](std::string unit) {  // that of this build
        if (unit.empty()) unit = "garden";
        return AdUnitsFormatConfigData{.AdUnits = {{.Name = unit, .ID = unit}}};
    };
    PlatformAdUnits units{only(Constants::INTERSTITIAL_ADUNIT), only(Constants::REWARDED_VIDEO_ADUNIT)};
    if (unitsConfig->Enabled) units = unitsConfig->AndroidAdUnits;
    const auto make = [&](AdFormat format, const AdUnitsFormatConfigData& config) {
        auto made = std::make_unique<AdWaterfall>(ads, services.timers, services.day, format, config);
        subscriptions.push_back(On(made->Requested, [this, format](const AdUnit& unit) {
            Happened.Raise(AdEvent::Requested, {.Format = format, .AdUnitIdentifier = unit.config.ID});
        }));
        return made;
    };
    films = make(AdFormat::RewardedVideo, units.RewardedVideoAdUnits);
    interstitials = make(AdFormat::Interstitial, units.InterstitialAdUnits);
}

AdWaterfall* AdNetwork::Of(AdFormat format) const {
    return format == AdFormat::RewardedVideo ? films.get() : interstitials.get();
}

void AdNetwork::Request(AdFormat format) {
    if (!Of(format)) return Refresh();
    if (unitsConfig->Enabled) {
        const std::string type = format == AdFormat::RewardedVideo ? "RewardedVideo" : "Interstitial";
        services.analytics.LogEvent(SequentialAdUnitsRequestedEvent{.AdType = type, .GroupId = type + "_Android"});
    }
    Of(format)->Request();
}

void AdNetwork::Hear(const std::string& what, const Json& about) {
    if (what == "started") {
        isStarting = false;
        if (!about.Bool() || films) return;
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
    const AdInfo ad{.Format = about["format"].Text() == "rewarded" ? AdFormat::RewardedVideo : AdFormat::Interstitial,
                    .AdUnitIdentifier = about["id"].Text(),
                    .Placement = about["space"].Text(),
                    .NetworkName = about["network"].Text(),
                    .CreativeId = about["creative"].Text(),
                    .Revenue = about["revenue"].Number(),
                    .LoadTimeMs = about["loadTime"].Number(),
                    .ErrorCode = static_cast<int>(about["code"].Int()),
                    .ErrorMessage = about["message"].Text()};
    if (AdUnit* unit = Of(ad.Format) ? Of(ad.Format)->Find(ad.AdUnitIdentifier) : nullptr) {
        if (event->second == AdEvent::Loaded) unit->NotifyLoadSucceeded(ad);
        if (event->second == AdEvent::LoadError) unit->NotifyLoadFailed();
    }
    if (event->second == AdEvent::Closed) latest[static_cast<size_t>(ad.Format)] = ad;
    Happened.Raise(event->second, ad);
}

// ---- Showing ----

AdUnit* AdNetwork::Choose(AdFormat format) const {
    AdUnit* film = Best(format);
    AdUnit* other = format == AdFormat::RewardedVideo ? Best(AdFormat::Interstitial) : nullptr;
    return film && other && swapConfig->IsBetter(other->Revenue(), film->Revenue()) ? other : film;
}

Routine<bool> AdNetwork::Show(AdFormat format, std::string place, std::function<void()> earned) {
    constexpr double longest = 180;  // seconds: if its end is never told, the game goes on all the same
    AdUnit* unit = Choose(format);
    if (!unit || isShowing) co_return false;
    isShowing = true;
    platform::ActivityManager::PushIgnoreNextOnResumeEventIfNoNewIntent();
    OnExit ended([this] {
        isShowing = false;
        platform::ActivityManager::PopIgnoreNextOnResumeEventIfNoNewIntent();
    });
    const engine::Silence silence;
    bool isEarned = false, isOpen = false, isOver = false;
    On heard{Happened, [&](AdEvent event, const AdInfo& ad) {
                 if (ad.AdUnitIdentifier != unit->config.ID) return;
                 isOpen |= event == AdEvent::Opened;
                 const bool isSeen = event == AdEvent::Rewarded ||
                                     (event == AdEvent::Closed && isOpen && ad.Format == AdFormat::Interstitial);
                 if (isSeen && !std::exchange(isEarned, true) && earned) earned();
                 isOver |= event == AdEvent::Closed || event == AdEvent::OpenError;
             }};
    On left{services.life.ApplicationWillEnterForeground, [&] { isOver = true; }};  // by a link, past what is shown
    unit->Show(place);
    const double start = engine::Clock::RealTime();
    while (!isOver && engine::Clock::RealTime() < start + longest) co_await Frame{};
    Request(format);
    if (asking.IsTerminated()) asking.Start(services.form.AskIfDue());
    co_return isEarned;
}

}  // namespace features::ads
