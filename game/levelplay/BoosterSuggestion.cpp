#include "game/levelplay/BoosterSuggestion.h"

#include "game/analytics/Analytics.h"
#include "game/economy/Inventory.h"
#include "game/levelplay/Boosters.h"
#include "game/levelplay/StartView.h"

namespace levelplay {

bool PreGameBoosterSuggestionCondition::ShouldSuggest(const CorePlayFlow& flow,
                                                      const std::vector<std::string>& boosters) {
    const auto* failed = flow.FinalLevelAttempt();
    const int level = flow.LevelProxy.HumanNumber();
    if (!failed || !failed->DidPlayAndFail() || !config->Enabled || level < config->MinLevelRequirement) return false;
    if (std::exchange(latestFailedLevel, level) != level) failCounterForLatestLevel = 0;
    ++failCounterForLatestLevel;
    const bool hasEnough = !boosters.empty() && std::ranges::all_of(boosters, [this](auto& booster) {
        return inventory.GetAmount(booster) >= config->MinBoosterAmountRequired;
    });
    if (failCounterForLatestLevel < config->FailCountRequired || !hasEnough ||
        latestLevelBoosterSuggestionTooltipShown == level)
        return false;
    latestLevelBoosterSuggestionTooltipShown = level;
    analytics.LogEvent(PreGameBoosterSuggestionShownEvent{.Level = level, .LevelSessionId = failed->SessionId});
    return true;
}

Routine<> PreGameBoosterSuggestionSystem::Suggest(CorePlayFlow& flow) {
    co_await Frame{};  // the view begins to live: it knows its shelf now
    auto boosters = needs.buttons.PreGameBoosters();
    std::erase_if(boosters, [this](auto& id) {
        auto* booster = needs.boosters.Find(id);
        return !booster || !booster->IsUnlocked();  // nobody has them yet
    });
    if (condition.ShouldSuggest(flow, boosters)) needs.buttons.ShowSuggestion();
    co_return;
}

}  // namespace levelplay
