#pragma once

// The systems that keep the game and its service in step. Read this first.
//
//   CloudSynchronizer.h    the passes, and how to join them

#include "game/backend/BackendSystems.h"
#include "game/cloud/CloudConfiguration.h"
#include "game/composition/Prerequisites.h"
#include "game/content/ListedBundles.h"
#include "game/foundation/Logging.h"
#include "game/levelplay/PlayFlow.h"

namespace cloud {

using composition::Step;
using composition::SystemComposer;

struct CloudSynchronizableSystem : SystemComposer {
    struct Needs {
        backend::Backend& backend;
        platform::InternetConnectionStatus& connection;
        analytics::IAnalytics& analytics;
        ILocalStorage& storage;
        backend::DeviceRegistrator& device;
        composition::PrerequisiteResolvement& prerequisites;
    } needs;
    PROVIDES CloudSynchronizer cloudSynchronizer{needs.backend, needs.connection, needs.analytics, needs.storage};
    Step first{[this] {
        cloudSynchronizer.Register(
            {.name = "DeviceRegistrator", .auth = Auth::None, .synchronize = [this] { return Device(); }});
        cloudSynchronizer.Register({.name = "Prerequisites",
                                    .auth = Auth::None,
                                    .frequency = SynchronizationFrequency::Resume,
                                    .synchronize = [this] { return Prerequisites(); }});
    }};

    Routine<CloudDelivery> Device() {
        co_await needs.device.CreateOrUpdateDevice();
        co_return nullptr;
    }
    Routine<CloudDelivery> Prerequisites() {
        needs.prerequisites.Resolve();
        co_return nullptr;
    }
};

struct CloudConfigurationSystem : SystemComposer {
    struct Needs {
        CloudSynchronizer& synchronizer;
        backend::Backend& backend;
        backend::TargetingParameters& targeting;
        ConfigurationService& configuration;
    } needs;
    Step registration{[this] {
        needs.synchronizer.Register({.name = "Configuration",
                                     .frequency = SynchronizationFrequency::Resume,
                                     .priority = 10,
                                     .synchronize = [this] {
                                         return SynchronizeConfiguration(needs.backend, needs.targeting,
                                                                         needs.configuration);
                                     }});
    }};
};

// Which bundles there are besides those that the game was built with.
struct CloudAssetBundlesSystem : SystemComposer {
    struct Needs {
        CloudSynchronizer& synchronizer;
        backend::Backend& backend;
        backend::TargetingParameters& targeting;
        content::ManualAssetBundlesHandler& bundles;
    } needs;
    Step registration{[this] {
        needs.synchronizer.Register({.name = "AssetBundles", .synchronize = [this] { return Synchronize(); }});
    }};

    Routine<CloudDelivery> Synchronize() {
        auto reply = co_await needs.backend.Call(
            backend::AssetBundlesGet, {needs.bundles.ListVersion(), needs.targeting.GetTargetingParameters()});
        if (reply.code == backend::ReturnCode::NoErrorAlreadyLatestVersion)
            Log::Info("ManualAssetBundles", "Available asset bundle list already up to date. Version: {}",
                      needs.bundles.ListVersion());
        if (reply.code != backend::ReturnCode::NoError) co_return nullptr;
        co_return [this, list = std::move(reply.result)] { needs.bundles.TakeOver(list); };
    }
};

// Downloads wait while a level is being played.
struct CloudClientSystem : SystemComposer {
    struct Needs {
        backend::CloudRequestBlocker& blocker;
        levelplay::PlayFlowEvents& events;
    } needs;
    std::vector<On> hooks;
    On created{needs.events.PlayFlowCreated, [this](levelplay::CorePlayFlow& flow) {
                   hooks.clear();
                   hooks.push_back(flow.LevelStartedHook.Register([this](auto&) { return Set(true); }));
                   hooks.push_back(flow.LevelEndedHook.Register([this](auto&) { return Set(false); }));
                   hooks.emplace_back(flow.PlayFlowEnded, [this] { needs.blocker.SetBlocked(false); });
               }};

    Routine<> Set(bool blocked) {
        needs.blocker.SetBlocked(blocked);
        co_return;
    }
};

}  // namespace cloud
