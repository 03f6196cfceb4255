#pragma once

// When the player begins to play anew: at the first start, after a while away, and after an update. Whoever does something once
// in each session asks whether one waits for him:
//
//     if (sessions.HasPendingSessionForRecipient(this)) { …; sessions.ConsumeSessionForRecipient(this); }

#include "game/composition/SystemComposer.h"
#include "game/foundation/Configuration.h"
#include "game/foundation/LocalStorage.h"

namespace platform {

struct CONFIG("GameSessionConfig") GameSessionConfig {
    KEY("PlayPauseForNewSession") int PlayPauseForNewSession = 1800;  // seconds away that end a session
};

class GameSessionManager {
public:
    GameSessionManager(ConfigurationService& configuration, ILocalStorage& storage);

    Event<> NewSessionStarted;
    bool HasPendingSessionForRecipient(const void* recipient) const {
        return hasGottenNewSessionAfterBoot && !consumed.contains(recipient);
    }
    void ConsumeSessionForRecipient(const void* recipient) { consumed.insert(recipient); }

private:
    void CheckNewSession();
    void KeepTime() const;

    const ConfigGetter<GameSessionConfig> config;
    const std::unique_ptr<ILocalStorageString> lastMinimise, lastVersion;
    std::set<const void*> consumed;
    bool hasGottenNewSessionAfterBoot = false;
    On firstFrame, focus, quitting;
};

// Whatever a feature wants others to know, by numbers of its own.
struct GameEvent {
    int type = 0, value = 1;
    std::any context;
    std::string ToString() const { return fmt::format("[GameEvent: {}]", type); }
};
class GameEventManager {
public:
    GameEventManager() = default;
    Event<const GameEvent&> OnGameEvent;
    void Emit(int type, std::any context = {}, int value = 1) const {
        OnGameEvent.Raise({type, value, std::move(context)});
    }
};

}  // namespace platform
