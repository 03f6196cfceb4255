#pragma once

// Accounts elsewhere by which a player is known on all his devices: Google, Apple, and Facebook from earlier times. Each
// is an IExternalAccount and registers itself; all others ask the repository, which knows the one that counts.
//
//     if (co_await repository.PerformLogin("google")) Greet(repository.GetUser()->FirstName);

#include "game/analytics/Events.h"
#include "game/foundation/Configuration.h"
#include "game/foundation/Routine.h"
#include "game/persistence/Saved.h"

namespace accounts {

struct ExternalUser {
    std::string DisplayName, FirstName, LastName;
    std::string Id;  // there
    std::string Email;
    std::string AccessToken;  // a secret
    std::string AccountType;
};

std::string NameOfAccountType(std::string_view accountType);  // as the player knows it: "Google"

class IExternalAccount {
public:
    virtual ~IExternalAccount() = default;

    Event<> AccountLoggedOut;  // outside of the game, such as in the phone's settings

    virtual std::string AccountType() const = 0;  // "google", "apple", "facebook"
    virtual bool IsAccountSupportedOnPlatform() const { return true; }
    virtual bool IsInitialized() const { return true; }
    virtual bool IsSessionValid() const = 0;
    virtual std::optional<ExternalUser> GetUser() const = 0;
    virtual std::vector<ExternalUser> GetFriendsUsers() const { return {}; }
    // A detached account has a user from earlier, and nobody can log in there any more.
    virtual bool IsDetached() const { return false; }

    virtual Routine<bool> DoLogin() = 0;  // with the screens of that account
    virtual Routine<bool> DoLogout(bool everywhere) = 0;
    virtual Routine<bool> DoSilentLogout(bool everywhere) { return DoLogout(everywhere); }
};

struct AccountTypeConfiguration {
    KEY("AccountType") std::string AccountType;
    KEY("Enabled") bool Enabled = false;
};
struct CONFIG("AccountTypes") ExternalAccountsSynchronizationConfiguration {
    KEY("AccountTypeConfigurations") std::vector<AccountTypeConfiguration> AccountTypeConfigurations;
};

// ---- Events ----

struct EVENT() ExternalUserRegistrationBase {
    DESCRIPTION("The type of account being logged in to. Examples: facebook, appleSignin") std::string AccountType;
};
// Logged when the client has logged in to an external account, for example Facebook or AppleSignin. Event can be logged
// multiple times if the user keeps logging in and out.
struct EVENT("externalUserRegistered", "ExternalAccountsSynchronization") ExternalUserRegisteredEvent
    : ExternalUserRegistrationBase {};
// Logged when the user has taken an explicit action to log out of an external account from the client, for example
// Facebook or AppleSignin. Event can be logged multiple times if the user keeps logging in and out.
struct EVENT("externalUserDeregistered", "ExternalAccountsSynchronization") ExternalUserDeregisteredEvent
    : ExternalUserRegistrationBase {};
// Logged when the user has logged out or deauthorized the game from an external context. For example going into an
// iPhones settings and logging out from our games.Event can be logged multiple times if the user keeps logging in and
// out.
struct EVENT("externalUserDeregisteredExternally",
             "ExternalAccountsSynchronization") ExternalUserDeregisteredExternallyEvent : ExternalUserRegistrationBase {
};

class ExternalAccountRepository {
public:
    ExternalAccountRepository(analytics::IAnalytics& analytics,
                              ConfigGetter<ExternalAccountsSynchronizationConfiguration> config)
        : analytics(analytics), config(std::move(config)) {}

    void RegisterExternalAccount(IExternalAccount& account);  // throws for a second one of its type

    Event<const std::string&> AccountLoggedOut;  // of this type, outside of the game

    // ---- The account that counts: one with a valid session, a detached one only if there is no other ----
    std::optional<std::string> GetLoggedInAccountType() const;
    std::optional<ExternalUser> GetUser() const;
    std::vector<ExternalUser> GetFriendsUsers() const;
    bool HasValidUser() const { return GetUser().has_value(); }
    bool IsSessionValid() const { return LoggedIn() != nullptr; }
    bool IsAccountDetached() const;

    // ---- Any account ----
    bool IsAccountTypeEnabled(std::string_view type) const;    // as the service says
    bool IsAccountTypeSupported(std::string_view type) const;  // there is one, though perhaps not on this phone
    std::optional<ExternalUser> GetUserOf(std::string_view type) const;
    bool AreAllInitialized() const;
    const std::vector<IExternalAccount*>& GetRegisteredAccountTypes() const { return accounts; }

    Routine<bool> PerformLogin(std::string type);
    struct LogoutOptions {
        bool LogoutEverywhere = true;
        std::optional<std::string> LogoutFromAccountType;  // else from the one that counts
    };
    Routine<bool> PerformLogout(LogoutOptions options) { return Logout(std::move(options), false); }
    // As a consequence of something else, not because the player wants it.
    Routine<bool> PerformSilentLogout(LogoutOptions options) { return Logout(std::move(options), true); }

private:
    IExternalAccount* LoggedIn() const;
    IExternalAccount* Find(std::string_view type) const;
    Routine<bool> Logout(LogoutOptions options, bool isSilent);

    analytics::IAnalytics& analytics;
    const ConfigGetter<ExternalAccountsSynchronizationConfiguration> config;
    std::vector<IExternalAccount*> accounts;
    std::vector<On> loggedOut;
};

// ---- Facebook ----

struct FacebookUser {
    KEY("name") std::string Name;
    KEY("first_name") std::string FirstName;
    KEY("last_name") std::string LastName;
    KEY("username") std::string Username;
    KEY("gender") std::string Gender;
    KEY("id") std::string Id;
    KEY("installed") bool Installed = false;
    KEY("email") std::string Email;
};

// Whoever logged in with Facebook while that was possible plays on as the same user, until he switches to another account or
// logs out.
class DetachedFacebookAccount final : public IExternalAccount {
public:
    explicit DetachedFacebookAccount(ILocalStorage& storage)
        : stored(storage, "FacebookSyncronization", "PersistedStateKey"), user(stored.Load().UserMe) {}

    std::string AccountType() const override { return "facebook"; }
    bool IsSessionValid() const override { return user.has_value(); }
    bool IsDetached() const override { return true; }
    std::optional<ExternalUser> GetUser() const override;
    Routine<bool> DoLogin() override;
    Routine<bool> DoLogout(bool everywhere) override;

private:
    struct PersistableStateContainer {
        KEY("cachedMe") std::optional<FacebookUser> UserMe;
        KEY("cachedFriends") std::vector<FacebookUser> UserFriends;
        KEY("cachedPermissions") std::vector<std::string> Permissions;
    };
    const persistence::DeviceRecord<PersistableStateContainer> stored;
    std::optional<FacebookUser> user;
};

}  // namespace accounts
