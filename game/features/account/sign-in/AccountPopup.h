#pragma once

// The player's account, from a line in the settings: who has none is offered to sign in, there and on the start screen;
// who has one sees it, and can sign out, move to another one, or delete all that the service knows of him.

#include "game/accounts/Account.h"
#include "game/composition/LifeCycle.h"
#include "game/economy/Lives.h"
#include "game/feature/MapButton.h"
#include "game/feature/SocialConfig.h"
#include "game/features/account/sign-in/SignIn.h"

namespace features::account {

// The line in the settings.
class COMPONENT() AccountButton : public ButtonAreaButton {
public:
    FIELD() Handle<ui::UILabel> label;
    FIELD() Handle<Object> loggedInPivot, loggedOutPivot;
    void HandleLoginStateChanged(bool isLoggedIn) const;
};

class COMPONENT() AccountPopupView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> description;
    FIELD() Handle<Object> googlePivot, applePivot, detachedModePivot;
    FIELD() Handle<Object> logoutPivot, switchPivot, deleteAccountPivot;
    BUTTON(LogoutButtonClicked) Event<> LogoutClicked;
    BUTTON(DeleteAccountButtonClicked) Event<> DeleteAccountClicked;

    struct Data {
        std::string accountType;
        bool isDeleteAccountEnabled = false, isDetachedMode = false;
    };
    void Initialize(const Data& data);
};

class COMPONENT() ConfirmDeleteAccountView : public views::UIView {
public:
    BUTTON(ConfirmButtonClicked) Event<> Confirm;
    BUTTON(KeepButtonClicked) Event<> Keep;
};

class COMPONENT() DeleteAccountResultView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> descriptionLabel;
};

struct SocialSystem : composition::SystemComposer {
    struct Needs {
        accounts::Account& account;
        Authentication& authentication;
        ButtonAreaRegistration& buttons;
        views::IViewPresentation& views;
        ConfigurationService& configuration;
        economy::LivesManager& lives;
        composition::ApplicationLifeCycleEvents& life;
    } needs;
    const ConfigGetter<SocialConfig> config = needs.configuration.GetConfiguration<SocialConfig>();
    const ConfigGetter<economy::LivesConfig> livesConfig = needs.configuration.GetConfiguration<economy::LivesConfig>();
    composition::Step moreLives{[this] {
        needs.lives.RegisterMaxLivesProvider(
            [this] { return needs.account.IsUserLoggedIn() ? livesConfig->LoggedInMaxlives : 0; });
    }};

    MapButton atStart{needs.buttons,
                      {.look = "Social/BootSocialLoginButton",
                       .isThere = [this] { return !needs.account.IsUserLoggedIn() && CanSignIn(); },
                       .clicked = [this] { return Open(); }}};
    MapButton inSettings{needs.buttons,
                         {.look = "Social/AccountButton",
                          .isThere = [this] { return needs.account.IsUserLoggedIn() || CanSignIn(); },
                          .clicked = [this] { return Open(); },
                          .created = [this](auto&) { Refresh(); }}};
    On booted{needs.life.BootCompleted, [this] { atStart.Refresh(); }};  // the start screen comes next
    On loggedIn{needs.account.LoggedIn, [this] {
                    Refresh();
                    needs.lives.HandleLogin();
                }};
    On loggedOut{needs.account.LoggedOut, [this] { Refresh(); }};
    On userChanged{needs.account.UserChanged, [this](auto*) { Refresh(); }};  // also without his doing

    Routine<> ShowAccountPopup();
    Routine<bool> DeleteAccount();  // false: he would rather keep it

private:
    bool CanSignIn() const { return !needs.authentication.GetValidExternalAccountTypes().empty(); }
    Routine<> Open();  // the account, or the way to have one
    void Refresh();
};

}  // namespace features::account
