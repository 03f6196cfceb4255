#pragma once

// Events on the phone until the service has them: files of about 16 kB, called pools. They outlive kills and weeks
// without a network; when the disk is full the oldest go first.
//
// A pool that was once on its way takes no more events, so the service can tell it from all others and counts each event
// once, however often an answer gets lost.

#include "engine/types/Marks.h"
#include "game/foundation/Names.h"

namespace analytics {

class EventStore {
public:
    explicit EventStore(std::string folder, size_t mostPools = 1000);

    void Add(std::string_view record);  // a JSON object
    bool Flush();                       // to the disk; a kill after that loses nothing. False if it can't be written

    // How far it is written. After a kill, what came behind such a place is known to the store alone.
    struct Place {
        KEY("pool") std::string Pool;
        KEY("length") int64_t Length = 0;
    };
    const Place& End() const { return end; }
    std::string Since(const Place& place);  // events, as a list in JSON

    std::vector<std::string> Pools() const;              // files, the oldest first
    std::string TakeForUpload(const std::string& pool);  // its events, as a list in JSON; empty if there are none
    void Remove(const std::string& pool);

private:
    void BeginPool();
    const std::string folder;
    const size_t mostPools;
    std::vector<std::string> pools;
    std::string current;  // the pool that is written to; empty: the next event begins one
    std::string waiting;  // not on the disk yet
    double nextTry = 0;   // after it could not be written
    Place end;
};

}  // namespace analytics
