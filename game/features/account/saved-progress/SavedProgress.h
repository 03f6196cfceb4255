#pragma once

// What the player is told and asked about his saved progress: a newer game has changed it, so that this one must be
// updated first; or the account that he logs in with has a progress of its own, and he has to choose.

#include "game/cloudsave/SettingsSync.h"
#include "game/feature/MapButton.h"
#include "game/features/contact/live-version/LiveVersion.h"
#include "game/liveops/Placements.h"
#include "game/platform/StoreLauncher.h"
#include "game/views/SharedViews.h"

namespace features::saved_progress {

using cloudsave::LoginPickResult;

class COMPONENT() UserSettingsIncompatibilityView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> descriptionLabel;  // {0} the version that is needed, {1} this one
    BUTTON(UpdateGameClicked) Event<> OnUpdateGameClicked;
    void Initialize(const std::string& currentVersion, const std::string& minVersion);
};

class COMPONENT() UserSettingsSecondaryLoginView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> description;  // {0} the account
    BUTTON(ShowDiffClicked) Event<> OnShowDiffClicked;
    void Initialize(const std::string& remoteAccountType);
};

// What tells one progress from another at a glance.
struct SettingsState {
    int Level = 0, Lives = 0, Coins = 0, Bomb = 0, Rocket = 0, Magic = 0;
    static SettingsState From(const Json& privateSettings);
    std::string ToText() const;
};

class COMPONENT() UserSettingsDiffView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> localLabel;
    FIELD() Handle<ui::UILabel> remoteLabel;
    BUTTON(CloseClicked) Event<> KeepClicked;
    BUTTON(ConfirmClicked) Event<> TakeClicked;
    void Initialize(const SettingsState& local, const SettingsState& remote);
};

class UserSettingsProvider final : public cloudsave::IUserSettingsProvider {
public:
    UserSettingsProvider(views::IViewPresentation& views, accounts::ExternalAccountRepository& externalAccounts)
        : views(views), externalAccounts(externalAccounts), dialog(views) {}
    Routine<LoginPickResult> ChooseUserSettingsForUserSwitch(Json local, Json remote) override;
    Routine<> ShowApplicationQuitView() override;

private:
    Routine<bool> WantsToCompare();
    views::IViewPresentation& views;
    accounts::ExternalAccountRepository& externalAccounts;
    views::BasicDialogViewController dialog;
};

struct UserSettingsProviderSystem : composition::SystemComposer {
    struct Needs {
        views::IViewPresentation& views;
        accounts::ExternalAccountRepository& externalAccounts;
    } needs;
    PROVIDES UserSettingsProvider userSettingsProvider{needs.views, needs.externalAccounts};
};

// Once a run by itself, and on the map for as long as it holds.
struct UserSettingsCompatibilitySystem : composition::SystemComposer {
    struct Needs {
        cloudsave::Compatibility& compatibility;
        liveops::ButtonAreaRegistration& buttons;
        liveops::Placements& placements;
        views::IViewPresentation& views;
        platform::StoreLauncher& store;
        live_version::LiveVersion& version;
    } needs;
    MapButton button{needs.buttons,
                     {.area = liveops::ButtonAreaCategory::TopRight,
                      .look = "SavedProgress/UserSettingsIncompatibilityButton",
                      .isThere = [this] { return needs.compatibility.IsBlocked(); },
                      .clicked =
                          [this] {
                              return Tell(needs.views,
                                          needs.compatibility.GetCompatibilityStatus().RequiredApplicationVersion);
                          }}};
    On updated{needs.compatibility.CompatibilityStatusUpdated, [this] { button.Refresh(); }};
    bool wasShown = false;
    liveops::NoBreakPopUp popUp{needs.placements, "IncompatibleVersionPlacement", liveops::Turn::Account,
                                [this](views::IViewPresentation& views) { return TellOnce(views); }};

    Routine<> TellOnce(views::IViewPresentation& views);
    Routine<> Tell(views::IViewPresentation& views, std::string minVersion);
};

}  // namespace features::saved_progress
