#include "game/accounts/Account.h"

#include "game/accounts/Profile.h"
#include "game/analytics/Analytics.h"
#include "game/backend/Backend.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"
#include "game/platform/Activity.h"
#include "game/views/SharedViews.h"

namespace accounts {

using backend::ReturnCode;
using platform::ActivityManager;

static const Category category = "Account";

Account::Account(ExternalAccountRepository& externalAccounts, UserRegistrator& users, ProfileAccess& profiles,
                 backend::DeviceRegistrator& device, views::SpinnerViewController& spinner,
                 analytics::IAnalytics& analytics)
    : externalAccounts(externalAccounts),
      users(users),
      profiles(profiles),
      device(device),
      spinner(spinner),
      analytics(analytics),
      userChanged(users.UserChanged, [this](const CloudUser* user) { UserChanged.Raise(user); }),
      userUpdated(users.UserUpdated, [this](const CloudUser& user) { UserUpdated.Raise(user); }),
      profileSynchronized(profiles.ProfileSynchronized, [this] { ProfileSynced.Raise(); }) {}

bool Account::IsPlatformSupported(std::string_view type) const {
    auto& all = externalAccounts.GetRegisteredAccountTypes();
    const auto found = std::ranges::find(all, type, &IExternalAccount::AccountType);
    return found != all.end() && (*found)->IsAccountSupportedOnPlatform();
}

// ---- Logging in ----

Routine<bool> Account::DoLogin(std::string accountType) {
    if (IsUserLoggedIn()) {
        Log::Error(category, "Trying to log in when user already is logged in!");
        co_return false;
    }
    spinner.ShowView(L::Get("Logging in"));
    OnExit done{[this] { spinner.CloseView(); }};
    const bool isDone = co_await Login(std::move(accountType));
    isDone ? Log::Info(category, "Login success") : Log::Warning(category, "Login failed");
    if (isDone) LoggedIn.Raise();
    co_return isDone;
}

Routine<bool> Account::Login(std::string accountType) {
    co_await device.CreateOrUpdateDevice();
    if (!externalAccounts.IsSessionValid()) {
        ActivityManager::PushIgnoreNextOnResumeEventIfNoNewIntent();  // the other account's screen comes and goes
        OnExit returned{[] { ActivityManager::PopIgnoreNextOnResumeEventIfNoNewIntent(); }};
        if (!co_await externalAccounts.PerformLogin(accountType)) {
            Log::Warning(category, "Login {} failed", accountType);
            co_return false;
        }
    }
    if (co_await users.CreateOrUpdateUser() != UserRegistrator::Result::Success) {
        Log::Warning(category, "Failed creating cloud user");
        co_await externalAccounts.PerformLogout({.LogoutEverywhere = false});
        co_return false;
    }
    profiles.ClearCachedCloudProfile();
    co_await profiles.Synchronize();
    co_return true;
}

// ---- Logging out ----

Routine<bool> Account::DoLogout(LogoutOptions options) {
    if (!options.ForceLogoutFromDetachedAccount && IsInDetachedMode()) {
        Log::Error(category, "Logout from Detached mode is not allowed! Use Switch instead.");
        co_return false;
    }
    spinner.ShowView(L::Get("Logging out"));
    OnExit done{[this] { spinner.CloseView(); }};
    if (!options.SilentLogout) co_await Leaving.InvokeAll();
    const bool isDone = co_await Logout(options);
    isDone ? Log::Info(category, "Logout success") : Log::Warning(category, "Logout failed");
    if (isDone) LoggedOut.Raise();
    co_return isDone;
}

Routine<bool> Account::Logout(LogoutOptions options) {
    const ExternalAccountRepository::LogoutOptions external{.LogoutEverywhere = options.LogoutEverywhere};
    const bool isDone = co_await (options.SilentLogout ? externalAccounts.PerformSilentLogout(external)
                                                       : externalAccounts.PerformLogout(external));
    if (!isDone) co_return false;
    co_await users.ClearUser();
    profiles.ClearCache();
    co_return true;
}

Routine<> Account::Clear() {
    device.ResetDevice();
    profiles.ClearCache();
    return users.ClearUser();
}

// ---- Moving to another account ----

Routine<MigrateResult> Account::DoMigrateAccount(std::string toAccountType) {
    spinner.ShowView(L::Get("Switching"));
    OnExit done{[this] { spinner.CloseView(); }};
    const MigrateResult result = co_await Migrate(std::move(toAccountType));
    const bool isDone = result.State == MigrateResult::Success;
    isDone ? Log::Info(category, "Switch success") : Log::Warning(category, "Switch failed");
    if (isDone) LoggedIn.Raise();
    co_return result;
}

Routine<MigrateResult> Account::Migrate(std::string toAccountType) {
    const auto before = externalAccounts.GetLoggedInAccountType();
    if (!before) co_return MigrateResult{MigrateResult::NotLoggedInExternally};
    if (before == toAccountType) co_return MigrateResult{MigrateResult::AlreadyLoggedInToThisAccountType};
    co_await device.CreateOrUpdateDevice();
    if (!co_await externalAccounts.PerformLogin(toAccountType))
        co_return MigrateResult{MigrateResult::ExternalLoginFailed};

    auto leave = [this](std::string type) {
        return externalAccounts.PerformSilentLogout({.LogoutEverywhere = false, .LogoutFromAccountType = type});
    };
    switch (co_await users.MoveUserTo(toAccountType)) {
        case UserRegistrator::Result::Success:
            profiles.ClearCachedCloudProfile();
            co_await leave(*before);
            co_return MigrateResult{};
        case UserRegistrator::Result::Failed:
            co_await leave(toAccountType);
            co_return MigrateResult{MigrateResult::GwsLoginFailed};
        case UserRegistrator::Result::MigrationBlocked:  // another user has that account
            co_await leave(toAccountType);
            co_return MigrateResult{MigrateResult::AlreadyLoggedInToThisAccountType};
        case UserRegistrator::Result::AlreadyUpToDate:
            break;
    }
    co_return MigrateResult{};
}

// ---- Deleting ----

Routine<DeleteUserResponse> Account::DeleteUser() {
    spinner.ShowView(L::Get("Deleting Account"));
    OnExit done{[this] { spinner.CloseView(); }};
    const DeleteUserResponse response = co_await Delete();
    if (response.logoutSucceeded) LoggedOut.Raise();
    if (response.deleteUserSucceeded) {
        Log::Info(category, "Delete account success");
        UserDeleted.Raise();
    } else {
        Log::Warning(category, "Delete account failed");
    }
    co_return response;
}

Routine<DeleteUserResponse> Account::Delete() {
    DeleteUserResponse response;
    if (!users.HasValidUser()) co_return response;
    const CloudUser user = *users.GetUser();  // gone after the logout
    response.logoutSucceeded = co_await Logout({.SilentLogout = true});
    if (!response.logoutSucceeded) {
        response.error = "Logout failed";
    } else {
        auto deleted = co_await users.DeleteUser(user);
        response.deleteUserSucceeded = deleted.succeed;
        response.error = std::move(deleted.error);
    }
    if (response.deleteUserSucceeded) {
        analytics.LogEvent(DeleteAccountSucceedAnalyticEvent{.AccountType = user.AccountType});
    } else {
        analytics.LogEvent(
            DeleteAccountFailedAnalyticEvent{.FailReason = response.error, .AccountType = user.AccountType});
    }
    co_return response;
}

// ---- Monitors ----

AccountMonitors::AccountMonitors(Account& account, ExternalAccountRepository& externalAccounts, UserRegistrator& users,
                                 ProfileAccess& profiles, LogoutNotices& notices, backend::Backend& backend,
                                 cloud::CloudSynchronizer& synchronizer, composition::ILifeCycle& life,
                                 analytics::IAnalytics& analytics)
    : account(account),
      externalAccounts(externalAccounts),
      users(users),
      profiles(profiles),
      notices(notices),
      synchronizer(synchronizer),
      analytics(analytics) {
    auto& all = subscriptions;
    all.push_back(On(externalAccounts.AccountLoggedOut,
                     [this](const std::string& type) { native.Start(LoggedOutNatively(type)); }));
    all.push_back(On(users.UserExpired, [this](const CloudUser* user) {
        if (user) expired.Start(UserExpired(user->AccountType));  // else he is only signing in
    }));
    all.push_back(
        On(backend.OnHeadersReceived, [this](const backend::ReplyStatus& status, const std::string& endpoint) {
            if (endpoint == backend::LogoutFromDeviceUser.path) return;  // he is leaving anyway
            // Several answers may say it before he is logged out.
            if (status.code == ReturnCode::AuthenticationFailed && this->users.HasValidUser() && failed.IsTerminated())
                failed.Start(AuthenticationFailed());
        }));
    // The service knows him by another profile from now on, or by none yet.
    all.push_back(On(users.UserChanged, [this](const CloudUser* user) {
        if (!user) this->profiles.ClearCachedCloudProfile();
    }));
    all.push_back(On(life.BootCompleted, [this] { CheckForInvalidLogin(); }));
    all.push_back(On(account.LoggedIn, [this] { RefreshCloudSynchronizationState(); }));
    RefreshCloudSynchronizationState();
}

// Such as by taking the permission back in the phone's settings.
Routine<> AccountMonitors::LoggedOutNatively(std::string accountType) {
    if (!users.HasValidUser() || users.GetUser()->AccountType != accountType) co_return;
    Log::Info(category, "Account of type {} was logged out, logging out from device.", accountType);
    co_await users.ClearUser();
    profiles.ClearCache();
    notices.pending = {LogoutNotices::Reason::Natively, accountType};
    account.LoggedOut.Raise();  // his team and his letters are not those of who plays on
}

Routine<> AccountMonitors::UserExpired(std::string accountType) {
    if (co_await account.DoLogout({.SilentLogout = true, .LogoutEverywhere = false}))
        notices.pending = {LogoutNotices::Reason::Natively, accountType};
}

Routine<> AccountMonitors::AuthenticationFailed() {
    const std::string accountType = users.GetUser()->AccountType;
    co_await account.DoLogout(
        {.SilentLogout = true, .LogoutEverywhere = false, .ForceLogoutFromDetachedAccount = true});
    notices.pending = {LogoutNotices::Reason::FromGws, accountType};
}

void AccountMonitors::CheckForInvalidLogin() {
    if (!externalAccounts.IsAccountDetached() || account.IsUserLoggedIn()) return;
    const auto user = externalAccounts.GetUser();
    analytics.LogEvent(analytics::ClientErrorEvent{.errorName = "PartialDetachedAccountLogin",
                                                   .data0 = user ? std::optional(user->AccountType) : std::nullopt,
                                                   .data1 = user ? std::optional(user->Id) : std::nullopt});
    auto logOut = [](this auto, ExternalAccountRepository& accounts) -> Routine<> {
        co_await accounts.PerformLogout({});
    };
    Fiber logout(logOut(externalAccounts), FiberBucket::Manual);
    while (logout.Step()) {
    }
}

void AccountMonitors::RefreshCloudSynchronizationState() {
    synchronizer.ToggleSynchronizationForUserAuthenticatedSynchronisers(!externalAccounts.IsAccountDetached());
}

// ---- Commands ----

void LoginCommand(Account& account, const std::string& accountType) {
    static Fiber fiber;
    fiber.Start([](this auto, Account& account, std::string type) -> Routine<> {
        co_await account.DoLogin(type);
    }(account, accountType.empty() ? "google" : accountType));
}

void LogoutCommand(Account& account) {
    static Fiber fiber;
    fiber.Start([](this auto, Account& account) -> Routine<> { co_await account.DoLogout(); }(account));
}

}  // namespace accounts
