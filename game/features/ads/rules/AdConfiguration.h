#pragma once

// Which advertisements a player may see, where, how often, and what a film brings: the module "AdConfig".
//
//     {"configurationSelectionRules": [{"ruleId": "films", "RequirementsConfiguration": {"levelRequired": 11}}],
//      "configurationsRulesMatching": [{"ruleId": "films", "RewardedVideoContextConfigurationNames": ["lives"]}],
//      "RewardedVideoContextConfiguration": [{"Name": "lives", "RewardedVideoContext": "OutOfLives", "IsActive": true,
//                                             "dailyLimit": 3}]}
//
// Of several entries whose rule is met, the last one counts. Whatever the configuration gets wrong is off; all else stays on.

#include "game/composition/SystemComposer.h"
#include "game/features/ads/rules/AdRewards.h"
#include "game/foundation/Proposed.h"
#include "game/foundation/Routine.h"
#include "game/levelplay/MainLevels.h"
#include "game/platform/Install.h"

namespace composition {
class ApplicationLifeCycleEvents;
}

namespace features::ads {

enum class FLAGS RequirementsType { And = 0, Or = 1 };  // what a newer service asks for besides is never met
struct RequirementsConfiguration {
    KEY("requirementsType") RequirementsType RequirementsType = RequirementsType::And;
    KEY("levelRequired") int LevelRequired = 0;                              // as the player counts
    KEY("minimumSecondsBeforeFirstAd") int MinimumSecondsBeforeFirstAd = 0;  // since the first start

    bool IsMet(int level, int secondsSinceInstall) const;
};
struct ConfigurationSelectionRule {
    KEY("ruleId") std::string RuleId;
    KEY("RequirementsConfiguration") RequirementsConfiguration RequirementsConfiguration;
};

// Where the game may offer a film. The last ones are names that the service knows, but no place of this game has.
ENUMVALUES("AdGroupContext") std::vector<std::string> FilmPlaces();

struct REQUIREALL RewardedVideoRuleMatch {
    KEY("ruleId") std::string RuleId;
    KEY("RewardedVideoContextConfigurationNames") std::vector<std::string> RewardedVideoContextConfigurationsNames;
};
struct RewardedVideoContextConfiguration {
    KEY("Name") std::string Name;
    KEY("RewardedVideoContext") SCHEMAENUM("AdGroupContext") std::string RewardedVideoContext;  // the place
    KEY("IsActive") bool IsActive = false;
    KEY("CoolDownInSeconds") int CoolDownInSeconds = 0;  // from one film to the next
    KEY("dailyLimit") int DailyLimit = 0;
    KEY("customData") std::shared_ptr<RewardedAdRewards> CustomData;  // none: the place itself knows what it gives
};
struct REQUIREALL InterstitialConfiguration {
    KEY("ruleId") std::string RuleId;
    KEY("MinimumSecondsBetweenInterstitials") int MinimumSecondsBetweenInterstitials = 0;
    KEY("DailyLimit") int DailyLimit = 0;
};
enum class BannerPlacementPosition { MainMap = 0, Level = 1 };
struct BannerPlacement {
    KEY("bannerPlacementPositions") PROPOSED(1) BannerPlacementPosition Position = BannerPlacementPosition::MainMap;
};
struct REQUIREALL BannerConfiguration {
    KEY("ruleId") std::string RuleId;
    KEY("Placements") std::vector<BannerPlacement> Placements;  // nothing reads them yet: no place shows a banner
    KEY("CooldownInSeconds") int CooldownInSeconds = 0;
    KEY("PlacementsToSkipBeforeFirstAd") int PlacementsToSkipBeforeFirstAd = 0;  // in each run of the game
};

struct CONFIG("AdConfig") AdConfiguration {
    KEY("configName") std::string ConfigName;
    KEY("configurationSelectionRules") std::vector<ConfigurationSelectionRule> ConfigurationSelectionRules;
    KEY("configurationsRulesMatching") REQUIRED std::vector<RewardedVideoRuleMatch> RewardedVideoConfigurations;
    KEY("InterstitialConfigurations") REQUIRED std::vector<InterstitialConfiguration> InterstitialConfigurations;
    KEY("RewardedVideoContextConfiguration") std::vector<RewardedVideoContextConfiguration>
        RewardedVideoContextConfiguration;
    KEY("BannerConfiguration") std::vector<BannerConfiguration> BannerConfiguration;
};

// When the player began, on whichever phone that was.
struct RECORD("ads") AdsPersistableState {
    KEY("pit") std::string PersistedInstallTime;  // UTC
    void MergeFromOther(const AdsPersistableState& newest, const AdsPersistableState* last);
};

class AdConfigurationProvider {
public:
    AdConfigurationProvider(ConfigurationService& configuration, persistence::UserSettings& settings,
                            const platform::InstallTime& installTime, levelplay::MainLevelsManager& levels,
                            composition::ApplicationLifeCycleEvents& life);

    Event<> OnConfigurationChanged;  // other entries count now

    // None: nothing of this kind is to be shown now.
    const RewardedVideoContextConfiguration* GetRewardedVideoPlacementConfig(const std::string& place) const;
    const InterstitialConfiguration* GetActiveInterstitialConfig() const;
    const BannerConfiguration* GetBannerConfig() const;
    std::set<std::string> Places() const;  // that the configuration knows for films, whatever the rules say
    size_t NumberOfActivePlaces() const;   // that the entry for films names which counts now
    bool HasAnyAdPlacementActive() const;  // for films

    struct ActiveConfigurationData {
        KEY("configName") std::string ConfigName;
        KEY("rewardedVideoLevelBucketName") std::string RewardedVideosRuleId;
        KEY("interstitialLevelBucketName") std::string InterstitialsRuleId;
        KEY("bannerLevelBucketName") std::string BannersRuleId;
        bool operator==(const ActiveConfigurationData&) const = default;
    };
    ActiveConfigurationData GetActive() const;

private:
    template <class T> const T* LastMet(const std::vector<T>& entries) const;
    bool IsMet(const std::string& ruleId) const;
    int SecondsSinceFirstInstall() const;
    void Resolve();
    void TellChange();
    Routine<> ResolveLater();

    const ConfigGetter<AdConfiguration> config;
    const persistence::Saved<AdsPersistableState> state;
    const platform::InstallTime& installTime;
    const levelplay::MainLevelsManager& levels;
    ActiveConfigurationData known;
    Fiber later;
    On updated, progressed, booted, returned;
};

struct AdRulesSystem : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        persistence::UserSettings& settings;
        platform::InstallTime& installTime;
        levelplay::MainLevelsManager& levels;
        composition::ApplicationLifeCycleEvents& life;
    } needs;
    PROVIDES AdConfigurationProvider adConfigurationProvider{needs.configuration, needs.settings, needs.installTime,
                                                             needs.levels, needs.life};
};

}  // namespace features::ads
