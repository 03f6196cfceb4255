#include "game/features/contact/email-subscription/EmailSubscription.h"

#include "engine/base/Text.h"
#include "game/economy/Inventory.h"
#include "game/foundation/Constants.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"
#include "game/ui/Layouts.h"
#include "game/views/SharedViews.h"

namespace features::email_subscription {

bool IsValidAddress(const std::string& address) {
    const size_t at = address.find('@');
    return engine::ToUtf16(address).size() >= 5 && at != std::string::npos && at != 0 && address.contains('.');
}

// All levels, or all of the story with its last gift.
bool EmailSubscription::HasSeenAll() const {
    const auto& story = needs.storylines.GetMainStorylineProgression();
    return needs.levels.AllLevelsCompleted() ||
           (story.IsOutOfContent() && needs.storyGifts.GetClaimableRewards(story).empty());
}

bool EmailSubscription::ShouldPromptUser() const {
    const int progress = needs.levels.CurrentLevel();
    if (state->HasSubscribed || state->UserChosenDontAskAgain) return false;
    if (config->RequireEOCBeforePrompt && !HasSeenAll()) return false;
    if (progress < config->PromptAtLevel) return false;
    if (state->LastLevelUserPrompted < 0) return true;
    const int every = config->RepeatPromptEveryNLevels;
    return every > 0 && progress - state->LastLevelUserPrompted >= every;
}

Routine<> EmailSubscription::Prompt(views::IViewPresentation& views) {
    if (config->FeatureEnabled && needs.connection.IsConnected() && ShouldPromptUser()) co_await Ask(views, true);
}

Routine<> EmailSubscription::Ask(views::IViewPresentation& views, bool isPrompt) {
    const auto reward = isPrompt && config->GiveSubscriptionReward
                            ? needs.inventory.WhatCanBeGiven(config->SubscriptionReward.ToItemAmount())
                            : std::vector<ItemAmount>{};
    Handle<EmailSubscriptionView> view = &Create<EmailSubscriptionView>("EmailSubscription/EmailSubscriptionView");
    view->presentPivot->Initialize(needs.inventory, reward, true);
    view->ShowLoadingSpinner(false);
    view->error->SetText("");
    if (reward.empty()) {
        view->words->SetText(L::Get("News from the garden"));
        view->presentPivot->GetObject().SetActive(false);
    }
    view->dontAskAgainPivot->SetActive(isPrompt);
    view->lines->ShrinkPanel();
    view->dontAskAgainToggle->SetIsOn(state->UserChosenDontAskAgain);
    bool hasAnswered = false, isDone = false;
    On confirms{view->ConfirmClicked, [&] { hasAnswered = true; }};
    On closes{view->CloseClicked, [&] { isDone = true; }};
    auto shown = views.ShowView(*view);
    views::ScopedView closing{view};
    bool isNew = false;
    std::string subscribed, refused;
    while (view && !view->IsClosing() && !isDone) {
        co_await Frame{};
        if (!view) continue;
        const std::string address = view->Address();
        if (address != refused) view->error->SetText("");  // he is about to mend it
        if (!std::exchange(hasAnswered, false)) continue;
        refused = address;
        if (!IsValidAddress(address)) {
            view->error->SetText(L::Get("That isn't an e-mail address"));
            continue;
        }
        view->error->SetText("");
        view->ShowLoadingSpinner(true);
        const auto isFirst = co_await Subscribe(address);
        if (isFirst) {
            isNew = *isFirst;
            subscribed = address;
            isDone = true;
        } else if (view) {
            view->error->SetText(L::Get("Something went wrong! Please try again later."));
            view->ShowLoadingSpinner(false);
        }
    }
    if (view) state->UserChosenDontAskAgain |= view->dontAskAgainToggle->isOn;  // else others have closed it
    if (isPrompt) state->LastLevelUserPrompted = needs.levels.CurrentLevel();
    const RewardGiver giver{needs.transactions, needs.rewardFlows};
    const auto granted = isNew && !reward.empty() ? giver.Grant(reward, "EmailSubscriptionReward") : nullptr;
    state.Save();
    co_await shown->Close();
    DefaultGiftRewardData gift;
    gift.RewardTier = GiftRewardTier::Regular;
    if (granted)
        co_await giver.Show(granted, gift);
    else if (!subscribed.empty())  // he sees whether it is the right one
        co_await views::Tell(views, L::Get("Thank you!"), L::Format("Garden post will come to {0}.", subscribed), "OK");
}

std::string EmailSubscription::FormattedListName() const {
    const auto language = TypeOf<LanguageCode>.NameOf(static_cast<long long>(L::CurrentLanguageCode()));
    std::string name = fmt::format("{}_{}_{}", Constants::GAME_ID, config->ListName, language);
    std::ranges::transform(name, name.begin(), [](unsigned char c) { return std::tolower(c); });
    return name;
}

// True for the first time; none if it failed.
Routine<std::optional<bool>> EmailSubscription::Subscribe(std::string address) {
    const auto reply = co_await needs.backend.Call(
        backend::EmailSubscriptionsSubscribe, {.ListName = FormattedListName(), .ContactEmail = std::move(address)},
        backend::Priority::Interactive);
    if (!reply.WasSuccessful()) co_return std::nullopt;
    co_return !std::exchange(state->HasSubscribed, true);
}

}  // namespace features::email_subscription
