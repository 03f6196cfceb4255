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

// Kept as long as this object, for tests and runs that leave no trace.
class MemoryString : public ILocalStorageString {
public:
    void Save(const std::string& data) override { text = data; }
    std::string Load() const override { return text.value_or(""); }
    bool Exists() const override { return text.has_value(); }
    void Delete() override { text.reset(); }

private:
    std::optional<std::string> text;
};

}  // namespace foundation
