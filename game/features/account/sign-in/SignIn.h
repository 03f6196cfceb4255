#pragma once

// What the player does with an account elsewhere: he signs in, signs out, or moves his progress to another account. Which
// of these it is follows from where he stands:
//
//     const AuthenticationResult result = co_await authentication.AuthenticateBasedOnLoginState();
//
// Each of them shows its own views, and says at the end how it went.

#include "engine/scene/Curve.h"
#include "game/composition/SystemComposer.h"
#include "game/foundation/Configuration.h"
#include "game/persistence/Saved.h"
#include "game/views/View.h"

namespace accounts {
class Account;
class ExternalAccountRepository;
}  // namespace accounts
namespace economy {
struct LivesConfig;
}
namespace ui {
class UILayout;
class UIVerticalLayout;
}  // namespace ui
namespace views {
class IViewPresentation;
}

namespace features::account {

enum class AuthenticationType { Login, Logout, Switch };

struct AuthenticationResult {
    AuthenticationType Type = AuthenticationType::Login;
    bool Succeeded = false;
    std::string ExternalAccountType;  // empty: he has chosen none
};

// ---- Views ----

// Shows the one of two signs that belongs to such an account; neither for others.
void ShowSign(const std::string& accountType, Handle<Object> google, Handle<Object> apple);

class COMPONENT() PlatformButton : public engine::Component {
public:
    FIELD() Handle<Object> googlePivot, applePivot;
    FIELD() Handle<ui::UILabel> label;
    BUTTON(Click) Event<> Clicked;
    void Initialize(AuthenticationType type, const std::string& externalAccountType);
};

// A view with a button for each account that may be chosen.
class PlatformView : public views::UIView {
public:
    FIELD() Handle<ui::UILayout> grid;
    std::string Chosen;
    void Offer(AuthenticationType type, const std::vector<std::string>& accountTypes);

private:
    std::vector<On> clicks;
};

class COMPONENT() LoginView : public PlatformView {
public:
    FIELD() Handle<Object> disclaimerInfo;  // that he should always take the same one; for who can choose
    BUTTON(Info) Event<> InfoButtonClicked;
};
class COMPONENT() SwitchView : public PlatformView {};
class COMPONENT() LogoutView : public PlatformView {};

class COMPONENT() AuthenticationResultView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> info;
    void Show(const AuthenticationResult& result);
};

// Somebody else plays with the account that he wants to move to.
class COMPONENT() AlreadyLoggedInToThisAccountTypeView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> description;
    BUTTON(AcceptClicked) Event<> Accept;
};

// What one has of an account: a mark for each advantage, which comes up in place of an empty ring.
class COMPONENT() PlatformBenefitsComponent : public engine::Component {
public:
    FIELD() Handle<Object> googlePivot, applePivot;
    FIELD() std::vector<Handle<Object>> rings, activeCheckMarks;
    FIELD() std::vector<Handle<ui::UILabel>> benefits;
    FIELD() float ringsAnimationDuration = 0.3f;  // of one mark
    FIELD() engine::Curve ringsAnimationCurve =   // its size: a little too large, and back
        engine::Curve({{0, 0, 2.5f, 2.5f}, {1, 1, -0.5f, -0.5f}});
    void Initialize(const std::string& externalAccountType, const std::vector<std::string>& texts);
    void Animate() { marks.Start(ShowMarks()); }
    bool IsAnimating() const { return !marks.IsTerminated(); }
    void Finish();  // all of them are there

private:
    Routine<> ShowMarks();
    Fiber marks;
};
class COMPONENT() InfoView : public views::UIView {
public:
    FIELD() Handle<ui::UIVerticalLayout> grid;
    HANDLER void DoneClicked();  // who is in a hurry sees all marks at once, and then goes on
};

// ---- Flows ----

class Authentication {
public:
    Authentication(accounts::Account& account, accounts::ExternalAccountRepository& externalAccounts,
                   views::IViewPresentation& views, ILocalStorage& storage, ConfigGetter<economy::LivesConfig> lives);

    Routine<AuthenticationResult> AuthenticateBasedOnLoginState();
    Routine<AuthenticationResult> Login();  // explains itself once on each device
    Routine<AuthenticationResult> Logout();
    Routine<AuthenticationResult> Switch();
    Routine<> ShowResult(AuthenticationResult result);
    bool IsSwitching() const { return isSwitching; }  // he is choosing another account, or on the way to it

    std::vector<std::string> GetValidExternalAccountTypes() const;  // that this phone has and the service allows

private:
    struct Info {
        KEY("wasShown") bool WasShown = false;
    };
    Routine<> Choose(PlatformView& view);  // until something is chosen or the view is closed
    Routine<> ShowInfo(std::vector<std::string> accountTypes);
    Routine<bool> ShowAlreadyLoggedIn(std::string accountType);  // true: he wants to try another one

    bool isSwitching = false;
    accounts::Account& account;
    accounts::ExternalAccountRepository& externalAccounts;
    views::IViewPresentation& views;
    const persistence::DeviceRecord<Info> info;
    const ConfigGetter<economy::LivesConfig> lives;
    Fiber synchronizing;
};

struct PlatformAuthenticationSystem : composition::SystemComposer {
    struct Needs {
        accounts::Account& account;
        accounts::ExternalAccountRepository& externalAccounts;
        views::IViewPresentation& views;
        ILocalStorage& storage;
        ConfigurationService& configuration;
    } needs;
    PROVIDES Authentication authentication{needs.account, needs.externalAccounts, needs.views, needs.storage,
                                           needs.configuration.GetConfiguration<economy::LivesConfig>()};
};

}  // namespace features::account
