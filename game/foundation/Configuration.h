#pragma once

// The game's settings that the server may change, a record for each module:
//
//     struct CONFIG("LivesConfig") LivesConfig { KEY("LifeRegenerationTime") int LifeRegenerationTime = 1800; };
//
//     ConfigGetter<LivesConfig> config = configuration.GetConfiguration<LivesConfig>();    // keep the getter,
//     if (seconds >= config->LifeRegenerationTime) …                                       // and read at each use
//
// The built-in values lie in assets/resources/Configuration/configuration.list, a file for each module. What the server
// sends replaces whole modules and is kept on the device, until a new version of the application comes or a start did
// not reach its end.

#include "engine/base/Event.h"
#include "engine/base/Json.h"
#include "engine/types/Marks.h"
#include "engine/types/Type.h"
#include "game/foundation/Names.h"

namespace foundation {

class ConfigurationService;
class ILocalStorageString;

template <class T> class ConfigGetter {
public:
    explicit ConfigGetter(const ConfigurationService& service) : service(&service) {}
    const T& Get() const;
    const T* operator->() const { return &Get(); }
    const T& operator*() const { return Get(); }

private:
    const ConfigurationService* service;
};

// A module that can't be read; the built-in one has taken its place.
struct ModuleConflict {
    std::string module;
    Json conflicting, fallback;
    std::string problem;
};
using ConfigurationConflicts = std::vector<ModuleConflict>;

class ConfigurationService {
public:
    // The version code is the application's. If the last start did not reach its end, what is stored may be the reason
    // and is thrown away.
    ConfigurationService(ILocalStorageString& storedConfiguration, ILocalStorageString& storedBundleVersion,
                         int versionCode, bool didCompleteBootPreviousSession);

    template <class T> ConfigGetter<T> GetConfiguration() const { return ConfigGetter<T>(*this); }
    int GetVersion() const { return version; }

    Event<> ConfigurationUpdated;  // instances have been replaced
    Event<const ConfigurationConflicts&> ConfigurationConflict;

    void Update(const Json& rawConfiguration);  // "Version" and the modules that have changed
    void ResetRepository();                     // forgets what is stored; the present values stay until the next start

    const void* Find(const Type& module) const;  // none if it is no module
    const Json& BuiltIn() const { return builtIn; }

private:
    bool IsStored() const;
    void Save(Json rawConfiguration);
    void PopulateRepository(const Json& rawConfiguration);

    ILocalStorageString& storedConfiguration;
    ILocalStorageString& storedBundleVersion;
    const int versionCode;
    const Json builtIn;
    Json stored;
    int version = 0;
    std::unordered_map<const Type*, std::shared_ptr<void>> instances;
    std::vector<std::shared_ptr<void>> replaced;  // somebody may still read them
};

template <class T> const T& ConfigGetter<T>::Get() const {
    if (auto* found = service->Find(TypeOf<T>)) return *static_cast<const T*>(found);
    throw std::logic_error(fmt::format("{} is no configuration module", TypeOf<T>.Name()));
}

}  // namespace foundation
