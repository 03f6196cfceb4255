#include "game/features/contact/live-version/LiveVersion.h"

#include "engine/scene/Template.h"
#include "game/economy/GameItems.h"
#include "game/economy/VisualInventory.h"
#include "game/foundation/Localization.h"
#include "game/platform/SystemInfo.h"
#include "game/ui/Label.h"

namespace features::live_version {

std::vector<std::string> ForceUpdateRewardItemIds() { return economy::GameItemIds(); }

bool LiveVersion::DoesVersionNeedUpdating() const {
    return platform::SystemInfo::GetVersionCode() < config->VersionNumber;
}
bool LiveVersion::IsMandatoryUpdateAvailable() const {
    return platform::SystemInfo::GetVersionCode() < config->ForceUpdateVersionNumber;
}

bool LiveVersion::IsAllowedToNotify() const {
    return config->NotifyAll ||
           needs.levels.CurrentLevel() + 1 >= needs.levels.NumberOfAvailableLevels() - config->MaxLevelsFromEnd;
}

Routine<> LiveVersion::PopUp(views::IViewPresentation& views) {
    if (!IsMandatoryUpdateAvailable() && storage.Load().PerformedForceUpdate) co_await Reward();
    if (IsMandatoryUpdateAvailable() || !wasAsked) co_await Ask(views);
}

Routine<> LiveVersion::Ask(views::IViewPresentation& views) {
    if (IsMandatoryUpdateAvailable()) co_return co_await Insist(views);
    if (IsAllowedToNotify() && DoesVersionNeedUpdating()) co_await Offer(views);
}

Routine<> LiveVersion::Offer(views::IViewPresentation& views, bool stays) {
    wasAsked = true;
    auto& view = Create<LiveVersionUpdateView>("LiveVersionManager/LiveVersionSoftUpdateView");
    On toStore;
    std::vector<views::Choice<bool>> choices{{view.NotNow, false}};
    if (stays)
        toStore = On(view.Update, [this] { needs.store.OpenCurrentStore(); });
    else
        choices.push_back({view.Update, true});
    const bool updates = co_await views::Ask<bool>(views, view, std::move(choices));
    wasAsked = true;  // also if he has left the game and come back before he answered
    if (updates) needs.store.OpenCurrentStore();
}

// Until the game is updated; it is closed for that.
Routine<> LiveVersion::Insist(views::IViewPresentation& views) {
    storage.Save({.PerformedForceUpdate = true});
    while (IsMandatoryUpdateAvailable()) {
        auto& view = Create<LiveVersionUpdateView>("LiveVersionManager/LiveVersionForceUpdateView");
        if (config->ForceUpdateRewards.empty()) view.words->SetText(L::Get("Update to play on!"));
        On clicked{view.Update, [this] { needs.store.OpenCurrentStore(); }};
        const auto shown = views.ShowView(view);
        views::ScopedView closes{&view};
        while (IsMandatoryUpdateAvailable() && !shown->ClosingResult.has_value()) co_await Frame{};
    }
}

Routine<> LiveVersion::Reward() {
    std::vector<economy::ItemAmount> items;
    for (auto& one : config->ForceUpdateRewards)
        items.push_back({economy::GameItemId::Deserialize(one.Id).item, one.Amount});
    auto granted = needs.rewards.Grant(items, "LiveVersionForceUpdateReward");
    storage.Save({});
    if (granted->GetItems().empty()) co_return;
    auto& view = Create<views::UIView>("LiveVersion/ForceUpdateRewardView");
    needs.views.ShowView(view);  // stays behind the gift
    views::ScopedView closes{&view};
    co_await Wait{0.8f};  // the gift darkens what it says
    DefaultRewardData show;
    show.BlockOtherViews = false;
    show.Context = "LiveVersionUpdate";
    co_await needs.rewards.Show(granted, show);
}

std::string DoesVersionNeedUpdating(LiveVersion& version) { return version.DoesVersionNeedUpdating() ? "Yes" : "No"; }
void OpenStorePage(LiveVersion& version) { version.needs.store.OpenCurrentStore(); }
std::string IsAllowedToNotify(LiveVersion& version) { return version.IsAllowedToNotify() ? "Yes" : "No"; }
std::string PrintConfigVersionNumber(LiveVersion& version) {
    return fmt::format("ConfigVersionNumber = {}", version.config->VersionNumber);
}

}  // namespace features::live_version
