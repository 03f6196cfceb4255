#pragma once

// What the service keeps of a player.

#include "game/backend/Accounts.h"

namespace service {

class Service;
struct Asked;

struct Device {
    KEY("record") backend::CloudDeviceDTO Record;
    KEY("user") std::string User;  // who has logged in there
    KEY("firstSeen") int64_t FirstSeen = 0;
    KEY("info") backend::LocalDeviceInfoDTO Info;
};

Device MeetDevice(Service& service, const Asked& asked);  // the known one, or a new one

struct User {
    KEY("record") backend::CloudUserDTO Record;
    KEY("firstSeen") int64_t FirstSeen = 0;  // of the first device
};

// By the name that an account has elsewhere.
struct Account {
    KEY("user") std::string User;
};

// A device's conversation with the service. Each answer brings the value with which the next question is signed.
struct Session {
    KEY("id") std::string Id;
    KEY("value") std::string Value;
    KEY("before") std::string ValueBefore;
};

// Of a user, or of a device where nobody has logged in.
struct Profile {
    KEY("record") backend::ProfileDTO Record;
};

// A user's progress. The service never looks into it.
struct Progress {
    KEY("record") backend::UserSettingsDTO Record;
};

}  // namespace service
