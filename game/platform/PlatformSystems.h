#pragma once

// The systems that tell the game about the phone it runs on. Read this first.
//
//   SystemInfo.h, DeviceUtils.h    facts of device, system and installed version
//   Activity.h                     plug-ins of the phone, and when the player leaves and returns
//   DeepLinks.h                    links that open the game
//   Install.h                      which installation this is, and since when
//   StoreLauncher.h                the store's page
//   Notifications.h                messages at a later time, also while the game is closed
//   UserMessagingPlatform.h        what the player lets advertisers do with his data
//   GameSession.h                  when the player begins to play anew
//
// Below them all, engine/device plays the phone.

#include "engine/scene/Application.h"
#include "game/composition/SystemComposer.h"
#include "game/platform/Activity.h"
#include "game/platform/DeepLinks.h"
#include "game/platform/DeviceUtils.h"
#include "game/platform/Install.h"
#include "game/platform/StoreLauncher.h"
#include "game/platform/SystemInfo.h"

namespace platform {

using composition::SystemComposer;

struct SystemInfoSystem : SystemComposer {
    PROVIDES SystemInfo systemInfo;
    PROVIDES InternetConnectionStatus connection;
    On returned{engine::Application::PauseChanged, [](bool isPaused) {
                    if (!isPaused) SystemInfo::Update();
                }};
};

struct DeepLinkSystem : SystemComposer {
    struct Needs {
        composition::IApplicationLifeCycleEvents& life;
    } needs;
    PROVIDES DeepLinksController deeplinksController{needs.life};
};

struct AppStoreLauncherSystem : SystemComposer {
    PROVIDES StoreLauncher storeLauncher{SystemInfo::GetPackageName(), AppStore::GooglePlay()};
};

struct InstallIdSystem : SystemComposer {
    struct Needs {
        ILocalStorage& storage;
    } needs;
    PROVIDES InstallId installId{needs.storage};
};

struct InstallTimeTrackingSystem : SystemComposer {
    struct Needs {
        ILocalStorage& storage;
    } needs;
    PROVIDES InstallTime installTime{needs.storage};
};

}  // namespace platform
