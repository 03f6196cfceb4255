#include "game/accounts/AppleAccount.h"

#include "game/accounts/AskPhone.h"
#include "game/foundation/Logging.h"
#include "game/platform/SystemInfo.h"

namespace accounts {

static const Category category = "AppleLogin";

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
    Log::Warning(category, "This external platform does not support friends");
    return {};
}

Routine<bool> AppleAccount::DoLogin() {
    isSigningIn = true;  // the old credentials may go now
    OnExit done{[this] { isSigningIn = false; }};
    const Json answer = co_await AskPhone(*phone, "logIn");
    const std::string &id = answer["user"].Text(), &name = answer["fullName"].Text();
    if (answer.Has("error") || id.empty()) {
        Log::Error(category, "Native login failed: {}", answer["error"].Text("it names no user"));
        co_return false;
    }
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
    if (everywhere) Log::Warning(category, "Apple knows no logout everywhere: it is one from this device only");
    Forget();
    co_return true;
}

Routine<> AppleAccount::UpdateCredentials(std::string userId) {
    const Json answer = co_await AskPhone(*phone, "credentialState", userId);
    if (answer.Has("error")) {  // nobody knows: it stays as it was
        Log::Info(category, "Credential update failed: {}", answer["error"].Text());
    } else if (state.AppleUser && state.AppleUser->UserId == userId) {
        state.HasValidCredentials = answer["state"].Text() == "authorized";
        Save();
    }
}

}  // namespace accounts
