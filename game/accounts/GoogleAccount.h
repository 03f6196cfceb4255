#pragma once

// Google as an account of the player's: who has signed in, kept from run to run, and renewed each time he comes back.

#include "game/accounts/ExternalAccounts.h"
#include "game/accounts/GoogleSignin.h"

namespace composition {
class ApplicationLifeCycleEvents;
}

namespace accounts {

class GoogleExternalAccount final : public IExternalAccount {
public:
    GoogleExternalAccount(IGoogleSignin& googleSignin, ILocalStorage& storage,
                          composition::ApplicationLifeCycleEvents& life);

    std::string AccountType() const override { return "google"; }
    bool IsSessionValid() const override { return state.CurrentUser && state.SessionValidity; }
    std::optional<ExternalUser> GetUser() const override;
    Routine<bool> DoLogin() override;
    Routine<bool> DoLogout(bool everywhere) override;

    Routine<> TryUpdate();  // renews the session, if there is a user
    const std::optional<GoogleUser>& GetCurrentGoogleUser() const { return state.CurrentUser; }

private:
    struct StorageObject {
        KEY("CurrentUser") std::optional<GoogleUser> CurrentUser;
        KEY("SessionValidity") bool SessionValidity = false;
    };
    void Save() const { stored.Save(state); }

    IGoogleSignin& googleSignin;
    const SealedRecord<StorageObject> stored;
    StorageObject state;
    On booted, returned;
    Fiber refresh;
};

// The address of the player's picture, as his ID token says; empty if it says none. Nobody has checked the token's
// signature: it is good for nothing else.
std::string GetImageUrl(std::string_view idToken);

}  // namespace accounts
