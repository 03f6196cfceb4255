#include "game/features/account/saved-progress/SavedProgress.h"

#include "game/economy/Inventory.h"
#include "game/foundation/Localization.h"
#include "game/levelplay/MainLevels.h"
#include "game/platform/SystemInfo.h"
#include "game/ui/Label.h"

namespace features::saved_progress {

using economy::InventoryItem;

// ---- Another version ----

void UserSettingsIncompatibilityView::Initialize(const std::string& currentVersion, const std::string& minVersion) {
    if (minVersion.empty())
        return descriptionLabel->SetText(L::Get(
            "Your progress was saved by a newer version of the game. Until you update, it stays on this phone only."));
    descriptionLabel->SetText(
        L::Format("Your progress needs version {0} of the game, and this is {1}. "
                  "Until you update, it stays on this phone only.",
                  minVersion, currentVersion));
}

Routine<> UserSettingsCompatibilitySystem::TellOnce(views::IViewPresentation& views) {
    // He may have logged out since. Where the service names no version nothing is blocked, and he is told all the same.
    const bool isStillSo = needs.compatibility.IsBlocked() || needs.compatibility.MinRequiredVersion.empty();
    if (wasShown || !isStillSo || !needs.compatibility.ShouldShowIncompatibleView) co_return;
    if (needs.version.DoesVersionNeedUpdating()) co_return;  // he is asked to update anyway
    wasShown = true;
    co_await Tell(views, needs.compatibility.MinRequiredVersion);
}

Routine<> UserSettingsCompatibilitySystem::Tell(views::IViewPresentation& views, std::string minVersion) {
    auto& view = Create<UserSettingsIncompatibilityView>("SavedProgress/UserSettingsIncompatibilityView");
    view.Initialize(platform::SystemInfo::GetVersionName(), minVersion);
    if (co_await views::Ask<bool>(views, view, {{view.OnUpdateGameClicked, true}})) needs.store.OpenCurrentStore();
}

// ---- Another progress ----

SettingsState SettingsState::From(const Json& privateSettings) {
    economy::InventoryPersistableState inventory;
    levelplay::MainProgression progression;
    if (auto& json = privateSettings["in"]; json.IsObject()) JsonSerializer::Apply(inventory, json);
    if (auto& json = privateSettings["userProgression"]; json.IsObject()) JsonSerializer::Apply(progression, json);
    return {progression.Progress,         inventory.Get(InventoryItem::Life), inventory.Get(InventoryItem::Coin),
            inventory.Get("BoosterBomb"), inventory.Get("BoosterRocket"),     inventory.Get("BoosterMagic")};
}

// A line for each, also of long ones.
std::string SettingsState::ToText() const {
    std::string text;
    for (auto [label, count] : {std::pair(L::Get("Level"), Level + 1),
                                {L::Get("Lives"), Lives},
                                {L::Get("Coins"), Coins},
                                {L::Get("Bombs"), Bomb},
                                {L::Get("Rockets"), Rocket},
                                {L::Get("Flasks"), Magic}})
        text += fmt::format("•\u00A0{}:\u00A0{}\n", label, L::FormatNumber(count));
    return text;
}

void UserSettingsSecondaryLoginView::Initialize(const std::string& remoteAccountType) {
    description->SetText(
        L::Format("Your {0} account has a garden of its own. Would you like to go on with that one, or keep the one on "
                  "this phone?",
                  remoteAccountType));
}

void UserSettingsDiffView::Initialize(const SettingsState& local, const SettingsState& remote) {
    localLabel->SetText(local.ToText());
    remoteLabel->SetText(remote.ToText());
}

// While he moves from one to another he is logged in with both.
static std::string AccountOf(const accounts::ExternalAccountRepository& externalAccounts) {
    for (const char* type : {"facebook", "apple", "google"})
        if (externalAccounts.GetUserOf(type)) return accounts::NameOfAccountType(type);
    return L::Get("Unknown");
}

// A change of the whole screen closes both views; the question is then asked again. Each goes while the next one comes: he
// shall not see again what lies below them, such as that he has signed in.
Routine<LoginPickResult> UserSettingsProvider::ChooseUserSettingsForUserSwitch(Json local, Json remote) {
    const SettingsState here = SettingsState::From(local), there = SettingsState::From(remote);
    for (;; co_await Wait{1}) {
        if (!co_await WantsToCompare()) continue;
        auto& comparison = Create<UserSettingsDiffView>("SavedProgress/UserSettingsDiffView");
        comparison.Initialize(here, there);
        const views::ScopedView closes{&comparison};
        const auto pick = co_await views::Ask<std::optional<LoginPickResult>>(
            views, comparison, views::Closes::ByCaller,
            {{comparison.KeepClicked, LoginPickResult::Cancel}, {comparison.TakeClicked, LoginPickResult::Continue}});
        if (pick) co_return *pick;
    }
}

Routine<bool> UserSettingsProvider::WantsToCompare() {
    auto& question = Create<UserSettingsSecondaryLoginView>("SavedProgress/UserSettingsSecondaryLoginView");
    question.Initialize(AccountOf(externalAccounts));
    const views::ScopedView closes{&question};
    co_return co_await views::Ask<bool>(views, question, views::Closes::ByCaller, {{question.OnShowDiffClicked, true}});
}

Routine<> UserSettingsProvider::ShowApplicationQuitView() {
    dialog.ShowView(L::Get("Switched user"), L::Get("The game will now close. Please reopen the game"), "Ok");
    co_await dialog.WaitForResultAndClose();
}

}  // namespace features::saved_progress
