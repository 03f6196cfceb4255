#pragma once

// A record that stays on this device and is the player's all the same, such as what he has claimed and nobody has answered
// yet. While somebody else plays here with a progress of his own, it waits for its owner.
//
//     const PlayersRecord<Claiming> claiming{needs.settings, needs.storage, "Team", "Claiming"};

#include "game/persistence/Saved.h"

namespace persistence {

std::string PlayerHere(const UserSettings& settings);  // tells apart those who have played here
bool IsOnDisk(ILocalStorage& storage);                 // all that was saved; it is written now if need be

template <class T> class PlayersRecord {
public:
    PlayersRecord(const UserSettings& settings, ILocalStorage& storage, std::string domain, std::string key)
        : settings(settings), storage(storage), domain(std::move(domain)), key(std::move(key)) {}
    bool Exists() const { return His().Exists(); }
    T Load() const { return His().Load(); }
    void Save(const T& record) const { His().Save(record); }
    // On the disk at once, before the service hands out what it is about. False: it can't be written, and a kill would cost him
    // that.
    bool Keep(const T& record) const {
        Save(record);
        return IsOnDisk(storage);
    }
    void Delete() const { His().Delete(); }

private:
    DeviceRecord<T> His() const { return {storage, domain, key + PlayerHere(settings)}; }
    const UserSettings& settings;
    ILocalStorage& storage;
    const std::string domain, key;
};

}  // namespace persistence
