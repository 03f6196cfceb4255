#pragma once

// Signs the player in with Google. The phone does it, in steps: the player says yes (authentication), that is exchanged
// for tokens, and these are renewed from time to time. What came of a step is read from the phone's state, which the
// game keeps, so that a later run goes on with it.

#include "engine/device/Plugin.h"
#include "game/accounts/OAuthState.h"
#include "game/accounts/SealedRecord.h"
#include "game/foundation/Routine.h"

namespace accounts {

struct GoogleUser {
    KEY("DisplayName") std::string DisplayName;
    KEY("FirstName") std::string FirstName;
    KEY("LastName") std::string LastName;
    KEY("Id") std::string Id;
    KEY("Email") std::string Email;
    KEY("AccessToken") std::string AccessToken;  // his ID token; a secret
    KEY("PictureUrl") std::string PictureUrl;
};

struct LoginResult {  // of a logout too, which has no user
    bool Success = false;
    std::optional<std::string> Error;
    std::optional<accounts::GoogleUser> GoogleUser;
};
struct RefreshResult : LoginResult {
    enum State { Unknown, Refreshed, Revoked } RefreshState = Unknown;  // Unknown: such as without a network
};

class IGoogleSignin {
public:
    virtual ~IGoogleSignin() = default;
    virtual Routine<LoginResult> Login() = 0;
    virtual Routine<LoginResult> Logout(bool everywhere) = 0;
    virtual Routine<RefreshResult> RefreshLogin() = 0;  // without the player noticing
};

struct GoogleSigninSetupData {  // of the game's project there: assets/resources/WebClientId.json
    KEY("WebClientId") std::string WebClientId;
    KEY("OpenIdUrl") std::string OpenIdUrl;
    std::string Scopes = "openid email profile";
};

class OAuthSignin final : public IGoogleSignin {
public:
    OAuthSignin(GoogleSigninSetupData data, engine::Plugin& phone, ILocalStorage& storage);

    Routine<LoginResult> Login() override;
    Routine<LoginResult> Logout(bool everywhere) override;
    Routine<RefreshResult> RefreshLogin() override;

    static std::string GetRedirectUrl(std::string_view webClientId);

private:
    struct AuthenticationStorageDTO {
        KEY("authenticationState") std::optional<accounts::AuthenticationState> AuthenticationState;
    };
    Routine<> EnsureInitialized();
    template <class... A> Routine<> Step(std::string method, A... arguments);  // of the phone, until it has ended
    void UpdateFromNative();
    void Store();
    RefreshResult ExchangeResult() const;
    std::optional<GoogleUser> GetUserInformation() const;

    const GoogleSigninSetupData data;
    engine::Plugin& phone;
    const SealedRecord<AuthenticationStorageDTO> stored;
    std::optional<AuthenticationState> state;
    Fiber initialization;
};

// Where the phone has a sign-in of its own, which keeps the tokens to itself.
class GoogleSignin final : public IGoogleSignin {
public:
    GoogleSignin(GoogleSigninSetupData data, engine::Plugin& phone) : data(std::move(data)), phone(phone) {}
    Routine<LoginResult> Login() override;
    Routine<LoginResult> Logout(bool everywhere) override;
    Routine<RefreshResult> RefreshLogin() override;

private:
    const GoogleSigninSetupData data;
    engine::Plugin& phone;
};

// Where there is no sign-in with Google.
class NullSignin final : public IGoogleSignin {
public:
    Routine<LoginResult> Login() override { co_return LoginResult{.Error = error}; }
    Routine<LoginResult> Logout(bool) override { co_return LoginResult{.Error = error}; }
    Routine<RefreshResult> RefreshLogin() override { co_return RefreshResult{{.Error = error}}; }

private:
    static constexpr const char* error = "Not supported on this platform";
};

// For this phone.
std::unique_ptr<IGoogleSignin> CreateGoogleSignin(GoogleSigninSetupData data, ILocalStorage& storage);

}  // namespace accounts
