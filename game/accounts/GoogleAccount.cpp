#include "game/accounts/GoogleAccount.h"

#include "engine/base/Digest.h"
#include "game/composition/LifeCycle.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Texts.h"

namespace accounts {

static const Category category = "GoogleSynchronization";

GoogleExternalAccount::GoogleExternalAccount(IGoogleSignin& googleSignin, ILocalStorage& storage,
                                             composition::ILifeCycle& life)
    : googleSignin(googleSignin),
      stored(storage, "GoogleSynchronization", "GoogleUserPersistence"),
      state(stored.Load()) {
    const auto update = [this] {
        if (state.CurrentUser && refresh.IsTerminated()) refresh.Start(TryUpdate());
    };
    booted = On(life.BootCompleted, update);
    returned = On(life.ApplicationWillEnterForeground, update);
}

std::optional<ExternalUser> GoogleExternalAccount::GetUser() const {
    if (!state.CurrentUser) return std::nullopt;
    const GoogleUser& user = *state.CurrentUser;
    return ExternalUser{user.DisplayName, user.FirstName,   user.LastName, user.Id,
                        user.Email,       user.AccessToken, AccountType()};
}

Routine<bool> GoogleExternalAccount::DoLogin() {
    if (state.CurrentUser) co_return true;
    LoginResult login = co_await googleSignin.Login();
    if (!login.Success || !login.GoogleUser) {
        Log::Error(category, "Login failed: {}", login.Error.value_or("no reason given"));
        co_return false;
    }
    login.GoogleUser->PictureUrl = GetImageUrl(login.GoogleUser->AccessToken);
    state = {std::move(login.GoogleUser), true};
    Save();
    co_return true;
}

Routine<bool> GoogleExternalAccount::DoLogout(bool everywhere) {
    if (!state.CurrentUser) co_return false;
    const LoginResult logout = co_await googleSignin.Logout(everywhere);
    if (!logout.Success) {
        Log::Error(category, "Logout failed: {}", logout.Error.value_or("no reason given"));
        co_return false;
    }
    state = {};
    Save();
    co_return true;
}

Routine<> GoogleExternalAccount::TryUpdate() {
    if (!state.CurrentUser) co_return;
    const std::string id = state.CurrentUser->Id;
    RefreshResult result = co_await googleSignin.RefreshLogin();
    if (!state.CurrentUser || state.CurrentUser->Id != id) co_return;  // he has left, and maybe somebody else has come
    if (result.RefreshState == RefreshResult::Refreshed && result.GoogleUser) {
        Log::Info(category, "Login session refreshed, updating user");
        GoogleUser& user = *state.CurrentUser;
        result.GoogleUser->PictureUrl = GetImageUrl(result.GoogleUser->AccessToken);
        for (auto part : {&GoogleUser::Email, &GoogleUser::Id, &GoogleUser::AccessToken, &GoogleUser::DisplayName,
                          &GoogleUser::FirstName, &GoogleUser::LastName, &GoogleUser::PictureUrl}) {
            std::string& fresh = (*result.GoogleUser).*part;
            if (!Trim(fresh).empty()) user.*part = std::move(fresh);
        }
        state.SessionValidity = true;
        Save();
    } else if (result.RefreshState == RefreshResult::Revoked) {
        co_await googleSignin.Logout(true);
        state = {};
        Save();
        Log::Info(category, "Login session invalid, logging out...");
        AccountLoggedOut.Raise();
    } else {
        Log::Info(category, "Login session refresh failed, do nothing");
    }
}

// A token has three parts between dots; the middle one says who the player is.
std::string GetImageUrl(std::string_view idToken) {
    if (std::ranges::count(idToken, '.') != 2) return "";
    const size_t start = idToken.find('.') + 1;
    const auto claims = engine::FromBase64(idToken.substr(start, idToken.rfind('.') - start));
    const auto json = claims ? JsonSerializer::ParseText(*claims) : std::nullopt;
    return json ? std::as_const(*json)["picture"].Text() : "";
}

}  // namespace accounts
