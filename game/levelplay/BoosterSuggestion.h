#pragma once

// Whoever fails at a level again and again, and has boosters, is told once that one of them could help.

#include "game/analytics/Events.h"
#include "game/foundation/Schema.h"
#include "game/levelplay/BoosterButtons.h"
#include "game/levelplay/PlayFlow.h"

namespace levelplay {

struct CONFIG("PreGameBoosterSuggestionConfig") PreGameBoosterSuggestionConfig {
    KEY("Enabled") bool Enabled = false;
    KEY("MinLevelRequirement") int MinLevelRequirement = 0;
    KEY("FailCountRequired") int FailCountRequired = 0;
    KEY("MinBoosterAmountRequired") int MinBoosterAmountRequired = 0;  // of each that the start view offers
};

struct EVENT("preGameBoosterSuggestionShown", "LevelPlaying") PreGameBoosterSuggestionShownEvent {
    DESCRIPTION("The level number user gets the booster suggestion.") std::optional<int> Level;
    DESCRIPTION("Unique hash id used to link with the level events (levelStarted, levelCompleted, etc.)")
    std::optional<std::string> LevelSessionId;  // of the attempt that failed
};

class PreGameBoosterSuggestionCondition {
public:
    PreGameBoosterSuggestionCondition(ConfigGetter<PreGameBoosterSuggestionConfig> config,
                                      economy::InventoryService& inventory, analytics::IAnalytics& analytics)
        : config(config), inventory(inventory), analytics(analytics) {}

    // To be asked once before each attempt: every failure counts. The player's choice of boosters is that of the view.
    bool ShouldSuggest(const CorePlayFlow& flow, const std::vector<std::string>& boosters);

private:
    const ConfigGetter<PreGameBoosterSuggestionConfig> config;
    economy::InventoryService& inventory;
    analytics::IAnalytics& analytics;
    int latestFailedLevel = 0, failCounterForLatestLevel = 0, latestLevelBoosterSuggestionTooltipShown = 0;
};

struct PreGameBoosterSuggestionSystem : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        economy::InventoryService& inventory;
        analytics::IAnalytics& analytics;
        PlayFlowEvents& flows;
        BoosterButtonsListener& buttons;
        BoosterModel& boosters;
    } needs;
    PreGameBoosterSuggestionCondition condition{needs.configuration.GetConfiguration<PreGameBoosterSuggestionConfig>(),
                                                needs.inventory, needs.analytics};
    On flowCreated{
        needs.flows.PlayFlowCreated, [this](CorePlayFlow& flow) {
            shown = flow.StartViewInitializedHook.Register([this, &flow](LevelProxy, bool) { return Suggest(flow); });
        }};
    On shown;

    Routine<> Suggest(CorePlayFlow& flow);
};

}  // namespace levelplay
