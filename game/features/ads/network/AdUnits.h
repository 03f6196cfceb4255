#pragma once

// Where advertisements are fetched from. The network has several ad units for each format, which differ in what they pay;
// "AdUnitsConfig" names them, the best first. One that had nothing is asked again later and later.

#include "engine/base/Clock.h"
#include "engine/device/Plugin.h"
#include "game/foundation/Configuration.h"
#include "game/foundation/Schema.h"
#include "game/persistence/TimeTracker.h"

namespace features::ads {

enum class AdFormat { RewardedVideo, Interstitial, Banner };

struct AdUnitConfigData {
    DESCRIPTION("Name of the ad unit")
    KEY("name") GRIDCOLUMNS(3) std::string Name;
    DESCRIPTION("Ad Unit ID. Provided by the mediation")
    KEY("id") GRIDCOLUMNS(6) std::string ID;
    DESCRIPTION("Time to wait before calling the next ad unit in the waterfall")
    KEY("timeout") int Timeout = 0;  // seconds until the next one is asked too
    DESCRIPTION(
        "Delay in seconds before requesting this ad unit again after each consecutive failure. Index 0 = delay after "
        "1st failure, index 1 = after 2nd, etc.")
    KEY("failedToLoadDelays") TITLE("Failed To Load Delays")
        std::vector<int> FailedToLoadDelays;  // seconds until it is asked again, by how often it had nothing
    TITLE("No Fill Cooldown")
    DESCRIPTION(
        "Cooldown in seconds applied once all failed-to-load delays are exhausted. Resets the failure count when it "
        "expires, allowing the unit to be requested again.")
    KEY("noFillCooldown") int NoFillCooldown = 0;  // and then, before that starts anew; 0: not before tomorrow
};
struct StandardAdUnitIdData {
    DESCRIPTION("Name of the ad unit")
    KEY("name") GRIDCOLUMNS(3) std::string Name;
    DESCRIPTION("Ad Unit ID. Provided by the mediation")
    KEY("id") GRIDCOLUMNS(6) std::string ID;
    DESCRIPTION("In seconds. After this time has passed after boot, we will call the standard ad unit.")
    KEY("delay") int Delay = 0;  // seconds; it always has something, but pays little
};
struct AdUnitsFormatConfigData {
    DESCRIPTION("Maximum number of loaded ads for this format.")
    KEY("maxCachedAds") TITLE("Max Cached ads") GRIDCOLUMNS(12) int MaxCachedAds = 0;  // 0: none is asked for
    DESCRIPTION("Ad units will be called sequentially from top to bottom.")
    KEY("adUnits") TITLE("Ad Units") ARRAYFORMAT(tabs)
        HEADERTEMPLATE("{{ self.Name }}") std::vector<AdUnitConfigData> AdUnits;
    KEY("standardAdUnit") TITLE("Standard Ad Unit") StandardAdUnitIdData StandardAdUnit;
};
struct PlatformAdUnits {
    KEY("interstitialAdUnits") TITLE("Interstitial Ad Units") AdUnitsFormatConfigData InterstitialAdUnits;
    KEY("rewardedVideoAdUnits") TITLE("Rewarded Video Ad Units") AdUnitsFormatConfigData RewardedVideoAdUnits;
};
struct CONFIG("AdUnitsConfig") AdUnitsConfig {
    DESCRIPTION("Are the multiple ad units enabled?")
    KEY("enabled") bool Enabled = false;  // else each format has the one unit of this build
    KEY("androidAdUnits") TITLE("🟢 Android Ad Units") PlatformAdUnits AndroidAdUnits;
    TITLE("🍎 iOS Ad Units")
    KEY("iOSAdUnits") PlatformAdUnits IOSAdUnits;  // of other phones: kept for who writes the settings
    KEY("kindleAdUnits") TITLE("🟧 Kindle Ad Units") PlatformAdUnits KindleAdUnits;
};

void WarnOfGaps(AdFormat format, const AdUnitsFormatConfigData& config);  // in the log: what is not asked for, and why

// What the network tells of an advertisement.
struct AdInfo {
    AdFormat Format = AdFormat::RewardedVideo;
    std::string AdUnitIdentifier, Placement, NetworkName, SubNetworkName, CreativeId;
    double Revenue = 0;  // of one showing, in dollars
    double LoadTimeMs = 0;
    double Ecpm = 0;                                               // the same for a thousand, if the network says so
    std::string LifecycleId, Instances, InstanceId, InstanceName;  // who was asked for it, and who had it
    std::string RevenuePrecision, Country;
    int ErrorCode = 0;
    std::string ErrorMessage;
    std::optional<int> NetworkErrorCode;  // of the one that was asked
    std::string NetworkErrorMessage;
};

class AdUnit {
public:
    AdUnit(engine::Plugin& ads, persistence::TimeTracker& timers, AdFormat format, AdUnitConfigData config)
        : config(std::move(config)), ads(ads), timers(timers), format(format) {}

    const AdUnitConfigData config;
    double Revenue() const { return loaded.Revenue; }
    const std::string& Creative() const { return loaded.CreativeId; }
    // What is told of a showing says little: its network, creative and price are known since it was fetched.
    AdInfo Complete(AdInfo told) const;
    bool IsLoading() const { return engine::Clock::RealTime() < loadingUntil; }
    bool IsAwaited() const { return loadingUntil > 0; }  // an answer, however late
    bool IsReady() const;
    bool IsInDelay() const;  // or cooldown
    std::string TimerName() const { return "AdUnit." + config.Name; }
    void Request();
    void Show(const std::string& place);
    void NotifyLoadSucceeded(const AdInfo& ad);
    void NotifyLoadFailed();
    void NotifyPauseEnded();
    void ResetNoFillCount();  // it may be asked as if it had never failed

private:
    bool HasTimer() const;
    engine::Plugin& ads;
    persistence::TimeTracker& timers;
    const AdFormat format;
    AdInfo loaded;            // the latest
    double loadingUntil = 0;  // by the clock: an answer may never come
    int noFillCount = 0;      // in a row, today
    bool isCoolingDown = false;
};

// All units of a format.
class AdWaterfall {
public:
    AdWaterfall(engine::Plugin& ads, persistence::TimeTracker& timers, AdFormat format,
                const AdUnitsFormatConfigData& config);

    Event<const AdUnit&> Requested;
    void Request();          // also the standard unit; the others go on if they are at it
    void RequestStandard();  // that one alone; its delay begins anew
    AdUnit* Best() const;    // that can be shown now; or none
    AdUnit* Find(const std::string& id) const;
    bool IsLoading() const;                   // or will soon ask the next one
    bool EndPause(const std::string& timer);  // false: it is none of a unit here
    void ResetNoFillCounts();
    size_t Count() const { return units.size() + (standard ? 1 : 0); }

private:
    bool IsFull() const;
    bool MayAsk(const AdUnit& unit) const;
    void Ask(AdUnit& unit, const char* how);
    Routine<> AskAll();
    Routine<> AskStandard();

    const AdFormat format;
    const int mostAtOnce, standardDelay;
    std::vector<std::unique_ptr<AdUnit>> units;
    std::unique_ptr<AdUnit> standard;  // or none
    bool hasNext = false;              // a unit follows the one that was asked last
    Fiber asking, askingStandard;
};

}  // namespace features::ads
