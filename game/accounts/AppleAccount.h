#pragma once

// Apple as an account of the player's, on phones that offer it. Apple says now and then whether he is still signed in.

#include "engine/device/Plugin.h"
#include "game/accounts/ExternalAccounts.h"
#include "game/accounts/SealedRecord.h"
#include "game/composition/LifeCycle.h"

namespace accounts {

struct AppleUser {
    KEY("userId") std::string UserId;
    KEY("email") std::string Email;
    KEY("displayName") std::string DisplayName;  // Apple tells the name only at the very first sign-in
    KEY("firstName") std::string FirstName;
    KEY("idToken") std::string IdToken;  // a secret
};

class AppleAccount final : public IExternalAccount {
public:
    AppleAccount(ILocalStorage& storage, composition::ApplicationLifeCycleEvents& life);

    std::string AccountType() const override { return "apple"; }
    bool IsAccountSupportedOnPlatform() const override;
    bool IsSessionValid() const override { return state.HasValidCredentials; }
    std::optional<ExternalUser> GetUser() const override;
    std::vector<ExternalUser> GetFriendsUsers() const override;  // none: it knows of no friends
    Routine<bool> DoLogin() override;
    Routine<bool> DoLogout(bool everywhere) override;  // on this device only; Apple knows no other way

private:
    struct PersistableState {
        KEY("appleUser") std::optional<accounts::AppleUser> AppleUser;
        KEY("hasValidCredentials") bool HasValidCredentials = false;
    };
    void Save() const { stored.Save(state); }
    void Forget();
    Routine<> UpdateCredentials(std::string userId);

    engine::Plugin* const phone;
    const SealedRecord<PersistableState> stored;
    PersistableState state;
    bool isSigningIn = false;
    On booted, returned, revoked;
    Fiber check;
};

}  // namespace accounts
