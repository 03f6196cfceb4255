#pragma once

// Who the player is, and what changes it: logging in and out, moving to another account, deleting it. Read this first.
//
//     if (!account.IsUserLoggedIn() && co_await account.DoLogin("google")) Greet(account.GetFirstName());
//     On loggedOut{account.LoggedOut, [this] { … }};
//
// Three things belong together: the account elsewhere that he signs in with (ExternalAccounts.h), the user that the
// service knows him as (Users.h), and the profile that others see (Profile.h). Someone may be logged in by an account from
// earlier that nobody can log in with any more; he plays on in detached mode, can move to another account, but not log
// out.

#include "game/accounts/Users.h"
#include "game/backend/DeviceRegistration.h"
#include "game/foundation/HookList.h"

namespace composition {
class ApplicationLifeCycleEvents;
}
namespace views {
class SpinnerViewController;
}

namespace accounts {

class ProfileAccess;

struct LogoutOptions {
    bool SilentLogout = false;  // as a consequence, not because the player wants it
    bool LogoutEverywhere = true;
    bool ForceLogoutFromDetachedAccount = false;
};

struct MigrateResult {
    enum StateEnum {
        Success,
        NotLoggedInExternally,
        AlreadyLoggedInToThisAccountType,
        ExternalLoginFailed,
        GwsLoginFailed
    } State = Success;
};

struct DeleteUserResponse {
    bool logoutSucceeded = false, deleteUserSucceeded = false;
    std::string error;
};

// The event is sent after the user clicks the delete account button and there was an error in the process
struct EVENT("deleteAccountFailed", "Account") DeleteAccountFailedAnalyticEvent {
    DESCRIPTION("The reason why the delete account request failed") std::string FailReason;
    DESCRIPTION("The account type that is being deleted. Example: facebook or apple") std::string AccountType;
};
// The event is sent after the user clicks the delete account button and the backend successfully registered the
// deletion request
struct EVENT("deleteAccountSucceed", "Account") DeleteAccountSucceedAnalyticEvent {
    DESCRIPTION("The account type that is being deleted. Example: facebook or apple") std::string AccountType;
};

class Account {
public:
    Account(ExternalAccountRepository& externalAccounts, UserRegistrator& users, ProfileAccess& profiles,
            backend::DeviceRegistrator& device, views::SpinnerViewController& spinner,
            analytics::IAnalytics& analytics);
    Account(const Account&) = delete;

    Event<const CloudUser*> UserChanged;  // another user, or none
    Event<const CloudUser&> UserUpdated;
    Event<> LoggedIn, LoggedOut, ProfileSynced, UserDeleted;
    HookList<> Leaving;  // he wants to log out, and still is who he was

    bool IsUserLoggedIn() const { return externalAccounts.IsSessionValid() && users.HasValidUser(); }
    bool IsInDetachedMode() const { return IsUserLoggedIn() && externalAccounts.IsAccountDetached(); }
    bool IsLoggedInToPlatform(std::string_view type) const { return externalAccounts.GetLoggedInAccountType() == type; }
    bool IsPlatformSupported(std::string_view type) const;
    bool IsAccountTypeEnabled(std::string_view type) const { return externalAccounts.IsAccountTypeEnabled(type); }

    bool HasValidCloudUser() const { return users.HasValidUser(); }
    const CloudUser* GetCloudUser() const { return users.GetUser(); }
    std::string GetFirstName() const { return GetCloudUser() ? GetCloudUser()->GetFirstName(20) : ""; }
    std::string GetDisplayName() const { return GetCloudUser() ? GetCloudUser()->DisplayName : ""; }
    bool HasValidExternalUser() const { return externalAccounts.HasValidUser(); }
    std::optional<ExternalUser> GetExternalUser() const { return externalAccounts.GetUser(); }
    const backend::CloudDevice* GetCloudDevice() const { return device.GetDevice(); }
    ProfileAccess& Profiles() const { return profiles; }

    // A spinner covers the screen meanwhile. The outcome is also in the log.
    Routine<bool> DoLogin(std::string accountType);
    Routine<bool> DoLogout(LogoutOptions options = {});
    // The same user, by another account from now on.
    Routine<MigrateResult> DoMigrateAccount(std::string toAccountType);
    Routine<DeleteUserResponse> DeleteUser();
    Routine<> Clear();  // forgets device, profile and user; the account elsewhere stays

private:
    Routine<bool> Login(std::string accountType);
    Routine<bool> Logout(LogoutOptions options);
    Routine<MigrateResult> Migrate(std::string toAccountType);
    Routine<DeleteUserResponse> Delete();

    ExternalAccountRepository& externalAccounts;
    UserRegistrator& users;
    ProfileAccess& profiles;
    backend::DeviceRegistrator& device;
    views::SpinnerViewController& spinner;
    analytics::IAnalytics& analytics;
    On userChanged, userUpdated, profileSynchronized;
};

// Ends or mends a login that was broken without the player.
class AccountMonitors {
public:
    AccountMonitors(Account& account, ExternalAccountRepository& externalAccounts, UserRegistrator& users,
                    ProfileAccess& profiles, LogoutNotices& notices, backend::Backend& backend,
                    cloud::CloudSynchronizer& synchronizer, composition::ApplicationLifeCycleEvents& life,
                    analytics::IAnalytics& analytics);

private:
    Routine<> LoggedOutNatively(std::string accountType);
    Routine<> UserExpired(std::string accountType);
    Routine<> AuthenticationFailed();
    void CheckForInvalidLogin();
    void RefreshCloudSynchronizationState();

    Account& account;
    ExternalAccountRepository& externalAccounts;
    UserRegistrator& users;
    ProfileAccess& profiles;
    LogoutNotices& notices;
    cloud::CloudSynchronizer& synchronizer;
    analytics::IAnalytics& analytics;
    Fiber native, expired, failed;
    std::vector<On> subscriptions;
};

COMMAND("login", "Logs the player in: login [google]") void LoginCommand(Account& account,
                                                                         const std::string& accountType = {});
COMMAND("logout", "Logs the player out") void LogoutCommand(Account& account);

}  // namespace accounts
