#include "game/features/gifts/engagement-rewards/EngagementRewards.h"

#include "engine/base/Collections.h"
#include "engine/scene/Template.h"
#include "game/analytics/Analytics.h"
#include "game/economy/Inventory.h"
#include "game/feature/RewardsText.h"
#include "game/foundation/Localization.h"
#include "game/liveops/FeatureManager.h"
#include "game/views/SharedViews.h"

namespace features::engagement_rewards {

void PendingRewards::Handle(const platform::DeepLink& link) {
    if (link.GetPath().empty()) return;
    const std::string& identifier = link.GetPath().back();
    constexpr size_t longest = 100;  // no campaign has such a name
    if (identifier.size() > longest) return;
    auto record = stored.Load();
    auto& all = record.RewardIdentifiers;
    std::erase_if(all, [&](auto& one) { return one.RewardIdentifier == identifier; });
    all.insert(all.begin(), {identifier});
    stored.Save(record);
    DeepLinkReceived.Raise();
}

std::vector<std::string> PendingRewards::All() const {
    std::vector<std::string> all;
    for (auto& one : stored.Load().RewardIdentifiers) all.push_back(one.RewardIdentifier);
    return all;
}

std::string PendingRewards::First() const {
    const auto all = All();
    return all.empty() ? "" : all.front();
}

void PendingRewards::Remove(const std::string& identifier) {
    auto record = stored.Load();
    std::erase_if(record.RewardIdentifiers, [&](auto& one) { return one.RewardIdentifier == identifier; });
    stored.Save(record);
}

bool PendingRewards::Postpone(const std::string& identifier) {
    auto record = stored.Load();
    auto& all = record.RewardIdentifiers;
    const auto found = std::ranges::find(all, identifier, &PersistedRewardIdentifier::RewardIdentifier);
    if (found == all.end()) return false;
    std::rotate(found, found + 1, all.end());
    stored.Save(record);
    return true;
}

static std::vector<ItemAmount> ItemsOf(const backend::EngagementRewardDTO& reward) {
    std::vector<ItemAmount> items;
    for (auto& prize : reward.Prizes) items.push_back({prize.GameEnum, prize.Amount});
    return items;
}

// He may have stood there all the time, and only left to follow the link.
void EngagementRewards::AskAtMap() {
    hasFailed = false;
    needs.features.NewsCame.Raise();
}

Routine<> EngagementRewards::Claim(views::IViewPresentation& views) {
    const std::string id = pending.First();
    if (id.empty() || hasFailed) co_return;
    co_await views.ShowViewAndWait(Create<views::UIView>("EngagementRewardsClaimView"));
    views::SpinnerViewController spinner(needs.views);  // not counted, so that others come up, too
    spinner.ShowView(L::Get("Claiming Reward"));
    const Answer answer = co_await Ask(id);
    hasFailed = pending.First() == id && pending.Postpone(id);  // else he has followed another one meanwhile

    const std::string items = RewardsText(ItemsOf(answer.reward));
    const bool isError = answer.state == "Error";
    needs.analytics.LogEvent(EngagementRewardsRequestedEvent{.Rewards = isError ? "" : items,
                                                             .Source = isError ? "Error" : answer.reward.Network,
                                                             .Id = id,
                                                             .CampaignId = isError ? "Error" : answer.reward.CampaignId,
                                                             .State = answer.state});
    co_await Wait{0.5f};  // nobody can read what flashes up
    spinner.CloseView();
    if (answer.granted) {
        co_await needs.rewards.Show(answer.granted, DefaultGiftRewardData{});
    } else {
        co_await views.ShowViewAndWait(
            Create<views::UIView>(isError ? "EngagementRewardsFailedView" : "EngagementRewardsAlreadyClaimedView"));
    }
}

// Who has no network keeps his link for the next time, and so does he to whom the service can't give the gift now.
Routine<EngagementRewards::Answer> EngagementRewards::Ask(std::string identifier) {
    const auto found = co_await needs.backend.Call(backend::EngagementRewardGet, {identifier});
    const bool isKnown = found.WasSuccessful() && found.result.Reward;
    if (!isKnown) {
        if (found.code == backend::ReturnCode::NotFound || found.code == backend::ReturnCode::ValidationError)
            pending.Remove(identifier);
        co_return Answer{};
    }
    Answer answer{.reward = *found.result.Reward};
    if (Contains(taken->Ids, identifier)) {
        pending.Remove(identifier);
        answer.state = "AlreadyClaimed";
        co_return answer;
    }
    const auto canGive = [this](auto& item) { return needs.inventory.CanGive(item); };
    if (!std::ranges::all_of(ItemsOf(answer.reward), canGive)) co_return answer;  // it waits for a later version
    // Also if it is gone: he may have claimed it himself and not heard the answer, which is then given again.
    const auto claim = co_await needs.backend.Call(backend::EngagementRewardClaim, {identifier});
    if (!claim.WasSuccessful()) co_return answer;
    pending.Remove(identifier);  // with the gift and its note, in one frame
    if (!claim.result.Claimed) {
        const bool wasThere = answer.reward.CanClaim == true;  // a moment ago: something has gone wrong
        const bool byPlayer = !answer.reward.ClaimedByDeviceId.value_or("").empty();
        if (!wasThere) answer.state = byPlayer ? "AlreadyClaimed" : "CampaignAlreadyClaimed";
        co_return answer;
    }
    taken->Ids.push_back(identifier);
    answer.granted = needs.rewards.Grant(ItemsOf(answer.reward), "EngagementReward");
    answer.state = "Success";
    co_return answer;
}

}  // namespace features::engagement_rewards
