#pragma once

// Now and then a whole copy of the player's records goes to the support, so that it can look after a lost progress and
// send a copy back. How often, and from which level on, the service says.

#include "engine/base/Durations.h"
#include "game/backend/Backend.h"
#include "game/composition/Container.h"
#include "game/composition/LifeCycle.h"
#include "game/foundation/Configuration.h"
#include "game/levelplay/MainLevels.h"
#include "game/persistence/TimeTracker.h"
#include "game/platform/Install.h"

namespace engine {
class WebRequest;
}

namespace cloudsave {

class UserSettingsCloudSynchronizer;

struct CONFIG("BackupConfiguration") BackupConfiguration {
    KEY("Enabled") bool Enabled = false;
    KEY("BackupInterval") int BackupInterval = oneDay;  // seconds between two copies
    KEY("RetryInterval") int RetryInterval = -1;        // seconds after a failure; -1: not before the next is due
    KEY("LevelRequired") int LevelRequired = 0;         // counted from 1
};

struct UserSettingsBackupInitializationData {
    std::string UserSettingsBackupUrl;
    std::string GameId, HmacSignatureSecret;
    backend::Backend* Service = nullptr;  // takes it in place of that address
};

class UserSettingsBackup {
public:
    UserSettingsBackup(UserSettingsBackupInitializationData data, persistence::UserSettings& settings,
                       ConfigGetter<BackupConfiguration> config, persistence::TimeTracker& timers,
                       composition::ApplicationLifeCycleEvents& life, platform::InstallId& installId,
                       levelplay::MainLevelsManager& levels, const UserSettingsCloudSynchronizer& progress);

    bool IsDue() const;
    Routine<> SynchronizeIfAllowed();  // sends a copy if it is due

    // What is sent: the form with the packed records, and the signature over all of it.
    std::shared_ptr<engine::WebRequest> MakeRequest() const;

private:
    std::string Packed() const;                  // all records
    using Problem = std::optional<std::string>;  // empty: it was taken; none: nobody knows what the answer means
    Routine<Problem> SendToService();
    Routine<Problem> SendToAddress();
    Routine<> Check();
    void Failed(const std::string& why);

    const UserSettingsBackupInitializationData data;
    persistence::UserSettings& settings;
    const ConfigGetter<BackupConfiguration> config;
    persistence::TimeTracker& timers;
    platform::InstallId& installId;
    levelplay::MainLevelsManager& levels;
    const UserSettingsCloudSynchronizer& progress;
    std::optional<int64_t> latest;  // seconds since 1970; none in this run: the next may come at once
    bool needToUpload = false;      // the last one failed
    On booted, returned;
    Fiber upload, checker;
};

// A copy that the support has sent back. False: it can't be read, and nothing has changed.
struct BackupRestorer {
    persistence::UserSettings& settings;
    bool TryRestore(const std::string& backupData) const;
};

struct UserSettingsBackupSystem : composition::SystemComposer {
    struct Needs {
        persistence::UserSettings& settings;
        ConfigurationService& configuration;
        persistence::TimeTracker& timers;
        composition::ApplicationLifeCycleEvents& life;
        platform::InstallId& installId;
        levelplay::MainLevelsManager& levels;
        UserSettingsCloudSynchronizer& progress;
        backend::Backend& service;
    } needs;
    PROVIDES BackupRestorer restorer{needs.settings};
    UserSettingsBackup backup{InitializationData(needs.service),
                              needs.settings,
                              needs.configuration.GetConfiguration<BackupConfiguration>(),
                              needs.timers,
                              needs.life,
                              needs.installId,
                              needs.levels,
                              needs.progress};
    // To the game's service, unless the build names another place.
    static UserSettingsBackupInitializationData InitializationData(backend::Backend& service);
};

}  // namespace cloudsave
