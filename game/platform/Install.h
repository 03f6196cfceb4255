#pragma once

// What this device remembers of the installation, across all players on it.

#include "engine/base/Event.h"
#include "game/persistence/Saved.h"

namespace platform {

struct PersistedInstallId {
    KEY("installId") std::string Value;
};

// The id that the game's service has given to this installation; empty until its first answer.
class InstallId {
public:
    explicit InstallId(ILocalStorage& storage);

    Event<> ValueSet;
    const std::string& Get() const { return record.Value; }
    void Set(const std::string& installId);
    bool IsSet() const { return !record.Value.empty(); }
    void Delete();

private:
    persistence::DeviceRecord<PersistedInstallId> stored;
    PersistedInstallId record;
};

// When the game was first run here. Also finds the moment where former versions have kept it.
class InstallTime {
public:
    explicit InstallTime(ILocalStorage& storage);
    int GetSecondsSinceFirstInstall() const;  // negative if the clock was set back behind it

private:
    std::unique_ptr<ILocalStorageString> stored;
};

}  // namespace platform
