/*
 * Makes the player's external account known to the service and keeps the user that comes back,
 * whose id and secret then go into backend calls. Registration on request and in the regular pass
 * both go through RunRequest, and Take puts a successful answer into the state. A second
 * synchronizer logs him out when his session elsewhere has ended. ClearUser counts logouts, so
 * that an answer which arrives after one is not taken. In memory the secret is plain; in storage
 * it is sealed.
 */
#include "game/accounts/Users.h"

#include "engine/base/Clock.h"
#include "engine/base/Digest.h"
#include "engine/base/Text.h"
#include "engine/device/Phone.h"
#include "game/analytics/Analytics.h"
#include "game/backend/Backend.h"
#include "game/foundation/LocalStorage.h"
#include "game/foundation/Logging.h"

namespace accounts {

using backend::ReturnCode;
using engine::Phone;

static const Category category = "UserSynchronization";
// Registering and forgetting must use the same name.
constexpr const char* registratorName = "UserRegistrator";

// "Rose Ann" gives "Rose". Without a space the whole name is used, and either is cut to maxLength.
std::string CloudUser::GetFirstName(int maxLength) const {
    return engine::FirstCharacters(std::string_view(DisplayName).substr(0, DisplayName.find(' ')), maxLength);
}

// Synchronize compares this with the stored hash, so a new token, name or list of friends, even in
// another order, makes it register him again.
std::string BuildHash(const backend::UserInformationDTO& info) {
    std::string text = info.ExternalId + info.AccessToken;
    for (auto& friendId : info.FriendIds) text += friendId;
    return engine::ToHex(engine::Sha1(text + info.DisplayName));
}

UserRegistrator::UserRegistrator(backend::Backend& backend, ILocalStorage& storage,
                                 cloud::CloudSynchronizer& synchronizer, ExternalAccountRepository& externalAccounts,
                                 analytics::IAnalytics& analytics, LogoutNotices& notices)
    : backend(backend),
      storage(storage),
      synchronizer(synchronizer),
      externalAccounts(externalAccounts),
      analytics(analytics),
      notices(notices),
      stored(storage, "UserAccounts", "GeneralPersistedState") {
    // Comes before the registrations, as their callbacks read the state.
    Load();
    synchronizer.Register(
        {.name = registratorName, .auth = backend::Auth::Device, .synchronize = [this] { return Synchronize(); }});
    synchronizer.Register({.name = "CloudUserCheckerSynchronizer",
                           .auth = backend::Auth::User,
                           .frequency = cloud::SynchronizationFrequency::Resume,
                           .priority = 10,  // who he is, before what he has
                           .synchronize = [this] { return CheckUser(); }});
    // Both callbacks read the state when they are called, so a new user or a logout needs no new
    // registration.
    backend.AddContext("userId", [this] { return state.User ? state.User->CloudId : std::string(); });
    backend.AddAuthentication(backend::Auth::User,
                              [this] { return state.User ? std::optional(state.User->AuthSecret) : std::nullopt; });
}

// ---- What is kept ----

void UserRegistrator::Load() {
    state = stored.Load();
    if (!state.User || !state.SealedAuthSecret) return;  // earlier versions did not seal it
    const auto secret = Phone::Get().Unseal(*state.SealedAuthSecret);
    if (secret) {
        state.User->AuthSecret = *secret;
    } else {  // without it he can ask for nothing; the next pass makes him known again
        Log::Warning(category, "The phone has lost the key of the user's secret");
        // The previous external id is kept, so that a later move can still say where he comes
        // from.
        state = {.PreviousExternalId = state.PreviousExternalId};
    }
}

void UserRegistrator::Save() const {
    // Works on a copy: the secret is taken out of it while the one in memory stays usable. The old
    // sealed text is dropped, so that none is stored without a user.
    PersistedState sealed = state;
    sealed.SealedAuthSecret.reset();
    if (sealed.User) sealed.SealedAuthSecret = Phone::Get().Seal(std::exchange(sealed.User->AuthSecret, {}));
    stored.Save(sealed);
}

// ---- Becoming known ----

std::optional<backend::UserInformationDTO> UserRegistrator::BuildUserInfo(
    const std::optional<ExternalUser>& user) const {
    if (!user) return std::nullopt;
    backend::UserInformationDTO info{.AccessToken = user->AccessToken,
                                     .ExternalId = user->Id,
                                     .DisplayName = user->DisplayName,
                                     .AccountType = user->AccountType};
    for (auto& known : externalAccounts.GetFriendsUsers()) info.FriendIds.push_back(known.Id);
    return info;
}

Routine<UserRegistrator::Reply> UserRegistrator::RunRequest(backend::UserInformationDTO info, bool migrates,
                                                            backend::Priority priority) {
    if (migrates) {
        // Filled only if empty, and saved before the call, so the account he moves from is still
        // known after a restart.
        if (state.PreviousExternalId.empty() && state.User) {
            state.PreviousExternalId = state.User->ExternalId;
            Save();
        }
        info.MigrateFromExternalId = state.PreviousExternalId;
    }
    // Type and hash are taken here because info is moved into the call below.
    const std::string accountType = info.AccountType;
    Reply reply{.hash = BuildHash(info)};
    const int before = logouts;
    auto answer = co_await backend.Call(backend::CreateOrUpdateUser, {.User = std::move(info)}, priority);
    // Where he only wants to move to, or has moved from meanwhile, a refusal says nothing about the account that he has.
    const bool isHis = !migrates && externalAccounts.GetLoggedInAccountType() == accountType;
    if (answer.code == ReturnCode::InvalidFacebookAccessToken && isHis) UserExpired.Raise(GetUser());
    if (!answer.WasSuccessful()) Log::Error(category, "{}", answer.errorInfo);
    // An answer without an error but with no user id counts as failed. AlreadyUpToDate is no
    // Success either, so Take leaves the state alone.
    reply.result = answer.code == ReturnCode::NoErrorAlreadyLatestVersion                 ? Result::AlreadyUpToDate
                   : answer.code == ReturnCode::ExternalIDMigrationConflict               ? Result::MigrationBlocked
                   : answer.code == ReturnCode::NoError && !answer.result.User.Id.empty() ? Result::Success
                                                                                          : Result::Failed;
    // He has logged out while the call was running; taking the answer would log him in again.
    if (logouts != before) reply.result = Result::Failed;
    reply.user = std::move(answer.result.User);
    co_return reply;
}

Routine<UserRegistrator::Result> UserRegistrator::CreateOrUpdateUser() {
    return Register(externalAccounts.GetUser(), false);
}

Routine<UserRegistrator::Result> UserRegistrator::MoveUserTo(const std::string& accountType) {
    return Register(externalAccounts.GetUserOf(accountType), true);
}

// Unlike the regular pass, this takes the answer at once instead of returning a delivery.
Routine<UserRegistrator::Result> UserRegistrator::Register(std::optional<ExternalUser> user, bool migrates) {
    auto info = BuildUserInfo(user);
    if (!info) co_return Result::Failed;
    const Reply reply = co_await RunRequest(std::move(*info), migrates, backend::Priority::Interactive);
    if (reply.result == Result::Success) synchronizer.Forget(registratorName);  // what he was before
    Take(reply);
    co_return reply.result;
}

Routine<cloud::CloudDelivery> UserRegistrator::Synchronize() {
    if (!synchronizer.IsSynchronizationEnabledForUserAuthenticatedSynchronisers()) co_return nullptr;
    auto info = BuildUserInfo(externalAccounts.GetUser());
    // Nothing is asked if the account is unchanged. Without HasOwnSecret he is registered again
    // even if the hash is the same.
    if (!info || (state.User && state.HasOwnSecret && state.UserHash == BuildHash(*info))) co_return nullptr;
    Reply reply = co_await RunRequest(std::move(*info), false, backend::Priority::Default);
    if (reply.result != Result::Success) co_return nullptr;
    co_return [this, reply = std::move(reply)] { Take(reply); };
}

void UserRegistrator::Take(const Reply& reply) {
    if (reply.result != Result::Success) return;
    // Compared before the state is replaced, since it decides between UserChanged and UserUpdated
    // below.
    const bool isOther = !state.User || state.User->CloudId != reply.user.Id;
    const auto& user = reply.user;
    // The present account becomes PreviousExternalId, the starting point of the next move.
    state = {.User = CloudUser{user.Id, user.ExternalId, user.AccountType, user.DisplayName, user.AuthSecret,
                               user.PushEnabled},
             .UserHash = reply.hash,
             .PreviousExternalId = user.ExternalId,
             .HasOwnSecret = true};
    Save();
    storage.Flush();                      // once he has signed with this, nothing else will do
    const CloudUser known = *state.User;  // a handler may log him out
    isOther ? UserChanged.Raise(&known) : UserUpdated.Raise(known);
}

// ---- Leaving ----

Routine<> UserRegistrator::ClearUser() {
    // A second call returns at once and does not wait for the first to finish.
    if (isLoggingOut) co_return;
    isLoggingOut = true;
    // Raised before the wait, so that a registration already under way fails when its answer
    // comes.
    ++logouts;
    OnExit done{[this] { isLoggingOut = false; }};
    if (state.User) {
        // Sent while the state still has the user, from which the backend's callbacks read id and
        // secret. The answer is not looked at: he is logged out here even if the call fails.
        co_await backend.Call(backend::LogoutFromDeviceUser, {}, backend::Priority::Interactive);
    } else {
        Log::Error(category, "Can not run logout command because there is no cached CloudUser!");
    }
    synchronizer.Forget(registratorName);  // else he would come back with it
    state = {};
    Save();
    // Raised even if there was no user, and after saving, so handlers find the state already
    // empty.
    UserChanged.Raise(nullptr);
}

// Only asks the service. The local state stays as it is, and logging out is left to the caller.
Routine<UserRegistrator::DeleteUserResult> UserRegistrator::DeleteUser(CloudUser user) {
    auto reply = co_await backend.Call(backend::UserDelete, {.UserId = user.CloudId}, backend::Priority::Interactive);
    co_return DeleteUserResult{reply.WasSuccessful(), reply.WasSuccessful() ? "" : reply.errorInfo};
}

// A user whose account elsewhere is gone is logged out here too.
Routine<cloud::CloudDelivery> UserRegistrator::CheckUser() {
    constexpr double patience = 10;
    // Waits frame by frame until the accounts are ready. If that takes too long the check ends
    // without a logout, so a slow start is not taken for a lost session.
    for (const double began = engine::Clock::RealTime(); !externalAccounts.AreAllInitialized(); co_await Frame{})
        if (engine::Clock::RealTime() - began > patience) co_return nullptr;
    if (!state.User) co_return nullptr;
    // A copy, because ClearUser empties the state and the account type is still needed for the
    // notice.
    const CloudUser user = *state.User;
    if (!externalAccounts.IsAccountTypeSupported(user.AccountType)) {
        analytics.LogEvent(ExternalUserDeregisteredDueToUnsupportedEvent{.AccountType = user.AccountType,
                                                                         .ExternalId = user.ExternalId});
        co_await ClearUser();
        notices.pending = {LogoutNotices::Reason::UnsupportedAccountType, user.AccountType};
    } else if (!externalAccounts.IsSessionValid()) {
        co_await ClearUser();
    }
    // There is nothing to deliver, as the logout has already been done above.
    co_return nullptr;
}

}  // namespace accounts
