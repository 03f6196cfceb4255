#pragma once

// The player as the service knows him: a user who is the same on all his devices. He becomes one when he logs in with an
// account elsewhere (ExternalAccounts.h); from then on the service keeps his progress.

#include "game/accounts/ExternalAccounts.h"
#include "game/backend/Accounts.h"
#include "game/backend/Backend.h"
#include "game/cloud/CloudSynchronizer.h"

namespace accounts {

struct CloudUser {
    KEY("_id") std::string CloudId;
    KEY("externalId") std::string ExternalId;
    KEY("accountType") std::string AccountType;
    KEY("displayName") std::string DisplayName;
    KEY("authSecret") std::string AuthSecret;  // signs what he asks; stored sealed, and never logged
    KEY("pushEnabled") bool PushEnabled = false;

    std::string GetFirstName(int maxLength) const;
};

// The player was logged out without having asked for it. Whoever tells him takes the notice away.
struct LogoutNotices {
    enum class Reason { Natively, FromGws, UnsupportedAccountType };
    struct Notice {
        Reason reason;
        std::string accountType;
    };
    std::optional<Notice> pending;  // the latest
};

struct EVENT("externalUserDeregisteredDueToUnsupported",
             "UserSynchronization") ExternalUserDeregisteredDueToUnsupportedEvent {
    std::string AccountType, ExternalId;
};

class UserRegistrator {
public:
    enum class Result { MigrationBlocked, Failed, Success, AlreadyUpToDate };

    UserRegistrator(backend::Backend& backend, ILocalStorage& storage, cloud::CloudSynchronizer& synchronizer,
                    ExternalAccountRepository& externalAccounts, analytics::IAnalytics& analytics,
                    LogoutNotices& notices);

    bool HasValidUser() const { return state.User.has_value(); }
    const CloudUser* GetUser() const { return state.User ? &*state.User : nullptr; }

    Event<const CloudUser*> UserChanged;  // another user, or none
    Event<const CloudUser&> UserUpdated;
    Event<const CloudUser*> UserExpired;  // the service does not believe his other account any more

    // Tells the service who has logged in elsewhere, and keeps the user that it knows him as.
    Routine<Result> CreateOrUpdateUser();
    // The same user gets this account in place of the one that he had before. He is logged in with both meanwhile.
    Routine<Result> MoveUserTo(const std::string& accountType);
    Routine<> ClearUser();  // here; the service is told, but need not hear it
    struct DeleteUserResult {
        bool succeed = false;
        std::string error;
    };
    Routine<DeleteUserResult> DeleteUser(CloudUser user);  // there; nothing changes here

private:
    struct PersistedState {
        KEY("cloudUser") std::optional<CloudUser> User;
        KEY("cloudUserHash") std::string UserHash;  // of what the service knows of him
        KEY("previousExternalId") std::string PreviousExternalId;
        KEY("sealedAuthSecret") std::optional<std::string> SealedAuthSecret;
        KEY("hasOwnSecret") bool HasOwnSecret = false;  // once, all his phones had the same
    };
    struct Reply {
        Result result = Result::Failed;
        backend::CloudUserDTO user;
        std::string hash;
    };
    void Load();
    void Save() const;
    std::optional<backend::UserInformationDTO> BuildUserInfo(const std::optional<ExternalUser>& user) const;
    Routine<Result> Register(std::optional<ExternalUser> user, bool migrates);
    Routine<Reply> RunRequest(backend::UserInformationDTO info, bool migrates, backend::Priority priority);
    void Take(const Reply& reply);
    Routine<cloud::CloudDelivery> Synchronize();
    Routine<cloud::CloudDelivery> CheckUser();

    backend::Backend& backend;
    ILocalStorage& storage;
    cloud::CloudSynchronizer& synchronizer;
    ExternalAccountRepository& externalAccounts;
    analytics::IAnalytics& analytics;
    LogoutNotices& notices;
    const persistence::DeviceRecord<PersistedState> stored;
    PersistedState state;
    bool isLoggingOut = false;
    int logouts = 0;  // an answer that comes after one is void
};

std::string BuildHash(const backend::UserInformationDTO& info);

}  // namespace accounts
