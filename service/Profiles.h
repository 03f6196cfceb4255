#pragma once

// Players as the others see them, by the id of their profile: those who play, and those whom nobody runs (Others.h).
// Whatever a player does with others hangs on this id: it stays his when he logs in, and on all his devices.
//
//     const std::string me = OwnProfile(service, asked).Id;                  // refuses who has none
//     if (const auto sender = FindProfile(service.records, message.Sender, asked.now)) …

#include "service/Players.h"
#include "service/Service.h"

namespace service {

// A user's own; where he has none yet, the one that was there before he logged in.
const std::string& PlaceOfProfile(const Records& records, const Asked& asked);
backend::ProfileDTO OwnProfile(Service& service, const Asked& asked);

// Without what only he and the service need. None if he is gone.
std::optional<backend::ProfileDTO> FindProfile(const Records& records, const std::string& id, int64_t now);

// Those whom an answer names, some of them beside each of a thousand words. Each is looked up once.
class Faces {
public:
    Faces(const Records& records, int64_t now) : records(records), now(now) {}
    std::optional<backend::ProfileDTO> Of(const std::string& id);

private:
    struct Face {
        std::optional<backend::ProfileDTO> profile;
        size_t bytes = 0;
    };
    const Records& records;
    const int64_t now;
    std::map<std::string, Face> known;
    size_t told = 0;  // bytes
};

// Whose it is: a user or a device.
void SaveProfile(Records& records, const std::string& owner, const Profile& profile);
void DeleteProfile(Service& service, const std::string& owner);  // with all that others have of him
std::string OwnerOfProfile(const Records& records, const std::string& id);

int LevelOf(const backend::ProfileDTO& profile);  // how many he has won; never more than there are

std::string TimeText(double seconds);  // as all records have it: 2026-01-01T12:00:00Z

}  // namespace service
