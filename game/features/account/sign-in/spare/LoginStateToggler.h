#pragma once

// Shows on any view how the player is signed in: not at all, with Facebook as in earlier times, or with another account.
// Where the sign of such an account needs another place, what it belongs to moves there.

#include "engine/scene/Object.h"
#include "game/accounts/Account.h"
#include "game/composition/ComponentLifecycle.h"
#include "game/composition/SystemComposer.h"

namespace features::account {

class COMPONENT() FacebookLoginStateToggler : public engine::Component {
public:
    FIELD() Handle<Object> loggedOutPivot, loggedInToFacebookPivot;
    FIELD() Handle<Object> loggedInToApplePivot;  // also for Google
    FIELD() Handle<Object> parent, parentPivotForAppleLogin;

    void Initialize(accounts::Account& account) {
        loggedIn = On(account.LoggedIn, [this, &account] { Show(account); });
        loggedOut = On(account.LoggedOut, [this, &account] { Show(account); });
        Show(account);
    }

private:
    void Show(const accounts::Account& account) const {
        const bool isLoggedIn = account.IsUserLoggedIn(), isByFacebook = account.IsLoggedInToPlatform("facebook");
        const auto show = [](Handle<Object> pivot, bool isShown) {
            if (pivot) pivot->SetActive(isShown);
        };
        show(loggedOutPivot, !isLoggedIn);
        show(loggedInToFacebookPivot, isLoggedIn && isByFacebook);
        show(loggedInToApplePivot, isLoggedIn && !isByFacebook);
        if (isLoggedIn && !isByFacebook && parent && parentPivotForAppleLogin)
            parent->transform.SetPosition(parentPivotForAppleLogin->transform.Position());
    }
    On loggedIn, loggedOut;
};

struct FacebookLoginStateTogglers : composition::SystemComposer {
    struct Needs {
        accounts::Account& account;
    } needs;
    composition::OnComponent<FacebookLoginStateToggler> togglers{
        composition::Timing::Start, [this](auto& toggler) { toggler.Initialize(needs.account); }};
};

}  // namespace features::account
