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

}  // namespace foundation
