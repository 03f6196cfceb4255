#pragma once

// The systems of the foundation, as the container builds them. Rules give those values that no class offers: the
// versionCode of the application, the language of the device, and how numbers are written.

#include "engine/scene/Application.h"
#include "game/composition/LifeCycle.h"
#include "game/composition/Prerequisites.h"
#include "game/composition/SystemComposer.h"
#include "game/foundation/Assets.h"
#include "game/foundation/Configuration.h"
#include "game/foundation/Constants.h"
#include "game/foundation/FlowStack.h"
#include "game/foundation/FullScreenManager.h"
#include "game/foundation/LocalStorage.h"
#include "game/foundation/Localization.h"

namespace composition {

struct ConstantsSystem : SystemComposer {
    PROVIDES ConstantsProvider constants;
    Step fill{[this] { constants.AddConstantRepositories(Type::Marked("Constants")); }};
};

struct BuildSupportSystem : SystemComposer {
    PROVIDES BuildProperties& buildProperties = SingletonAsset<BuildProperties>::Instance();
};

struct FlowStackSystem : SystemComposer {
    PROVIDES FlowStack flowStack;
    // While all that they use is still there.
    On quitting{engine::Application::Quitting, [this] { flowStack.TerminateAll(); }};
};

struct FullScreenSystem : SystemComposer {
    struct Needs {
        IFullScreenTransition& transition;
    } needs;
    PROVIDES FullScreenManager fullScreenManager{needs.transition};
};

struct ApplicationLifeCycleSystem : SystemComposer {
    struct Needs {
        ILocalStorage& storage;
        IActivityEvents& activity;
    } needs;
    std::unique_ptr<ILocalStorageString> bootSession = needs.storage.Signed("ApplicationLifeCycle", "BootSession");
    PROVIDES ApplicationLifeCycleEvents lifeCycle{*bootSession, needs.activity.Resumed()};
    Step written{[this] { needs.storage.Flush(); }};  // what is built next may crash before the frame's end
};

struct ConfigurationSystem : SystemComposer {
    struct Needs {
        ILocalStorage& storage;
        IApplicationLifeCycleEvents& life;
        int versionCode;
    } needs;
    std::unique_ptr<ILocalStorageString> stored = needs.storage.Signed("Configuration", "PersistentConfiguration"),
                                         bundleVersion =
                                             needs.storage.Signed("Configuration", "LastStoredBundleVersion");
    PROVIDES ConfigurationService configuration{*stored, *bundleVersion, needs.versionCode,
                                                needs.life.DidCompleteBootstrappingPreviousSession()};
};

struct LocalizationSystem : SystemComposer {
    struct Needs {
        ILocalStorage& storage;
        StringFormattingOptions options;
        DeviceLanguage language;
    } needs;
    std::unique_ptr<ILocalStorageString> languageOverride =
        needs.storage.Unsigned("Localization", "LanguageOverridePersistentState");
    PROVIDES LocalizationRuntime localization{needs.options, needs.language, languageOverride.get()};
};

struct PrerequisitesSystem : SystemComposer {
    PROVIDES Prerequisites prerequisites;
};

struct PrerequisiteClientSystem : SystemComposer {
    struct Needs {
        IPrerequisites& prerequisites;
        IApplicationLifeCycleEvents& life;
    } needs;
    PROVIDES PrerequisiteResolvement resolvement{needs.prerequisites, needs.life};
};

}  // namespace composition
