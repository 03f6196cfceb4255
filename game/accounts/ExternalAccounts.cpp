#include "game/accounts/ExternalAccounts.h"

#include "game/analytics/Analytics.h"
#include "game/foundation/Logging.h"
namespace accounts {

static const Category category = "ExternalAccountsSynchronization";

std::string NameOfAccountType(std::string_view accountType) {
    return accountType == "facebook" ? "Facebook"
           : accountType == "apple"  ? "Apple"
           : accountType == "google" ? "Google"
                                     : std::string(accountType);
}

// ---- All accounts ----

void ExternalAccountRepository::RegisterExternalAccount(IExternalAccount& account) {
    if (Find(account.AccountType()))
        throw std::logic_error(fmt::format("External account type of {} already registered!", account.AccountType()));
    accounts.push_back(&account);
    loggedOut.push_back(
        On(account.AccountLoggedOut, [this, &account] { AccountLoggedOut.Raise(account.AccountType()); }));
}

IExternalAccount* ExternalAccountRepository::LoggedIn() const {
    IExternalAccount* detached = nullptr;
    for (auto* account : accounts) {
        if (!account->IsSessionValid() || !account->IsAccountSupportedOnPlatform()) continue;
        if (!account->IsDetached()) return account;
        if (!detached) detached = account;
    }
    return detached;
}

IExternalAccount* ExternalAccountRepository::Find(std::string_view type) const {
    const auto found = std::ranges::find(accounts, type, &IExternalAccount::AccountType);
    return found == accounts.end() ? nullptr : *found;
}

std::optional<std::string> ExternalAccountRepository::GetLoggedInAccountType() const {
    auto* account = LoggedIn();
    return account ? std::optional(account->AccountType()) : std::nullopt;
}
std::optional<ExternalUser> ExternalAccountRepository::GetUser() const {
    auto* account = LoggedIn();
    return account ? account->GetUser() : std::nullopt;
}
std::vector<ExternalUser> ExternalAccountRepository::GetFriendsUsers() const {
    auto* account = LoggedIn();
    return account ? account->GetFriendsUsers() : std::vector<ExternalUser>();
}
bool ExternalAccountRepository::IsAccountDetached() const {
    auto* account = LoggedIn();
    return account && account->IsDetached();
}

bool ExternalAccountRepository::IsAccountTypeEnabled(std::string_view type) const {
    auto& entries = config->AccountTypeConfigurations;
    const auto found = std::ranges::find(entries, type, &AccountTypeConfiguration::AccountType);
    return found != entries.end() && found->Enabled;
}
bool ExternalAccountRepository::IsAccountTypeSupported(std::string_view type) const { return Find(type); }
std::optional<ExternalUser> ExternalAccountRepository::GetUserOf(std::string_view type) const {
    auto* account = Find(type);
    return account && account->IsSessionValid() ? account->GetUser() : std::nullopt;
}
bool ExternalAccountRepository::AreAllInitialized() const {
    return std::ranges::all_of(accounts, &IExternalAccount::IsInitialized);
}

Routine<bool> ExternalAccountRepository::PerformLogin(std::string type) {
    auto* account = Find(type);
    const char* problem = accounts.empty()                           ? "No external account types registered!"
                          : !account                                 ? "External account type of {} not registered!"
                          : !account->IsAccountSupportedOnPlatform() ? "External account type of {} not supported!"
                          : !IsAccountTypeEnabled(type)
                              ? "External account type of {} is disabled from live-ops configuration!"
                              : nullptr;
    if (problem) {
        Log::Error(category, [&] { return fmt::format(fmt::runtime(problem), type); });
        co_return false;
    }
    if (!co_await account->DoLogin()) co_return false;
    const auto user = account->GetUser();
    analytics.LogEvent(ExternalUserRegisteredEvent{{.AccountType = user ? user->AccountType : type}});
    co_return true;
}

Routine<bool> ExternalAccountRepository::Logout(LogoutOptions options, bool isSilent) {
    auto* account = options.LogoutFromAccountType ? Find(*options.LogoutFromAccountType) : LoggedIn();
    if (!account) co_return false;
    const auto user = account->GetUser();
    const bool isDone = co_await (isSilent ? account->DoSilentLogout(options.LogoutEverywhere)
                                           : account->DoLogout(options.LogoutEverywhere));
    if (!isDone) co_return false;
    if (!user) {
        analytics.LogEvent(analytics::ClientErrorEvent{.errorName = isSilent ? "ExternalUserLogoutExternallyNoUser"
                                                                             : "ExternalUserLogoutNoUser"});
    } else if (isSilent) {
        analytics.LogEvent(ExternalUserDeregisteredExternallyEvent{{.AccountType = user->AccountType}});
    } else {
        analytics.LogEvent(ExternalUserDeregisteredEvent{{.AccountType = user->AccountType}});
    }
    co_return true;
}

// ---- Facebook ----

std::optional<ExternalUser> DetachedFacebookAccount::GetUser() const {
    if (!user) return std::nullopt;
    return ExternalUser{.DisplayName = user->Name,
                        .FirstName = user->FirstName,
                        .LastName = user->LastName,
                        .Id = user->Id,
                        .Email = user->Email,
                        .AccountType = AccountType()};
}

Routine<bool> DetachedFacebookAccount::DoLogin() {
    Log::Error("DetachedFacebookAccount", "Login on fake facebook account is not supported");
    co_return false;
}

Routine<bool> DetachedFacebookAccount::DoLogout(bool) {
    stored.Delete();
    user.reset();
    co_return true;
}

}  // namespace accounts
