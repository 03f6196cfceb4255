#pragma once

// How often each event was told, day by day. The service hears of it too, and so finds out whether all have arrived.

#include "game/analytics/EventStore.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/LocalStorage.h"

namespace analytics {

struct EventCount {
    KEY("eventSchemaHash") std::string EventSchemaHash;
    KEY("eventName") std::string EventName;
    KEY("eventCount") int Count = 0;
};

// Of one day and version. It is sent until the service has it, and known there by its id.
struct EventCountPackage {
    KEY("packageId") std::string PackageId;
    KEY("eventDate") std::string EventDate;  // UTC
    KEY("versionName") std::string VersionName;
    KEY("versionCode") int VersionCode = 0;
    KEY("platform") std::string Platform;
    KEY("eventCounts") std::vector<EventCount> EventCounts;
};

struct StoredCounts {
    KEY("Events") std::vector<EventCountPackage> Counting;  // have no id yet
    KEY("Packages") std::vector<EventCountPackage> Packages;
    KEY("countedTo") EventStore::Place CountedTo;
};

class EventCounts {
public:
    // Events that reached the store in the moment of a kill are counted now.
    EventCounts(ILocalStorage& storage, EventStore& store, const std::string& name);

    void Add(const std::string& eventName, const std::string& schemaHash, double time);
    void Keep(const EventStore::Place& storedTo);  // together with the events

    const std::vector<EventCountPackage>& PackagesToSend();
    void Accepted(const std::string& packageId);
    bool IsEmpty() const { return counts.Counting.empty() && counts.Packages.empty(); }

private:
    const std::unique_ptr<ILocalStorageString> text;
    StoredCounts counts;
    bool isChanged = false;
};

}  // namespace analytics
