#include "game/accounts/AppleAccount.h"

#include "engine/device/Phone.h"
#include "game/accounts/AskPhone.h"
#include "game/foundation/Logging.h"
#include "game/platform/SystemInfo.h"

namespace accounts {

// What the game wants, and what the phone says to it.
static const Category account = "AppleSynchronization", category = "AppleLogin";

AppleAccount::AppleAccount(ILocalStorage& storage, composition::ILifeCycle& life)
    : phone(engine::Plugin::Find("AppleSignIn")),
      stored(storage, "AppleSynchronization", "Persistence"),
      state(stored.Load()) {
    const auto update = [this] {
        if (phone && state.AppleUser) check.Start(UpdateCredentials(state.AppleUser->UserId));
    };
    booted = On(life.BootCompleted, update);
    returned = On(life.ApplicationWillEnterForeground, update);
    if (!phone) return;
    revoked = On(phone->Told, [this](const std::string& what, const Json& message) {
        if (what != "revoked" || isSigningIn) return;
        Log::Warning(category, "Apple credentials revoked. Running logout. Message: {}", message.Text());
        Forget();
        Log::Info(category, "Apple user automatically signed out due to credentials revoking.");
        AccountLoggedOut.Raise();
    });
}

bool AppleAccount::IsAccountSupportedOnPlatform() const {
    return phone && engine::Phone::Get().operatingSystem.starts_with("iOS") &&
           platform::SystemInfo::GetOperatingSystemVersion().MajorVersion >= 13;
}

std::optional<ExternalUser> AppleAccount::GetUser() const {
    if (!state.AppleUser) return std::nullopt;
    const AppleUser& user = *state.AppleUser;
    return ExternalUser{.DisplayName = user.DisplayName,
                        .FirstName = user.FirstName,
                        .Id = user.UserId,
                        .Email = user.Email,
                        .AccessToken = user.IdToken,
                        .AccountType = AccountType()};
}

std::vector<ExternalUser> AppleAccount::GetFriendsUsers() const {
    Log::Warning(account, "This external platform does not support friends");
    return {};
}

Routine<bool> AppleAccount::DoLogin() {
    Log::Info(account, "Executing login command");
    isSigningIn = true;  // the old credentials may go now
    OnExit done{[this] { isSigningIn = false; }};
    Log::Info(account, "Running native Signin With Apple");
    const Json answer = co_await AskPhone(*phone, "logIn");
    const std::string &id = answer["user"].Text(), &name = answer["fullName"].Text();
    if (answer.Has("error") || id.empty()) {
        Log::Error(account, "Native login failed: {}", answer["error"].Text("it names no user"));
        co_return false;
    }
    Log::Info(account, "Native login success");
    state.AppleUser = {id, answer["email"].Text(), name, name.substr(0, name.find(' ')), answer["idToken"].Text()};
    Save();
    co_await UpdateCredentials(id);
    co_return state.AppleUser.has_value();
}

void AppleAccount::Forget() {
    state = {};
    Save();
}

Routine<bool> AppleAccount::DoLogout(bool everywhere) {
    if (everywhere)
        Log::Warning(account, "Apple does not support \"Logout Everywhere\", logging out from this device only");
    Forget();
    co_return true;
}

Routine<> AppleAccount::UpdateCredentials(std::string userId) {
    Log::Info(category, "Updating credentials");
    const Json answer = co_await AskPhone(*phone, "credentialState", userId);
    if (answer.Has("error"))  // nobody knows: it stays as it was
        co_return Log::Info(category, "Credential update failed: {}", answer["error"].Text());
    Log::Info(category, "Credential update completed");
    if (state.AppleUser && state.AppleUser->UserId == userId) {
        state.HasValidCredentials = answer["state"].Text() == "authorized";
        Save();
    }
}

}  // namespace accounts
