#pragma once

// Brings the player's progress to his account, and from there to his other devices. Read this first.
//
// The account has one copy of all records, with a version. This device remembers the copy that it saw last
// (UserSettings::CloudCopy): what differs from it are its own changes. They go up as a patch to that version. If another
// device was quicker, the service answers with its newer copy; each record merges that by its own rule, and the patch is
// made anew.
//
// A patch whose answer never came may have been taken or not. It is kept, and asked again word for word before anything
// else: so nothing is given or taken twice, wherever the game or the line broke.

#include "game/accounts/Account.h"
#include "game/backend/Accounts.h"
#include "game/backend/Backend.h"
#include "game/cloud/CloudSynchronizer.h"
#include "game/composition/LifeCycle.h"
#include "game/persistence/PlayersRecord.h"
#include "game/persistence/UserSettings.h"

namespace cloudsave {

using persistence::CloudUserSettings;

// ---- Versions of the game ----

struct CompatibilityStatus {
    bool IsSynchronizationEnabled = true;
    std::string RequiredApplicationVersion;
};

// A newer version of the game has changed the account's copy in a way that this one would spoil. It stays away from it
// until it is updated, or until the player logs out.
class Compatibility {
public:
    Compatibility(ILocalStorage& storage, composition::ApplicationLifeCycleEvents& life, accounts::Account& account,
                  std::string ownVersion);

    Event<const CompatibilityStatus&> CompatibilityStatusUpdated;
    CompatibilityStatus GetCompatibilityStatus() const;
    bool IsBlocked() const { return !required.empty(); }

    void Refused(const std::string& minCompatibleVersion);

    // What the player is to be told in this run.
    bool ShouldShowIncompatibleView = false;
    std::string MinRequiredVersion;

private:
    struct CompatabilityData {
        KEY("minCompatibleVersion") std::string MinCompatibleVersion;
    };
    void Require(std::string version);
    void Tell(const std::string& version);

    const persistence::DeviceRecord<CompatabilityData> stored;
    const std::string ownVersion;
    std::string required;  // empty: this version will do
    On booted, loggedOut;
};

// ---- Two players on one device ----

enum class LoginPickResult { Cancel = 0, Continue = 1 };

// How the player is asked.
class IUserSettingsProvider {
public:
    virtual ~IUserSettingsProvider() = default;
    // Which progress shall it be? Continue: the account's.
    virtual Routine<LoginPickResult> ChooseUserSettingsForUserSwitch(Json local, Json remote) = 0;
    virtual Routine<> ShowApplicationQuitView() = 0;  // the game closes after it
};

// Logged after user logged in to another user than previously logged into, and chose to continue the login flow.
struct EVENT("loginSwitchUser", "UserSettings") LoginSwitchUserEvent {
    std::string NewUserId;  // The id of the newly logged in user
};
// Logged after user logged in to another user than previously logged into, and chose to cancel the login flow.
struct EVENT("loginCancelSwitchUser", "UserSettings") LoginCancelSwitchUserEvent {
    std::string NewUserId;  // The id of the user that was not logged in to
};

// ---- Synchronization ----

class UserSettingsCloudSynchronizer {
public:
    UserSettingsCloudSynchronizer(backend::Backend& backend, persistence::UserSettings& settings,
                                  ILocalStorage& storage, Compatibility& compatibility, IUserSettingsProvider& provider,
                                  accounts::Account& account, cloud::CloudSynchronizer& synchronizer,
                                  composition::ApplicationLifeCycleEvents& life, analytics::IAnalytics& analytics);

    // True if the two have met. Whoever comes while it is under way waits for its end, and gets false.
    Routine<bool> Synchronize();
    Routine<bool> SynchronizeAnew();  // with what his other devices have sent since the last time
    bool IsUnderWay() const { return isUnderWay; }
    bool HasAccount() const { return account.IsUserLoggedIn(); }
    bool IsAnothers() const;  // the progress here, and not of who has logged in: he has yet to choose

    // He has played here before he ever signed in. The records are about to merge with the account's, and have nothing in
    // common with it.
    Event<const CloudUserSettings&> MeetsFirst;

private:
    struct UserStore {
        KEY("attachedUserId") std::string AttachedUserId;  // whose progress this device has
        KEY("account") std::string Account;                // with which he had signed in, such as "google/17"
    };
    struct UnansweredPatch {
        KEY("userId") std::string UserId;
        KEY("patch") backend::UserSettingsPatchParameters Patch;
    };
    using Reply = backend::Reply<backend::UserSettingsResult>;

    Routine<cloud::CloudDelivery> InPass();
    Routine<> SynchronizeAlone();
    Routine<bool> Run();
    Routine<> SendBeforeLogout();
    bool HasOwnCopy() const;
    Routine<bool> Resolve();  // a patch that was not answered; false if it is still not
    Routine<bool> SendChanges();
    Routine<bool> FirstTimeDownload();
    Routine<Reply> Create();
    Routine<bool> DownloadForThisSession();
    Routine<bool> SwitchUser(CloudUserSettings theirs);
    Routine<Reply> Send(backend::UserSettingsPatchParameters patch);
    backend::UserSettingsPatchParameters Changes() const;
    bool HasChanges() const;
    void Merge(CloudUserSettings theirs, const CloudUserSettings* last);
    void MergeOvertaken(const backend::UserSettingsPatchParameters& ours, const backend::UserSettingsResult& theirs);
    void Attach(const std::string& userId);
    std::string AccountHere() const;

    backend::Backend& backend;
    persistence::UserSettings& settings;
    ILocalStorage& storage;
    Compatibility& compatibility;
    IUserSettingsProvider& provider;
    accounts::Account& account;
    analytics::IAnalytics& analytics;
    const persistence::DeviceRecord<UserStore> userStore;
    const persistence::PlayersRecord<UnansweredPatch> unanswered;
    const persistence::DeviceRecord<backend::UserSettingsParameters> unansweredCreation;
    std::string attachedUser, attachedAccount;
    bool isUnderWay = false, hasDownloadedThisSession = false;
    bool hasMerged = false;  // and nobody was told that it is done
    Fiber alone;             // a synchronization after a log-in
    On returned, loggedIn, userChanged, leaving;
};

}  // namespace cloudsave
