#pragma once

// What the service keeps of a player.

#include "game/backend/Accounts.h"
#include "game/backend/Gifts.h"

namespace service {

class Records;
class Service;
struct Asked;

struct Device {
    KEY("record") backend::CloudDeviceDTO Record;
    KEY("user") std::string User;              // who has logged in there
    KEY("latestUser") std::string LatestUser;  // also after he has logged out
    KEY("player") std::string Player;          // whose progress is there: the last one for whom it has sent some
    KEY("loggedOut") int64_t LoggedOut = 0;    // when that was
    KEY("round") int Round = 0;                // the user's when he logged in
    KEY("secret") std::string Secret;          // signs for him there, and nowhere else
    KEY("former") std::string FormerSecret;    // does too, until that has been used
    KEY("firstSeen") int64_t FirstSeen = 0;
    KEY("info") backend::LocalDeviceInfoDTO Info;
};

// What belongs to a player: of the user if one has logged in, else of the device.
const std::string& OwnerOf(const Asked& asked);

Device MeetDevice(Service& service, const Asked& asked);  // the known one, or a new one

// Whoever played without a user until now takes his profile along, what he has paid for, and his letters. Nothing of it
// stays: the next one on this device is somebody else.
//
// He does so when he logs in. If the user has progress already, he may still choose to stay who he is: then he does so once
// this device has added to that progress.
void TakeAlong(Service& service, const Asked& asked, const std::string& user);

struct User {
    KEY("record") backend::CloudUserDTO Record;  // its secret signs where he logged in before each login had one
    KEY("firstSeen") int64_t FirstSeen = 0;      // when he began, maybe before he signed in
    KEY("firstDevice") std::string FirstDevice;
    // Since when his days count: like those of the garden in which he signed in for the first time. Accounts of earlier versions have
    // none, and go by FirstSeen.
    KEY("daysSince") int64_t DaysSince = 0;
    KEY("accounts") std::vector<std::string> Accounts;
    KEY("round") int Round = 0;  // the next one begins when all his other devices are logged out
};

std::string UserOn(const Records& records, const Device& device);  // empty if nobody is logged in there

// Whose days and experiments go on there: who has logged out plays on with the same progress.
struct Beginning {
    std::string device;  // on which he began
    int64_t time = 0;
};
Beginning BeginningOf(const Records& records, const Asked& asked);
// Anybody can make up players, but none who had played for a day. Each is as old as what he plays as, a user or a device without
// one: an old account makes no phone old that was once there. Of whom nothing is known, he may have played.
int64_t PlaysSince(const Records& records, const std::string& owner);
bool HadPlayedForADay(const Records& records, const std::string& owner, int64_t time);

// An account that a player has elsewhere, such as with Google, by its name there. Several accounts may lead to one user.
//
// Whoever signs in shows a token. If the service knows the provider's keys (SignIn.h), the provider's signature on the token proves
// that the account is his. Without the keys only the account's first token does. The sign-in that the game plays gives the same
// token each time; Google and Apple give a new one, which then counts only on phones where the player is logged in already.
struct Account {
    KEY("user") std::string User;
    KEY("token") std::string Token;  // a digest of the first one that came with it
};

// A device's conversation with the service. Each answer brings the value with which the next question is signed; who has
// not heard the last one gets a second value. It is signed with the device's secret too, as soon as that knows one.
struct Session {
    KEY("id") std::string Id;
    KEY("value") std::string Value;
    KEY("second") std::string SecondValue;
    KEY("secret") std::string Secret;
    KEY("knowsSecret") bool KnowsSecret = false;
};

// Of a user, or of a device where nobody has logged in.
struct Profile {
    KEY("record") backend::ProfileDTO Record;
    KEY("firstSeen") int64_t FirstSeen = 0;
};

// By the id of a profile: the user or the device that has it.
struct ProfileOwner {
    KEY("owner") std::string Owner;
};

// What others have sent, by the id of the profile. He uses each once.
struct ReceivedItems {
    KEY("items") std::vector<backend::InboxGetResultProfileInbox> Items;
};

// A user's progress. The service never looks into it.
struct Progress {
    KEY("record") backend::UserSettingsDTO Record;
    KEY("taken") std::vector<std::string> Taken;  // ids of the latest patches
};

// Bought in the shop on the web, and not handed over yet.
struct Purchases {
    KEY("waiting") std::vector<backend::WebshopProduct> Waiting;
};

// Of a campaign's reward, or of what was bought on the web.
struct Claim {
    KEY("device") std::string Device;
    KEY("time") int64_t Time = 0;
};

// What differs from the settings that come with the game, for everybody.
struct ChangedConfiguration {
    KEY("modules") Json Modules;
    Json Module(const std::string& name, const Json& packaged) const;  // with all that is as it comes with the game
};

// To a mailing list, by the device that has asked for it: whoever has misspelt his address writes it once more. Earlier versions
// have kept "list/address" as the id, and nothing else.
struct Subscription {
    KEY("list") std::string List;
    KEY("address") std::string Address;
    KEY("time") int64_t Time = 0;
};

}  // namespace service
