#pragma once

// Tells what holds at any moment, whenever it has changed since it was told last, and once a day. Each record gets an id,
// and each event names those ids, so that both can be put together again.

#include "game/analytics/Analytics.h"
#include "game/foundation/LocalStorage.h"

namespace analytics {

// By the record's name.
struct ToldStates {
    struct Told {
        KEY("id") std::string Id;
        KEY("day") std::string Day;  // UTC
        KEY("parameters") Json Parameters;
    };
    KEY("states") std::map<std::string, Told> States;
};

class GlobalStates {
public:
    GlobalStates(Analytics& analytics, ILocalStorage& storage);

    int64_t Hash(const std::string& name) const;  // of its id
    void Keep();

private:
    void TellChanges();

    Analytics& analytics;
    const std::unique_ptr<ILocalStorageString> stored;
    ToldStates told;
    bool isChanged = false;
    On willTell;
};

}  // namespace analytics
