#pragma once

// The system behind SettingsSync.h. Whoever asks the player offers IUserSettingsProvider.

#include "game/cloudsave/SettingsSync.h"
#include "game/composition/Container.h"
#include "game/platform/SystemInfo.h"

namespace cloudsave {

struct UserSettingsSynchronizationSystem : composition::SystemComposer {
    struct Needs {
        backend::Backend& backend;
        persistence::UserSettings& settings;
        ILocalStorage& storage;
        IUserSettingsProvider& provider;
        accounts::Account& account;
        cloud::CloudSynchronizer& synchronizer;
        composition::ApplicationLifeCycleEvents& life;
        analytics::IAnalytics& analytics;
    } needs;
    PROVIDES Compatibility compatibility{needs.storage, needs.life, needs.account,
                                         platform::SystemInfo::GetVersionName()};
    PROVIDES UserSettingsCloudSynchronizer userSettingsCloudSynchronizer{
        needs.backend, needs.settings,     needs.storage, compatibility,  needs.provider,
        needs.account, needs.synchronizer, needs.life,    needs.analytics};
};

}  // namespace cloudsave
