#pragma once

// Events on the phone until the service has them: files of at most 16 kB, called pools. They outlive kills and weeks
// without a network; when the disk is full the oldest go first.
//
// A pool that was once on its way takes no more events, so the service can tell it from all others and counts each event
// once, however often an answer gets lost.

#include "game/foundation/Names.h"

namespace analytics {

class EventStore {
public:
    explicit EventStore(std::string folder, size_t mostPools = 1000);

    void Add(std::string_view record);  // a JSON object
    void Flush();                       // to the disk; a kill after that loses nothing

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
    int64_t length = 0;   // of the current pool
};

}  // namespace analytics
