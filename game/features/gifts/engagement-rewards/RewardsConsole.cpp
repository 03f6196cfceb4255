#include "game/features/gifts/engagement-rewards/RewardsConsole.h"

#include "game/feature/RewardsText.h"
#include "game/features/gifts/engagement-rewards/EngagementRewards.h"
#include "game/foundation/Logging.h"

namespace features::engagement_rewards {

static const Category category = "EngagementRewards";

std::string PrintPendingRewardIdentifiers(EngagementRewards& rewards) {
    std::string lines;
    for (auto& identifier : rewards.pending.All()) lines += fmt::format("Reward Identifier={}\n", identifier);
    return lines.empty() ? "No Reward Identifiers." : lines;
}

static std::string ForEach(EngagementRewards& rewards, Fiber& asking,
                           Routine<> (*ask)(EngagementRewards&, std::string)) {
    const auto all = rewards.pending.All();
    if (all.empty()) return "No rewards identifiers";
    if (asking.IsTerminated())
        asking.Start([](this auto, EngagementRewards& rewards, auto all, auto ask) -> Routine<> {
            for (auto& identifier : all) co_await ask(rewards, identifier);
        }(rewards, all, ask));
    return "";
}

static Routine<> Describe(EngagementRewards& rewards, std::string identifier) {
    Log::Info(category, "Fetch reward for identifier: {}", identifier);
    const auto found = co_await rewards.needs.backend.Call(backend::EngagementRewardGet, {identifier});
    if (found.code == backend::ReturnCode::NotFound) rewards.pending.Remove(identifier);
    if (!found.WasSuccessful() || !found.result.Reward) {
        Log::Info(category, "Rewards could not be fetched this time.");
        co_return;
    }
    Log::Info(category, "Network={}", found.result.Reward->Network);
    for (auto& prize : found.result.Reward->Prizes)
        Log::Info(category, "Reward gameItem=Type={}, Id={}, Amount={}", prize.Name, prize.GameEnum, prize.Amount);
}

static Routine<> Consume(EngagementRewards& rewards, std::string identifier) {
    Log::Info(category, "Consume reward for identifier: {}", identifier);
    const auto answer = co_await rewards.Ask(identifier);
    Log::Info(category, "{}", answer.granted ? "Consume succeeded" : "Consume failed");
}

std::string GetRewards(EngagementRewards& rewards) {
    static Fiber asking;
    return ForEach(rewards, asking, Describe);
}
std::string ConsumeRewards(EngagementRewards& rewards) {
    static Fiber asking;
    return ForEach(rewards, asking, Consume);
}

}  // namespace features::engagement_rewards
