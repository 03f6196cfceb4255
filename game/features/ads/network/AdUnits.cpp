#include "game/features/ads/network/AdUnits.h"

namespace features::ads {

// As the network's own calls name them.
static const char* NameOf(AdFormat format) { return format == AdFormat::RewardedVideo ? "rewarded" : "interstitial"; }

bool AdUnit::IsReady() const { return ads.Call<bool>("isReady", NameOf(format), config.ID); }

bool AdUnit::IsAllowedToRequest() const {
    if (IsReady() || IsLoading() || timers.HasTimer(TimerName())) return false;
    const bool isUsedUp = std::ssize(config.FailedToLoadDelays) < noFillCount;
    return !isUsedUp || config.FailedToLoadDelays.empty() || countedOn != day.Today();
}

void AdUnit::Request() {
    constexpr double longestLoad = 60;
    loadingUntil = engine::Clock::RealTime() + longestLoad;
    ads.Call("load", NameOf(format), config.ID);
}

void AdUnit::Show(const std::string& place) { ads.Call("show", NameOf(format), config.ID, place); }

void AdUnit::NotifyLoadSucceeded(const AdInfo& ad) {
    loadingUntil = 0;
    revenue = ad.Revenue;
    noFillCount = 0;
}

void AdUnit::NotifyLoadFailed() {
    loadingUntil = 0;
    const int today = day.Today();
    if (countedOn != today) noFillCount = 0;
    countedOn = today;
    const auto& delays = config.FailedToLoadDelays;
    if (delays.empty()) return;
    if (const size_t failure = static_cast<size_t>(noFillCount++); failure < delays.size()) {
        timers.AddTimer(TimerName(), delays[failure]);
    } else if (config.NoFillCooldown > 0) {
        timers.AddTimer(TimerName(), config.NoFillCooldown);
        noFillCount = 0;
    }
}

// ---- All of a format ----

AdWaterfall::AdWaterfall(engine::Plugin& ads, persistence::TimeTracker& timers, const Day& day, AdFormat format,
                         const AdUnitsFormatConfigData& config)
    : mostAtOnce(config.MaxCachedAds), standardDelay(config.StandardAdUnit.Delay) {
    for (auto& unit : config.AdUnits)
        if (!unit.ID.empty()) units.push_back(std::make_unique<AdUnit>(ads, timers, day, format, unit));
    if (const auto& last = config.StandardAdUnit; !last.ID.empty())
        standard = std::make_unique<AdUnit>(ads, timers, day, format, AdUnitConfigData{last.Name, last.ID});
}

AdUnit* AdWaterfall::Best() const {
    AdUnit* best = nullptr;
    const auto consider = [&best](AdUnit* unit) {
        if (unit && unit->IsReady() && (!best || unit->Revenue() > best->Revenue())) best = unit;
    };
    for (auto& unit : units) consider(unit.get());
    consider(standard.get());
    return best;
}

AdUnit* AdWaterfall::Find(const std::string& id) const {
    for (auto& unit : units)
        if (unit->config.ID == id) return unit.get();
    return standard && standard->config.ID == id ? standard.get() : nullptr;
}

bool AdWaterfall::IsLoading() const {
    return (standard && standard->IsLoading()) || std::ranges::any_of(units, &AdUnit::IsLoading);
}

bool AdWaterfall::IsFull() const { return std::ranges::count_if(units, &AdUnit::IsReady) >= mostAtOnce; }

void AdWaterfall::Request() {
    if (asking.IsTerminated()) asking.Start(AskAll());
    if (askingStandard.IsTerminated() && standard) askingStandard.Start(AskStandard());
}

void AdWaterfall::Ask(AdUnit& unit) {
    unit.Request();
    Requested.Raise(unit);
}

Routine<> AdWaterfall::AskAll() {
    for (auto& unit : units) {
        if (IsFull() || !unit->IsAllowedToRequest()) continue;
        Ask(*unit);
        if (unit->config.Timeout > 0) co_await Wait{static_cast<float>(unit->config.Timeout)};
    }
}

Routine<> AdWaterfall::AskStandard() {
    if (standardDelay > 0) co_await Wait{static_cast<float>(standardDelay)};
    if (!IsFull() && standard->IsAllowedToRequest()) Ask(*standard);
}

}  // namespace features::ads
