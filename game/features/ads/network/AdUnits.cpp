/*
 * Asks the ad units of a format one after another, makes those that had nothing wait longer and
 * longer, and picks the best-paid advertisement that is ready. A request runs through a fiber that
 * checks each unit and has it call the plugin. The answers do not come back here by themselves:
 * the owner looks up the unit by its id and notifies it of success or failure. Pauses are timers
 * kept under the unit's name, and together with the failure count they decide whether it may be
 * asked again.
 */
#include "game/features/ads/network/AdUnits.h"

#include "game/foundation/Logging.h"
#include "game/foundation/Texts.h"
#include "game/ui/Element.h"

namespace features::ads {

static const Category category = "Ads Mediation";

// As the network's own calls name them.
static const char* NameOf(AdFormat format) { return format == AdFormat::RewardedVideo ? "rewarded" : "interstitial"; }

bool AdUnit::IsReady() const { return ads.Call<bool>("isReady", NameOf(format), config.ID); }

bool AdUnit::HasTimer() const {
    const auto timer = timers.GetTimer(TimerName());
    return timer && !timer->HasExpired();
}

bool AdUnit::IsInDelay() const {
    if (config.FailedToLoadDelays.empty()) return false;  // the timer is that of another one with the same name
    // The second part blocks a unit whose delays are used up and that has no cooldown. With one
    // delay, the first failure gives 1 < 1 and only the timer counts; the second gives 1 < 2, and
    // the unit stays blocked until its count is reset.
    return HasTimer() || std::ssize(config.FailedToLoadDelays) < noFillCount;
}

void AdUnit::Request() {
    constexpr double longestLoad = 60;
    // An answer may never come, so after a minute the unit no longer counts as loading and may be
    // asked again. The value stays above zero, so IsAwaited holds until an answer arrives.
    loadingUntil = engine::Clock::RealTime() + longestLoad;
    ads.Call("load", NameOf(format), config.ID);
}

void AdUnit::Show(const std::string& place) {
    ui::SafeArea::CreateSnapshot();  // our screen is to be in its place when the advertisement has gone
    ads.Call("show", NameOf(format), config.ID, place);
}

void AdUnit::NotifyLoadSucceeded(const AdInfo& ad) {
    loadingUntil = 0;
    loaded = ad;
    ResetNoFillCount();
}

void AdUnit::ResetNoFillCount() {
    noFillCount = 0;
    isCoolingDown = false;
    timers.RemoveTimer(TimerName());
}

// What was told of the showing wins, and only gaps are filled from the last load; a price of 0
// counts as a gap. The instance's id and name are taken over together, so that they never come
// from two different sources.
AdInfo AdUnit::Complete(AdInfo told) const {
    told.Format = format;
    told.AdUnitIdentifier = config.ID;
    if (told.NetworkName.empty()) told.NetworkName = loaded.NetworkName;
    if (told.SubNetworkName.empty()) told.SubNetworkName = loaded.SubNetworkName;
    if (told.CreativeId.empty()) told.CreativeId = loaded.CreativeId;
    if (told.Revenue == 0) told.Revenue = loaded.Revenue;
    if (told.InstanceId.empty()) told.InstanceId = loaded.InstanceId, told.InstanceName = loaded.InstanceName;
    return told;
}

// With delays {10, 60} and a cooldown of 600, failures in a row pause the unit for 10, 60 and 600
// seconds, and then for 10 again. Without a cooldown the third sets no timer, and the count of 3
// alone blocks the unit. A unit without delays never pauses.
void AdUnit::NotifyLoadFailed() {
    loadingUntil = 0;
    const auto& delays = config.FailedToLoadDelays;
    if (delays.empty()) return;
    if (HasTimer()) {  // a late answer to an earlier question: the pause stays as long as it is
        // A count of 0 beside a running timer is how a cooldown looks; it stays 0 so that the next
        // round begins with the first delay.
        if (noFillCount > 0) ++noFillCount;
        return;
    }
    std::string then = "no cooldown configured, blocked until daily reset";
    const auto failure = static_cast<size_t>(noFillCount++);
    if (failure < delays.size()) {
        timers.AddTimer(TimerName(), delays[failure]);
        then = fmt::format("delay {}s", delays[failure]);
    } else if (config.NoFillCooldown > 0) {
        timers.AddTimer(TimerName(), config.NoFillCooldown);
        then = fmt::format("cooldown {}s", config.NoFillCooldown);
        // Set back as the cooldown begins, not when it ends: from here on the timer alone holds
        // the unit back.
        noFillCount = 0;
        isCoolingDown = true;
    }
    Log::Debug(category, "[AdUnit:{}] failed #{} → {}", config.Name, failure + 1, then);
}

void AdUnit::NotifyPauseEnded() {
    // The end of an ordinary delay passes silently, since the count has to go on from there.
    if (std::exchange(isCoolingDown, false)) Log::Debug(category, "[AdUnit:{}] cooldown expired → reset", config.Name);
}

// ---- All of a format ----

static bool IsBlank(const std::string& id) { return foundation::Trim(id).empty(); }

void WarnOfGaps(AdFormat format, const AdUnitsFormatConfigData& config) {
    const bool isFilm = format == AdFormat::RewardedVideo;
    const char* kind = isFilm ? "Rewarded" : "Interstitial";
    if (config.AdUnits.empty())
        Log::Warning(category, "[Sequential {}] no {} ad units configured for this platform → none created", kind,
                     isFilm ? "rewarded video" : "interstitial");
    for (size_t i = 0; i < config.AdUnits.size(); ++i)
        if (IsBlank(config.AdUnits[i].ID))
            Log::Warning(category, "[Sequential {} #{}] skipped → empty or invalid ad unit ID", kind, i + 1);
    // A format with nothing configured at all gets just the first warning, not one about its
    // standard unit as well.
    const bool isThere = !config.AdUnits.empty() || !config.StandardAdUnit.Name.empty();  // anything of this format
    if (isThere && IsBlank(config.StandardAdUnit.ID))
        Log::Warning(category, "[Standard {}] skipped → empty or invalid ad unit ID", kind);
}

AdWaterfall::AdWaterfall(engine::Plugin& ads, persistence::TimeTracker& timers, AdFormat format,
                         const AdUnitsFormatConfigData& config)
    : format(format), mostAtOnce(config.MaxCachedAds), standardDelay(config.StandardAdUnit.Delay) {
    // Answers name only the id: a second unit with the same one would never hear of its own.
    const auto isNew = [this](const std::string& id) { return !IsBlank(id) && !Find(id); };
    for (auto& unit : config.AdUnits)
        if (isNew(unit.ID)) units.push_back(std::make_unique<AdUnit>(ads, timers, format, unit));
    // Comes after the list, so a listed unit keeps an id that both have. Only name and id are
    // handed on: without delays the standard unit is never paused.
    if (const auto& last = config.StandardAdUnit; isNew(last.ID))
        standard = std::make_unique<AdUnit>(ads, timers, format, AdUnitConfigData{last.Name, last.ID});
}

AdUnit* AdWaterfall::Best() const {
    AdUnit* best = nullptr;
    const auto consider = [&best](AdUnit* unit) {
        // Strictly more is needed to replace the best so far, so at equal pay the earlier unit
        // stays, and the standard unit wins only if it pays more than all others that are ready.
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
    // The wait after the last unit does not count, because nothing will be asked when it ends.
    return (!asking.IsTerminated() && hasNext) || !askingStandard.IsTerminated() ||
           (standard && standard->IsLoading()) || std::ranges::any_of(units, &AdUnit::IsLoading);
}

bool AdWaterfall::EndPause(const std::string& timer) {
    const auto unit = std::ranges::find(units, timer, &AdUnit::TimerName);
    // False lets the caller look for the timer's owner elsewhere. The standard unit is not
    // searched, as it sets no timer.
    if (unit == units.end()) return false;
    (*unit)->NotifyPauseEnded();
    return true;
}

void AdWaterfall::ResetNoFillCounts() {
    for (auto& unit : units) unit->ResetNoFillCount();
}

// The standard unit does not count towards the limit. With a limit of 0 this is true even when
// nothing is loaded, so no unit is ever asked.
bool AdWaterfall::IsFull() const { return std::ranges::count_if(units, &AdUnit::IsReady) >= mostAtOnce; }

void AdWaterfall::Request() {
    // A round under way is left alone, or its waits would begin again. The standard unit's fiber
    // is started anew each time, which puts off its request while others keep coming.
    if (asking.IsTerminated()) asking.Start(AskAll());
    RequestStandard();
}

void AdWaterfall::RequestStandard() {
    if (standard) askingStandard.Start(AskStandard());
}

bool AdWaterfall::MayAsk(const AdUnit& unit) const {
    const char* why = IsFull()           ? "cache full"
                      : unit.IsReady()   ? "already loaded"
                      : unit.IsLoading() ? "still loading"
                      : unit.IsInDelay() ? "in delay or cooldown"
                                         : nullptr;
    if (why) Log::Debug(category, "[AdUnit:{}] skipped → {}", unit.config.Name, why);
    return !why;
}

void AdWaterfall::Ask(AdUnit& unit, const char* how) {
    // The unit is marked as loading before listeners hear of it, so they find it in that state.
    unit.Request();
    Requested.Raise(unit);
    Log::Debug(category, "[AdUnit:{}] requested ({})", unit.config.Name, how);
}

// Each unit is checked only when its turn comes, so one that loads during the wait can fill the
// cache and spare the rest. A skipped unit costs no time, and a timeout of 0 goes straight on to
// the next.
Routine<> AdWaterfall::AskAll() {
    for (auto& unit : units) {
        if (!MayAsk(*unit)) continue;
        hasNext = unit != units.back();
        Ask(*unit, NameOf(format));
        if (unit->config.Timeout > 0) co_await Wait{static_cast<float>(unit->config.Timeout)};
    }
}

// Needs a standard unit; RequestStandard starts it only if there is one.
Routine<> AdWaterfall::AskStandard() {
    if (!MayAsk(*standard)) co_return;
    if (standardDelay > 0) co_await Wait{static_cast<float>(standardDelay)};
    Ask(*standard, "standard");
}

}  // namespace features::ads
