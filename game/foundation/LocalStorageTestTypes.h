#pragma once

#include "game/foundation/LocalStorage.h"

namespace foundation {

// Kept as long as this object.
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
