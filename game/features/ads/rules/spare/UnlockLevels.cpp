#include "game/features/ads/rules/spare/UnlockLevels.h"

namespace features::ads {

UnlockLevels LevelsToUnlock(const AdConfiguration& config) {
    const auto lowest = [&config](const auto& entries) {
        int level = UnlockLevels::never;
        for (auto& entry : entries)
            for (auto& rule : config.ConfigurationSelectionRules)
                if (rule.RuleId == entry.RuleId) level = std::min(level, rule.RequirementsConfiguration.LevelRequired);
        return level;
    };
    return {lowest(config.InterstitialConfigurations), lowest(config.RewardedVideoConfigurations),
            lowest(config.BannerConfiguration)};
}

}  // namespace features::ads
