#pragma once

#include "game/foundation/Names.h"

namespace foundation {

// One text that is kept on this device.
class ILocalStorageString {
public:
    virtual ~ILocalStorageString() = default;
    virtual void Save(const std::string& data) = 0;
    virtual std::string Load() const = 0;  // empty if there is none, or if it was altered
    virtual bool Exists() const = 0;
    virtual void Delete() = 0;
};

enum class StorageTrouble {
    None,
    Unsaved,  // what happens now can't be written; it is tried again and again
    Unread,   // what was saved can't be read in this run: it is left as it is, and nothing is saved
};

// Where such texts come from. A signed one reads as none once somebody else has changed it.
class ILocalStorage {
public:
    virtual ~ILocalStorage() = default;
    virtual std::unique_ptr<ILocalStorageString> Signed(std::string domain, std::string key) = 0;
    virtual std::unique_ptr<ILocalStorageString> Unsigned(std::string domain, std::string key) = 0;
    virtual void Flush() {}  // what was saved is on the disk when this returns; otherwise at the frame's end
    virtual bool IsSaved() const { return true; }  // all that the last frame has changed is on the disk
    virtual StorageTrouble Trouble() const { return StorageTrouble::None; }
};

}  // namespace foundation
