#pragma once

// A record of this device (persistence::DeviceRecord) that opens somebody's account elsewhere. Only this phone can read
// it: a copy of its files is worth nothing.

#include "game/foundation/JsonSerializer.h"
#include "game/persistence/Saved.h"

namespace accounts {

struct SealedText {
    KEY("sealed") std::string Text;
};
std::string SealByPhone(const std::string& text);
std::optional<std::string> UnsealByPhone(const std::string& sealed);

template <class T> class SealedRecord {
public:
    SealedRecord(ILocalStorage& storage, const std::string& domain, const std::string& key)
        : stored(storage, domain, key), open(storage, domain, key) {}

    T Load() const {  // a fresh one if there is none, or if the phone has lost its key
        const std::string sealed = stored.Load().Text;
        if (sealed.empty()) return open.Load();  // earlier versions did not seal it
        const auto text = UnsealByPhone(sealed);
        return text ? JsonSerializer::Decode<T>(*text).value_or(T{}) : T{};
    }
    void Save(const T& record) const { stored.Save({SealByPhone(JsonSerializer::Encode(record))}); }

private:
    const persistence::DeviceRecord<SealedText> stored;
    const persistence::DeviceRecord<T> open;
};

}  // namespace accounts
