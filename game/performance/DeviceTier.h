#pragma once

// How strong this device is: low, normal or high. Whatever scales with that asks once:
//
//     if (needs.tier.GetTier().CurrentTier == TierType::Low) …
//
// Lists of phones with their benchmark scores say so (assets/resources/Passmarks.json), then a list of words for phones
// without a score (RawModelToTier.json), then the configuration. A device that none of them knows, such as a computer,
// is judged by its memory and processors. The player's own choice holds over all; it counts from the next start on.

#include "engine/types/Marks.h"
#include "game/analytics/Events.h"
#include "game/composition/SystemComposer.h"
#include "game/foundation/Configuration.h"
#include "game/persistence/Saved.h"

namespace performance {

enum class TierType { None, Low, Normal, High };
enum class DeviceToTierMappingInfo { PassmarkMapping, FallbackMapping, UserMapping, NoMapping };

struct Tier {
    TierType CurrentTier = TierType::None;
    DeviceToTierMappingInfo MappingInfo = DeviceToTierMappingInfo::NoMapping;
    int Passmark = -1;
    std::string DatabaseName = "None";
    int LowerThreshold = 0, UpperThreshold = 0;
};

struct REQUIREALL PassmarkDatabaseConfiguration {
    TITLE("Database File")
    KEY("file") std::string File;  // a resource: {"model": score}
    TITLE("Threshold, Low To Normal")
    KEY("thresholdLowToNormal") int ThresholdLowToNormal = 5500;  // up to it: low; below 1: none is
    TITLE("Threshold, Normal To High")
    KEY("thresholdNormalToHigh") int ThresholdNormalToHigh = 9000;  // from it on: high; below 1: none is
};

struct CONFIG("tieredPerformanceConfig") TITLE("Tiered Performance Configuration") TieredPerformanceConfig {
    TITLE("Passmark Databases Configuration for iOS")
    KEY("passmarkDatabaseConfigurationIOS") REQUIRED std::vector<PassmarkDatabaseConfiguration> DatabasesIOS;
    TITLE("Passmark Databases Configuration for Android")
    KEY("passmarkDatabaseConfigurationAndroid") REQUIRED std::vector<PassmarkDatabaseConfiguration> DatabasesAndroid;
    TITLE("Default Tier for Android in case device is not recognized")
    KEY("defaultTierAndroid") TierType DefaultTierAndroid = TierType::None;
    TITLE("Default Tier for iOS in case device is not recognized")
    KEY("defaultTierIOS") TierType DefaultTierIOS = TierType::None;
};

// Sent when a tier has been selected for the client device, every time the game boots.
struct EVENT("deviceTierSelected", "TieredPerformance") DeviceTierSelectedEvent {
    std::string Tier, RawModel;
    int Passmark = 0;
    std::string MappingInfo, DatabaseName, Threshold;
};

struct PersistableTier {
    KEY("Tier") TierType Tier = TierType::None;
};
struct PersistablePassmarkOverrides {
    KEY("Overrides") std::map<std::string, int> Overrides;  // scores by model, before all lists
};

// None: a score of 0 or less, unless the lower threshold counts it as low.
TierType TierOfScore(int score, const PassmarkDatabaseConfiguration& thresholds);

class DeviceTier {
public:
    DeviceTier(ConfigGetter<TieredPerformanceConfig> configuration, analytics::IAnalytics& analytics,
               ILocalStorage& storage);

    Event<const Tier&> TierChanged;
    const Tier& GetTier();                               // decided when somebody first asks, and told to analytics
    void ResolveTier();                                  // anew
    void SetScore(const std::string& model, int score);  // by hand, for who tries something; below 1: none
    void SetTierAndQuit(TierType tier);                  // the player's choice
    void UseDefaultTierAndQuit() { SetTierAndQuit(TierType::None); }

private:
    struct Scores {
        PassmarkDatabaseConfiguration configuration;
        std::map<std::string, double> scores;
    };
    Scores Load(const PassmarkDatabaseConfiguration& configuration) const;
    Tier FindDefault() const;
    std::optional<Tier> FindScored(const std::string& model) const;
    void Report(const Tier& tier) const;

    const ConfigGetter<TieredPerformanceConfig> configuration;
    analytics::IAnalytics& analytics;
    const persistence::DeviceRecord<PersistableTier> stored;
    const persistence::DeviceRecord<PersistablePassmarkOverrides> byHand;
    std::vector<Scores> databases;  // the first one that knows a model decides
    std::optional<Tier> tier;
};

struct TieredPerformanceSystem : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        analytics::IAnalytics& analytics;
        ILocalStorage& storage;
    } needs;
    PROVIDES DeviceTier deviceTier{needs.configuration.GetConfiguration<TieredPerformanceConfig>(), needs.analytics,
                                   needs.storage};
};

COMMAND("tier", "How strong the game takes this device to be, or, from its next start on, shall take it: tier [low]")
std::string
TierCommand(DeviceTier& device, const std::string& tier = {});

float GraphicsMegabytes();  // what pictures may take; a part of its memory where it has no other

}  // namespace performance
